// npm start [book.epub|book.pdf]
import { spawn } from "node:child_process";
import { existsSync } from "node:fs";
import { join, resolve } from "node:path";
import { buildSampleBook } from "../dev/sampleBook/build.mjs";
import { serveDevelopmentHost } from "../dev/server.mjs";

const named = process.argv[2];
const book = named ? resolve(named) : buildSampleBook(join(import.meta.dirname, "../.cache/sample.epub"));
if (!existsSync(book)) {
	console.error(`No file at ${book}`);
	process.exit(1);
}
const { origin } = await serveDevelopmentHost({ book, port: Number(process.env.PORT ?? 0) });
console.log(`Reading ${book}\n${origin}`);

// Lets the server clear its build away.
for (const signal of ["SIGINT", "SIGTERM"]) {
	process.on(signal, () => process.exit());
}

const opener = { darwin: "open", win32: "explorer" }[process.platform] ?? "xdg-open";
if (process.env.DISPLAY || process.env.WAYLAND_DISPLAY || process.platform !== "linux") {
	spawn(opener, [origin], { stdio: "ignore", detached: true })
		.on("error", () => {})
		.unref();
}
