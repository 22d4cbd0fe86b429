import { build } from "esbuild";

export const browserFloor = ["chrome90", "safari15"];

/** Bundles an entry file to the text of one classic script. */
export async function bundleScript(entry, minify) {
	const result = await build({
		entryPoints: [entry],
		bundle: true,
		format: "iife",
		target: browserFloor,
		minify,
		write: false,
		logLevel: "warning",
	});
	return result.outputFiles[0].text;
}

const suffix = "?script";

/** Lets `import text from "./worker/main.ts?script"` give the bundled text, in the build. */
export const scriptTextForEsbuild = {
	name: "script-text",
	setup(build) {
		build.onResolve({ filter: /\?script$/ }, async (args) => {
			const file = await build.resolve(args.path.slice(0, -suffix.length), {
				kind: args.kind,
				resolveDir: args.resolveDir,
			});
			return { path: file.path, namespace: "script-text" };
		});
		build.onLoad({ filter: /./, namespace: "script-text" }, async (args) => ({
			contents: await bundleScript(args.path, true),
			loader: "text",
		}));
	},
};

/** The same for the tests. */
export const scriptTextForVite = {
	name: "script-text",
	enforce: "pre",
	async resolveId(id, from) {
		if (!id.endsWith(suffix)) {
			return null;
		}
		const file = await this.resolve(id.slice(0, -suffix.length), from);
		return file ? `${file.id}${suffix}` : null;
	},
	async load(id) {
		return id.endsWith(suffix)
			? `export default ${JSON.stringify(await bundleScript(id.slice(0, -suffix.length), false))}`
			: null;
	},
};
