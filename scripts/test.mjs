// Runs every check. `npm test`
import { spawnSync } from "node:child_process";
import { findChromium } from "./findChromium.mjs";

function run(command, args) {
	const started = Date.now();
	const { status } = spawnSync(command, args, { stdio: "inherit", shell: process.platform === "win32" });
	console.log(
		`${status === 0 ? "ok" : "FAILED"} ${command} ${args.join(" ")} (${((Date.now() - started) / 1000).toFixed(1)} s)`,
	);
	return status === 0;
}

function installChromium() {
	if (findChromium() || process.getuid?.() !== 0) {
		return;
	}
	run("apt-get", ["update", "-qq"]);
	run("apt-get", ["install", "-y", "-qq", "chromium", "fonts-liberation", "fonts-vlgothic"]);
}

installChromium();
const hasBrowser = findChromium() !== null;
const checks = [
	["npx", ["tsc", "-p", "tsconfig.json"]],
	["npx", ["tsc", "-p", "test/tsconfig.json"]],
	["npx", ["biome", "check", "."]],
	["node", ["scripts/checkRooms.mjs"]],
	["node", ["scripts/build.mjs"]],
	["npx", ["vitest", "run"]],
];
const failed = checks.filter(([command, args]) => !run(command, args));
if (!hasBrowser) {
	console.error("No Chromium found: install it (Debian: apt-get install chromium) or name it in CHROMIUM.");
}
console.log(`${checks.length - failed.length} passed, ${failed.length + (hasBrowser ? 0 : 1)} failed`);
process.exit(failed.length > 0 || !hasBrowser ? 1 : 0);
