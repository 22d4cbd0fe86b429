// Writes dist/: the reader page with classic scripts beside it, nothing fetched from elsewhere.
import { cpSync, mkdirSync, readFileSync, rmSync } from "node:fs";
import { join } from "node:path";
import { build } from "esbuild";
import { buildPaymentPages } from "./buildPayment.mjs";
import { browserFloor, bundleEmbeddedScript, bundleScript, scriptTextForEsbuild } from "./scriptText.mjs";

const root = join(import.meta.dirname, "..");
/** In bytes. Every document that runs scripts holds a copy of the second one. */
const sizeLimits = [
	["src/epub/documents/worker/main.ts", bundleScript, 100_000],
	["src/epub/documents/runtime/main.ts", bundleEmbeddedScript, 100_000],
];

export async function buildReader({ minify = true, folder = join(root, "dist"), privateOrigin = "" } = {}) {
	rmSync(folder, { recursive: true, force: true });
	mkdirSync(folder, { recursive: true });
	const scripts = [
		{ in: join(root, "src/bridge/main.ts"), out: "reader" },
		{ in: join(root, "src/pdf/library/main.ts"), out: "pdf" },
	];
	await build({
		entryPoints: scripts,
		outdir: folder,
		bundle: true,
		format: "iife",
		target: browserFloor,
		minify,
		sourcemap: minify ? false : "linked",
		legalComments: "none",
		logLevel: "warning",
		loader: { ".bcmap": "binary", ".pfb": "binary", ".ttf": "binary", ".wasm": "binary" },
		define: privateOrigin ? { LUMESTRA_PRIVATE_ORIGIN: JSON.stringify(privateOrigin) } : {},
		plugins: [scriptTextForEsbuild],
	});
	for (const name of ["reader.html", "reader.css"]) {
		cpSync(join(root, "src/bridge", name), join(folder, name));
	}
	for (const { out } of scripts) {
		refuseLookbehind(join(folder, `${out}.js`));
	}
	return folder;
}

/** One lookbehind anywhere keeps Safari before 16.4 from reading the whole script. */
function refuseLookbehind(file) {
	const text = readFileSync(file, "utf8");
	const found = text.search(/\/(?:[^/\\\n]|\\.)*\(\?<[=!]/);
	if (found >= 0) {
		throw new Error(`${file} holds a regular-expression lookbehind: ${text.slice(found, found + 80)}`);
	}
}

async function checkScriptSizes() {
	for (const [entry, bundle, limit] of sizeLimits) {
		const size = Buffer.byteLength(await bundle(join(root, entry), true));
		if (size > limit) {
			throw new Error(`${entry} is ${size} bytes when bundled; the limit is ${limit}`);
		}
	}
}

if (process.argv[1] === import.meta.filename) {
	await checkScriptSizes();
	const folder = await buildReader({ privateOrigin: process.env.PRIVATE_ORIGIN ?? "" });
	await buildPaymentPages({ folder: join(folder, "payment"), settings: process.env });
	console.log(`Built ${folder}`);
}
