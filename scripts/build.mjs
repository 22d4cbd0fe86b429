// Writes dist/: the reader page with classic scripts beside it, nothing fetched from elsewhere.
import { execFileSync } from "node:child_process";
import { cpSync, mkdirSync, readdirSync, readFileSync, renameSync, rmSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { build } from "esbuild";
import { buildPaymentPages } from "./buildPayment.mjs";
import { changedPdfLibrary } from "./changedPdfLibrary.mjs";
import { browserFloor, bundleEmbeddedScript, bundleScript, scriptTextForEsbuild } from "./scriptText.mjs";

const root = join(import.meta.dirname, "..");
const { dependencies } = JSON.parse(readFileSync(join(root, "package.json"), "utf8"));
/** In bytes. Every document that runs scripts holds a copy of the second one. */
const sizeLimits = [
	["src/epub/documents/worker/main.ts", bundleScript, 100_000],
	["src/epub/documents/runtime/main.ts", bundleEmbeddedScript, 100_000],
];

/** `mapsFolder` gets the source maps of minified scripts: apps don't ship them. */
export async function buildReader({
	minify = true,
	folder = join(root, "dist"),
	mapsFolder = null,
	privateOrigin = "",
} = {}) {
	rmSync(folder, { recursive: true, force: true });
	mkdirSync(folder, { recursive: true });
	const scripts = [
		{ in: join(root, "src/bridge/main.ts"), out: "reader" },
		{ in: join(root, "src/pdf/library/main.ts"), out: "pdf" },
		{ in: join(root, "src/pdf/library/takeWorker.ts"), out: "pdf/worker" },
	];
	await build({
		entryPoints: scripts,
		outdir: folder,
		bundle: true,
		format: "iife",
		target: browserFloor,
		minify,
		sourcemap: mapsFolder ? "external" : !minify && "linked",
		legalComments: "none",
		logLevel: "warning",
		define: {
			LUMESTRA_DEVELOPMENT: String(!minify),
			...(privateOrigin ? { LUMESTRA_PRIVATE_ORIGIN: JSON.stringify(privateOrigin) } : {}),
		},
		plugins: [changedPdfLibrary, scriptTextForEsbuild],
	});
	writePdfFiles(join(folder, "pdf"));
	for (const name of ["reader.html", "reader.css"]) {
		cpSync(join(root, "src/bridge", name), join(folder, name));
	}
	for (const name of Object.keys(dependencies)) {
		cpSync(join(root, "node_modules", name, "LICENSE"), join(folder, "licenses", `${name}.txt`));
	}
	for (const { out } of scripts) {
		refuseLookbehind(join(folder, `${out}.js`));
		if (mapsFolder) {
			mkdirSync(join(mapsFolder, out, ".."), { recursive: true });
			renameSync(join(folder, `${out}.js.map`), join(mapsFolder, `${out}.js.map`));
		}
	}
	return folder;
}

/**
 * Character maps, fonts and decoders that few PDFs need: each a script of its own, since a page from a custom scheme
 * can't fetch files.
 */
function writePdfFiles(folder) {
	const library = join(root, "node_modules/pdfjs-dist");
	for (const kind of ["cmaps", "standard_fonts", "wasm"]) {
		mkdirSync(join(folder, kind), { recursive: true });
		for (const file of readdirSync(join(library, kind))) {
			if (/\.(bcmap|pfb|ttf|wasm)$/.test(file)) {
				const name = file.replace(".bcmap", "");
				const text = readFileSync(join(library, kind, file), "base64");
				const script = `lumestraPdfFiles[${JSON.stringify(`pdf/${kind}/${name}`)}]="${text}";\n`;
				writeFileSync(join(folder, kind, `${name}.js`), script);
			}
		}
	}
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

/** Apps ship the folder: the commit leads from an error's stack to the maps that can read it. */
function writeCommit(folder) {
	try {
		const options = { cwd: root, encoding: "utf8", stdio: ["ignore", "pipe", "ignore"] };
		const commit = execFileSync(
			"git",
			["describe", "--always", "--abbrev=40", "--exclude=*", "--dirty"],
			options,
		);
		writeFileSync(join(folder, "commit.txt"), commit);
	} catch {
		console.warn("Built outside a repository: dist/ names no commit.");
	}
}

if (process.argv[1] === import.meta.filename) {
	await checkScriptSizes();
	const mapsFolder = join(root, "maps");
	const folder = await buildReader({ privateOrigin: process.env.PRIVATE_ORIGIN ?? "", mapsFolder });
	writeCommit(folder);
	await buildPaymentPages({ folder: join(folder, "payment"), settings: process.env });
	console.log(`Built ${folder}`);
}
