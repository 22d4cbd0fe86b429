import { MediaType } from "../../../../core/io/MediaType.ts";
import { urlScheme } from "../../../../core/url/urlScheme.ts";
import { chapterLimits } from "../../preparation/chapterLimits.ts";
import { dataUrlMediaType } from "../../preparation/dataUrls.ts";
import type { CssDeclaration } from "../cssRules.ts";
import { editUrls, emptyUrl, findUrls, isFragment } from "../cssValues.ts";
import type { DocumentResources } from "../DocumentResources.ts";
import type { PlacedBlock } from "../DocumentStyles.ts";
import type { StylesheetPlugin } from "../StylesheetPlugin.ts";
import { toQuerySelector } from "../selectors.ts";

/** Elements with something to see. Chapters can have more, of which a page shows some. */
const mostOnPage = 2000;

/**
 * Books share stylesheets among chapters: most background images belong to other ones. And a drawing is drawn anew for each
 * element that it stands behind, so that the costly ones among hundreds of elements have to go.
 */
export const backgroundImageFilter: StylesheetPlugin<"backgroundImageFilter"> = async (
	styles,
	{ jobId },
	resources,
) => {
	const blocksBySelector = new Map<string, PlacedBlock[]>();
	styles.forEachRule((rule, { baseUrl }) => {
		if (rule.kind === "style" && rule.declarations.some(hasImage)) {
			const selector = toQuerySelector(rule.selector);
			const blocks = blocksBySelector.get(selector) ?? [];
			blocks.push({ block: rule, baseUrl });
			blocksBySelector.set(selector, blocks);
		}
	});
	const attributes = styles.attributes.map((block) => ({ block, baseUrl: styles.before.baseUrl }));
	const counts =
		blocksBySelector.size > 0 ? await resources.countMatches(jobId, [...blocksBySelector.keys()]) : null;
	const budget = new DrawingBudget(resources);
	for (const [index, blocks] of [...blocksBySelector.values(), attributes].entries()) {
		const count = Math.min(counts?.[index] ?? 1, mostOnPage);
		for (const { block, baseUrl } of blocks) {
			for (const declaration of block.declarations.filter(hasImage)) {
				const isWanted =
					count > 0 ? await budget.admits(declaration, baseUrl, count) : !isBackground(declaration);
				if (!isWanted) {
					declaration.value = editUrls(declaration.value, () => emptyUrl);
				}
			}
		}
	}
};

/** Each drawing may be as large as it likes once. */
class DrawingBudget {
	readonly #resources: DocumentResources;
	readonly #shown = new Set<string>();
	#room: number = chapterLimits.drawingsInStyles;

	constructor(resources: DocumentResources) {
		this.#resources = resources;
	}

	async admits({ value }: CssDeclaration, baseUrl: string, count: number): Promise<boolean> {
		let size = 0;
		for (const url of findUrls(value)) {
			const copies = this.#shown.has(url) ? count : count - 1;
			this.#shown.add(url);
			size += copies > 0 ? copies * (await this.#measure(url, baseUrl)) : 0;
		}
		this.#room -= size;
		return size === 0 || this.#room >= 0;
	}

	async #measure(url: string, baseUrl: string): Promise<number> {
		if (urlScheme(url) === "data") {
			return dataUrlMediaType(url) === MediaType.IMAGE_SVG ? url.length : 0;
		}
		return isFragment(url) ? 0 : ((await this.#resources.resolveUrl(url, baseUrl))?.drawingSize ?? 0);
	}
}

function hasImage(declaration: CssDeclaration): boolean {
	return (
		/background|mask|image|list-style|content/.test(declaration.name) &&
		findUrls(declaration.value).length > 0
	);
}

function isBackground({ name }: CssDeclaration): boolean {
	return name === "background" || name === "background-image";
}
