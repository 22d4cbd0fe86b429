import { readFileSync } from "node:fs";
import { basename, join } from "node:path";
import { flatPageTrees, listTest } from "./flatPageTrees.mjs";
import { drawingLimits, workerLimits } from "./pdfLimits.mjs";

/** What the changed library calls in its worker. */
const workerImports = ["pdf/library/cutPath", "pdf/library/reducePicture"].map((path) => {
	const file = join(import.meta.dirname, `../src/${path}.ts`);
	return `import { ${basename(path)} } from ${JSON.stringify(file)};`;
});

/** For the bundles that hold the PDF library: its part in the page or its worker. */
export const changedPdfLibrary = {
	name: "changed-pdf-library",
	setup(build) {
		build.onLoad({ filter: /pdf\.mjs$/ }, ({ path }) => ({
			contents: readChanged(path, drawingLimits),
			loader: "js",
		}));
		build.onLoad({ filter: /pdf\.worker\.mjs$/ }, ({ path }) => ({
			contents: [...workerImports, readChanged(path, [...flatPageTrees, ...workerLimits]), listTest].join(
				"\n",
			),
			loader: "js",
		}));
	},
};

/** Each change has the text before and after it. */
function readChanged(path, changes) {
	let contents = readFileSync(path, "utf8");
	for (const [before, after] of changes) {
		if (contents.split(before).length !== 2) {
			throw new Error(`${path} works in another way than before: look whether it still needs changes`);
		}
		contents = contents.replace(before, () => after);
	}
	return contents;
}
