import { execFileSync } from "node:child_process";

/** Path of WebKitGTK's small browser, the engine of iOS web views; null without it, its driver or a display for it. */
export function findWebKit() {
	try {
		execFileSync("which", ["WebKitWebDriver", "Xvfb"]);
		const files = execFileSync("dpkg", ["-L", "libwebkit2gtk-4.1-0"], { encoding: "utf8", stdio: "pipe" });
		return files.split("\n").find((file) => file.endsWith("/MiniBrowser")) ?? null;
	} catch {
		return null;
	}
}
