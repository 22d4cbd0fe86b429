// Runs every check. `npm test`
import { spawnSync } from "node:child_process";
import { existsSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { findChromium } from "./findChromium.mjs";
import { findWebKit } from "./findWebKit.mjs";

/**
 * Waits for the command to end. Its status is null if it could not start or was killed by a
 * signal, which counts as failed too. Windows needs the shell to find npx, which is a command
 * script there.
 */
function run(command, args) {
	const started = Date.now();
	const { status } = spawnSync(command, args, { stdio: "inherit", shell: process.platform === "win32" });
	console.log(
		`${status === 0 ? "ok" : "FAILED"} ${command} ${args.join(" ")} (${((Date.now() - started) / 1000).toFixed(1)} s)`,
	);
	return status === 0;
}

/** Recommended packages would bring other fonts, in which the text breaks elsewhere. */
function installBrowsers() {
	// Stays empty when both browsers are found. Otherwise only root on Linux installs anything;
	// getuid does not exist on Windows, hence the optional call. A failed installation stops
	// nothing here, as the searches that follow decide what gets tested.
	const packages = [
		...(findChromium() ? [] : ["chromium", "fonts-liberation", "fonts-vlgothic"]),
		...(findWebKit() ? [] : ["webkit2gtk-driver", "xvfb"]),
	];
	if (packages.length > 0 && process.getuid?.() === 0 && process.platform === "linux") {
		run("apt-get", ["update", "-qq"]);
		run("apt-get", ["install", "-y", "-qq", "--no-install-recommends", ...packages]);
	}
}

const folder = mkdtempSync(join(tmpdir(), "second-tries-"));
// Has to be set before the checks start, since they inherit the environment as it is then. The
// empty file lets the reading at the end work even if nothing was written to it.
process.env.SECOND_TRIES = join(folder, "names");
writeFileSync(process.env.SECOND_TRIES, "");
const vitest = ["vitest", "run", "--reporter=default", "--reporter=./scripts/SecondTryReporter.mjs"];

installBrowsers();
/**
 * Asked after the installation, so that a browser installed just now counts.
 */
const hasBrowser = findChromium() !== null;
const checks = [
	["npx", ["tsc", "-p", "tsconfig.json"]],
	["npx", ["tsc", "-p", "test/tsconfig.json"]],
	["npx", ["biome", "check", "."]],
	["node", ["scripts/checkRooms.mjs"]],
	["node", ["scripts/build.mjs"]],
	["npx", [...vitest, "--project", "node", ...(hasBrowser ? ["--project", "browser"] : [])]],
	// One engine after the other: together they would starve each other.
	...(findWebKit() ? [["npx", [...vitest, "--project", "webkit"]]] : []),
];
/**
 * The filter runs the checks one by one in their order and goes on after a failure, so a single
 * run shows all that fail.
 */
const failed = checks.filter(([command, args]) => !run(command, args));
if (!hasBrowser) {
	console.error("No Chromium found: install it (Debian: apt-get install chromium) or name it in CHROMIUM.");
}
if (!findWebKit()) {
	console.warn(
		"No WebKit found, so nothing was tried in it (Debian: apt-get install webkit2gtk-driver xvfb).",
	);
}
const missingSamples = ["books", "css", "epub-tests", "pdfs", "url"].filter(
	(name) => !existsSync(`samples/${name}`),
);
if (missingSamples.length > 0) {
	console.warn(
		`Tests that read samples/${missingSamples.join(", samples/")} were left out: the README says where to get them.`,
	);
}
/**
 * Read before the folder that holds it is removed.
 */
const secondTries = readFileSync(process.env.SECOND_TRIES, "utf8");
rmSync(folder, { recursive: true });
if (secondTries) {
	console.warn(`Passed only at a second try:\n${secondTries}`);
}
// A missing Chromium counts as one failure, though it is no entry of the checks: if neither
// browser is there and the six others succeed, this prints "6 passed, 1 failed" and the exit code
// is 1. A missing WebKit only warns.
console.log(`${checks.length - failed.length} passed, ${failed.length + (hasBrowser ? 0 : 1)} failed`);
process.exit(failed.length > 0 || !hasBrowser ? 1 : 0);
