// npm run bench [-- WORD]: prints a table of what is fast and what is not. Nothing fails by it.
import { existsSync, mkdirSync, readdirSync } from "node:fs";
import { join, resolve } from "node:path";
import { pathToFileURL } from "node:url";
import { build } from "esbuild";
import { chromium } from "playwright-core";
import { findChromium } from "./findChromium.mjs";
import { scriptTextForEsbuild } from "./scriptText.mjs";

const root = join(import.meta.dirname, "..");
const folder = join(root, "bench");
const cache = join(root, ".cache/bench");
const leftOut = [];
const [word = ""] = process.argv.slice(2);

/** Scripts find their files beside themselves, so they aren't moved into a bundle. */
const leaveScriptsInPlace = {
	name: "leave-scripts-in-place",
	setup(build) {
		build.onResolve({ filter: /^\..*\.mjs$/ }, ({ path, resolveDir }) => ({
			path: pathToFileURL(resolve(resolveDir, path)).href,
			external: true,
		}));
	},
};

const bundle = (file, options) =>
	build({
		entryPoints: [join(folder, file)],
		bundle: true,
		logLevel: "warning",
		...options,
	});

async function runInNode(file) {
	const outfile = join(cache, file.replace(/ts$/, "mjs"));
	await bundle(file, {
		outfile,
		format: "esm",
		packages: "external",
		platform: "node",
		plugins: [leaveScriptsInPlace, scriptTextForEsbuild],
	});
	const { benchmarks, close } = await import(pathToFileURL(outfile).href);
	for (const { name, run } of benchmarks) {
		await report(name, run);
	}
	await close?.();
}

/** Each benchmark gets a page of its own, on an origin that serves the samples too. */
async function runInBrowser(file) {
	const { outputFiles } = await bundle(file, {
		format: "iife",
		globalName: "bench",
		write: false,
		plugins: [scriptTextForEsbuild],
	});
	const browser = await chromium.launch({
		executablePath: findChromium() ?? undefined,
		// Nobody touches these pages before they play sound.
		args: ["--autoplay-policy=no-user-gesture-required"],
	});
	try {
		const names = await usePage(browser, outputFiles[0].text, (page) =>
			page.evaluate(() => bench.benchmarks.map(({ name }) => name)),
		);
		for (const [index, name] of names.entries()) {
			await report(name, () =>
				usePage(browser, outputFiles[0].text, (page) =>
					page.evaluate((index) => bench.benchmarks[index].run(), index),
				),
			);
		}
	} finally {
		await browser.close();
	}
}

async function usePage(browser, script, use) {
	const page = await browser.newPage({ viewport: { width: 800, height: 800 } });
	try {
		await page.route("http://localhost/**", (route) => {
			const { pathname } = new URL(route.request().url());
			const file = join(root, pathname);
			if (pathname === "/") {
				return route.fulfill({ contentType: "text/html", body: "<!doctype html><body></body>" });
			}
			return pathname.startsWith("/samples/") && existsSync(file)
				? route.fulfill({ path: file })
				: route.fulfill({ status: 404 });
		});
		const devtools = await page.context().newCDPSession(page);
		await devtools.send("Performance.enable");
		await page.exposeFunction("slowDown", (rate) =>
			devtools.send("Emulation.setCPUThrottlingRate", { rate }),
		);
		await page.exposeFunction("readMetrics", async () => {
			await devtools.send("HeapProfiler.collectGarbage");
			const { metrics } = await devtools.send("Performance.getMetrics");
			const { backingStorageSize } = await devtools.send("Runtime.getHeapUsage");
			return Object.fromEntries([
				...metrics.map(({ name, value }) => [name, value]),
				["backingStorage", backingStorageSize],
			]);
		});
		await page.goto("http://localhost/");
		await page.addScriptTag({ content: script });
		return await use(page);
	} finally {
		await page.close();
	}
}

async function report(name, run) {
	if (!name.toLowerCase().includes(word.toLowerCase())) {
		return;
	}
	try {
		for (const { of, value, unit, limit, yardstick } of await run()) {
			const isOver = limit !== undefined && (unit.endsWith("/s") ? value < limit : value > limit);
			print(
				of ? `${name}: ${of}` : name,
				`${round(value)} ${unit}`,
				limit === undefined ? "" : `${isOver ? "OVER " : ""}${round(limit)}`,
				yardstick ? `${round(yardstick.value)} ${yardstick.name}` : "",
			);
		}
	} catch (error) {
		// What failed in a page has another name.
		const [, sample] = /\bMissingSample: (.*)/.exec(String(error)) ?? [];
		if (sample) {
			leftOut.push(`${name} (${sample})`);
		} else {
			print(name, "failed", "", String(error).split("\n")[0]);
		}
	}
}

/** Three digits say enough. */
function round(value) {
	return value >= 100 ? Math.round(value).toLocaleString("en") : String(Number(value.toPrecision(3)));
}

function print(name, figure, limit, yardstick) {
	console.log(`${name.padEnd(90)} ${figure.padStart(16)} ${limit.padStart(14)}  ${yardstick}`.trimEnd());
}

mkdirSync(cache, { recursive: true });
print("", "figure", "limit", "yardstick");
for (const file of readdirSync(folder).filter((name) => name.endsWith(".bench.ts"))) {
	try {
		await (file.endsWith(".browser.bench.ts") ? runInBrowser(file) : runInNode(file));
	} catch (error) {
		print(file, "failed", "", String(error).split("\n")[0]);
	}
}
if (leftOut.length > 0) {
	console.log(`Left out, since the README's samples are missing: ${leftOut.join(", ")}`);
}
