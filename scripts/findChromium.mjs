import { accessSync, constants } from "node:fs";
import { delimiter, join } from "node:path";

/** Path of the Chromium named in CHROMIUM or found on PATH; null where there is none. */
export function findChromium() {
	if (process.env.CHROMIUM) {
		return process.env.CHROMIUM;
	}
	for (const folder of (process.env.PATH ?? "").split(delimiter)) {
		for (const name of ["chromium", "chromium-browser", "google-chrome"]) {
			const file = join(folder, name);
			try {
				accessSync(file, constants.X_OK);
				return file;
			} catch {
				// Not here.
			}
		}
	}
	return null;
}
