import { readFileSync } from "node:fs";
import { basename, join } from "node:path";
import { flatPageTrees, listTest } from "./flatPageTrees.mjs";
import { smallerPictures } from "./smallerPictures.mjs";

/** What the changed library calls. */
const imports = ["core/platform/isWebKit", "pdf/library/reducePicture"].map((path) => {
	const file = join(import.meta.dirname, `../src/${path}.ts`);
	return `import { ${basename(path)} } from ${JSON.stringify(file)};`;
});

/** Whatever ends behind the bytes that are there is read from its beginning again, for each range that comes. */
const growingRanges = [
	[
		`  requestRange(begin, end) {
    return this.streamManager.requestRange(begin, end);
  }
`,
		`  requestRange(begin, end) {
    this.rangesInARow = begin === this.endOfRange ? this.rangesInARow * 2 : 1;
    const chunkSize = this.streamManager.chunkSize;
    this.endOfRange = (Math.ceil(end / chunkSize) + this.rangesInARow - 1) * chunkSize;
    return this.streamManager.requestRange(begin, this.endOfRange);
  }
`,
	],
];

/** Pages that share a picture get copies of the first one, on which WebKit shows the text of the first page too. */
const uncopiedPictures = [
	["if (w * h > 250000 || hasMask) {", "if ((w * h > 250000 || hasMask) && !isWebKit()) {"],
];

/** For the bundle that holds the PDF library's worker. */
export const changedPdfLibrary = {
	name: "changed-pdf-library",
	setup(build) {
		build.onLoad({ filter: /pdf\.worker\.mjs$/ }, ({ path }) => ({
			contents: [
				...imports,
				readChanged(path, [...flatPageTrees, ...growingRanges, ...smallerPictures, ...uncopiedPictures]),
				listTest,
			].join("\n"),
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
