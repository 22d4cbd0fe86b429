import { readFileSync } from "node:fs";
import { join } from "node:path";
import { flatPageTrees, listTest } from "./flatPageTrees.mjs";
import { rightToLeftText } from "./rightToLeftText.mjs";
import { smallerPictures } from "./smallerPictures.mjs";

/** What the changed library calls. */
const workerImports = [
	["core/platform/isWebKit", "isWebKit"],
	["pdf/library/reducePicture", "reducePicture"],
	["pdf/library/rightToLeftSigns", "isVowelSign, turnSign"],
];
const pageImports = [["pdf/library/convertMask", "convertMask"]];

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

/** Only Chromium's canvases can turn the light of a mask into opacity while they draw. */
const convertedMasks = [
	[
		"      this.tempSMask = this.smaskStack.pop();\n",
		`      const smask = this.smaskStack.pop();
      this.tempSMask = "filter" in CanvasRenderingContext2D.prototype ? smask : convertMask(smask, ctx.canvas);
`,
	],
];

const workerChanges = [
	...flatPageTrees,
	...growingRanges,
	...rightToLeftText,
	...smallerPictures,
	...uncopiedPictures,
];

/** For the bundles that hold the PDF library and its worker. */
export const changedPdfLibrary = {
	name: "changed-pdf-library",
	setup(build) {
		build.onLoad({ filter: /pdf\.worker\.mjs$/ }, ({ path }) => ({
			contents: [writeImports(workerImports), readChanged(path, workerChanges), listTest].join("\n"),
			loader: "js",
		}));
		build.onLoad({ filter: /pdf\.mjs$/ }, ({ path }) => ({
			contents: [writeImports(pageImports), readChanged(path, convertedMasks)].join("\n"),
			loader: "js",
		}));
	},
};

function writeImports(imports) {
	const write = ([path, names]) =>
		`import { ${names} } from ${JSON.stringify(join(import.meta.dirname, `../src/${path}.ts`))};`;
	return imports.map(write).join("\n");
}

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
