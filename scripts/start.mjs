// npm start [book.epub|book.pdf]
import { spawn } from "node:child_process";
import { existsSync } from "node:fs";
import { join, resolve } from "node:path";
import { fillNarration } from "../dev/fillNarration.mjs";
import { buildSampleBook } from "../dev/sampleBook/build.mjs";
import { serveDevelopmentHost } from "../dev/server.mjs";

const cache = join(import.meta.dirname, "../.cache");
/**
 * A path given on the command line is resolved against the current folder, while the cache is
 * found from the folder of this script.
 */
const named = process.argv[2] ? resolve(process.argv[2]) : buildSampleBook(join(cache, "sample.epub"));
if (!existsSync(named)) {
	console.error(`No file at ${named}`);
	process.exit(1);
}
const book = fillNarration(named, cache);
/**
 * An unset or empty PORT gives 0.
 */
const { origin } = await serveDevelopmentHost({ book, port: Number(process.env.PORT ?? 0) });
console.log(`Reading ${named}\n${origin}`);
if (book !== named) {
	console.log("Its narration is missing: silence takes its place.");
}

// Lets the server clear its build away.
for (const signal of ["SIGINT", "SIGTERM"]) {
	// Left alone, these signals end the process without its "exit" event. Calling process.exit()
	// has the "exit" listeners run.
	process.on(signal, () => process.exit());
}

const opener = { darwin: "open", win32: "explorer" }[process.platform] ?? "xdg-open";
// On Linux with neither display variable set, as in a remote shell, the printed address is all
// there is.
if (process.env.DISPLAY || process.env.WAYLAND_DISPLAY || process.platform !== "linux") {
	// Without a listener, the "error" event of a missing opener would be thrown and end the
	// server.
	spawn(opener, [origin], { stdio: "ignore", detached: true })
		.on("error", () => {})
		.unref();
}
