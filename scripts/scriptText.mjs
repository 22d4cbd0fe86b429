import { readFileSync } from "node:fs";
import { dirname, join } from "node:path";
import { build } from "esbuild";
import { changedPdfLibrary } from "./changedPdfLibrary.mjs";

export const browserFloor = ["chrome90", "safari15"];

/** Bundles an entry file to the text of one classic script. */
export async function bundleScript(entry, minify, options = {}) {
	const result = await build({
		entryPoints: [entry],
		bundle: true,
		format: "iife",
		target: browserFloor,
		minify,
		write: false,
		logLevel: "warning",
		plugins: [changedPdfLibrary],
		...options,
	});
	return result.outputFiles[0].text;
}

const nameTable =
	/^export const (\w+) = \{\n((?:\t(?:\w+: (?:"[^"\n]*"|\d+),|\/\*\*.*\*\/)\n)+)\} as const;$/gm;

/** A script uses few of the names that a table holds. The bundler writes those of an enum where they are used, and drops the rest. */
const tablesAsEnums = {
	name: "tables-as-enums",
	setup(build) {
		build.onLoad({ filter: /\.ts$/ }, ({ path }) => ({
			contents: readFileSync(path, "utf8").replace(
				nameTable,
				(_, name, names) => `export enum ${name} {\n${names.replace(/^(\t\w+): /gm, "$1 = ")}}`,
			),
			loader: "ts",
		}));
	},
};

const markup = /\]\]>|<!--|<\/script/i;

/**
 * The same for a script that stands inside markup, which would end or swallow it at some sequences. The script shares
 * its window with others: the global names that it uses come from "platformGlobals.ts" beside it.
 */
export async function bundleEmbeddedScript(entry, minify) {
	const options = {
		inject: [join(dirname(entry), "platformGlobals.ts")],
		legalComments: "none",
		plugins: [tablesAsEnums],
		minifyIdentifiers: minify,
		minifySyntax: minify,
	};
	// With its white space the script can hold such sequences only in its own texts and patterns.
	const spaced = await bundleScript(entry, false, options);
	const text =
		minify && !markup.test(spaced)
			? (await bundleScript(entry, true, options)).replaceAll("]]>", "]] >").replaceAll("<!--", "< !--")
			: spaced.replaceAll("]]>", "]]\\x3E").replaceAll("<!--", "\\x3C!--");
	const found = markup.exec(text);
	if (found) {
		throw new Error(`${entry} holds "${found[0]}" when bundled, which would break the markup around it`);
	}
	return text;
}

const bundlers = { "?script": bundleScript, "?embeddedScript": bundleEmbeddedScript };
const suffixOf = (path) => Object.keys(bundlers).find((suffix) => path.endsWith(suffix));

/** Lets `import text from "./worker/main.ts?script"` give the bundled text, in the build. */
export const scriptTextForEsbuild = {
	name: "script-text",
	setup(build) {
		build.onResolve({ filter: /\?(script|embeddedScript)$/ }, async (args) => {
			const suffix = suffixOf(args.path);
			const file = await build.resolve(args.path.slice(0, -suffix.length), {
				kind: args.kind,
				resolveDir: args.resolveDir,
			});
			return { path: file.path, namespace: "script-text", suffix };
		});
		build.onLoad({ filter: /./, namespace: "script-text" }, async (args) => ({
			contents: await bundlers[args.suffix](args.path, true),
			loader: "text",
		}));
	},
};

/** The same for the tests. */
export const scriptTextForVite = {
	name: "script-text",
	enforce: "pre",
	async resolveId(id, from) {
		const suffix = suffixOf(id);
		if (!suffix) {
			return null;
		}
		const file = await this.resolve(id.slice(0, -suffix.length), from);
		return file ? `${file.id}${suffix}` : null;
	},
	async load(id) {
		const suffix = suffixOf(id);
		return suffix
			? `export default ${JSON.stringify(await bundlers[suffix](id.slice(0, -suffix.length), false))}`
			: null;
	},
};
