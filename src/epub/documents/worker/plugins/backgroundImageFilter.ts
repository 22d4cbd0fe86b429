import { getOrCreate } from "../../../../core/collections/getOrCreate.ts";
import { MediaType } from "../../../../core/io/MediaType.ts";
import { urlScheme } from "../../../../core/url/urlScheme.ts";
import { dataUrlMediaType } from "../../preparation/dataUrls.ts";
import { chapterLimits } from "../../preparation/limits/chapterLimits.ts";
import { countPixelsInUrl } from "../../preparation/limits/countPixels.ts";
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
 * element that shows it, as text looks for its way around a picture for each, so that the costly ones among hundreds of
 * elements have to go.
 */
export const backgroundImageFilter: StylesheetPlugin<"backgroundImageFilter"> = async (
	styles,
	{ jobId },
	resources,
) => {
	const blocksBySelector = new Map<string, PlacedBlock[]>();
	const keyframes: PlacedBlock[] = [];
	styles.forEachRule((rule, { baseUrl }) => {
		if (rule.kind === "keyframe") {
			keyframes.push({ block: rule, baseUrl });
		} else if (
			rule.kind === "style" &&
			rule.declarations.some((declaration) => hasImage(declaration) || usesVariable(declaration))
		) {
			getOrCreate(blocksBySelector, toQuerySelector(rule.selector), () => []).push({ block: rule, baseUrl });
		}
	});
	const attributes = styles.attributes.map((block) => ({ block, baseUrl: styles.before.baseUrl }));
	const counts =
		blocksBySelector.size > 0 ? await resources.countMatches(jobId, [...blocksBySelector.keys()]) : null;
	const declarations = [...blocksBySelector.values(), attributes, keyframes].flatMap((blocks, index) => {
		const count = blocks === keyframes ? mostOnPage : Math.min(counts?.[index] ?? 1, mostOnPage);
		return blocks.flatMap(({ block, baseUrl }) =>
			block.declarations.map((declaration) => ({
				declaration,
				baseUrl,
				count: count > 0 && isRule(declaration) ? mostOnPage : count,
			})),
		);
	});
	const throughVariables = declarations
		.filter(({ declaration }) => usesVariable(declaration))
		.reduce((sum, { count }) => Math.min(sum + count, mostOnPage), 0);
	const budget = new PictureBudget(resources);
	for (const { declaration, baseUrl, count } of declarations) {
		if (hasImage(declaration)) {
			const copies = isVariable(declaration) ? throughVariables : count;
			const isWanted =
				count > 0 ? await budget.admits(declaration, baseUrl, copies) : !isBackground(declaration);
			if (!isWanted) {
				declaration.value = editUrls(declaration.value, () => emptyUrl);
			}
		}
	}
};

/** Each drawing may be as large as it likes once. */
class PictureBudget {
	readonly #resources: DocumentResources;
	readonly #shown = new Set<string>();
	#room: number = chapterLimits.drawingsInChapter;
	#roomInShapes: number = chapterLimits.pixelsInShapes;

	constructor(resources: DocumentResources) {
		this.#resources = resources;
	}

	async admits({ name, value }: CssDeclaration, baseUrl: string, count: number): Promise<boolean> {
		if (/shape-outside/i.test(name || value)) {
			const pixels = await Promise.all(findUrls(value).map((url) => this.#countPixels(url, baseUrl)));
			const cost = count * pixels.reduce((sum, each) => sum + each);
			const isAdmitted = cost <= this.#roomInShapes;
			this.#roomInShapes -= isAdmitted ? cost : 0;
			return isAdmitted;
		}
		let size = 0;
		for (const url of findUrls(value)) {
			const copies = this.#shown.has(url) ? count : count - 1;
			this.#shown.add(url);
			size += copies > 0 ? copies * (await this.#measure(url, baseUrl)) : 0;
		}
		this.#room -= size;
		return size === 0 || this.#room >= 0;
	}

	/** Drawings have none: they can be as large as their boxes. */
	async #countPixels(url: string, baseUrl: string): Promise<number> {
		if (urlScheme(url) === "data") {
			return countPixelsInUrl(url) || Number.POSITIVE_INFINITY;
		}
		const resource = await this.#resources.resolveUrl(url, baseUrl);
		const picture = resource?.accepted
			? await this.#resources.fetchImage({ ...resource, supportedByBrowser: false }, false)
			: null;
		return picture?.metadata.pixels || Number.POSITIVE_INFINITY;
	}

	async #measure(url: string, baseUrl: string): Promise<number> {
		if (urlScheme(url) === "data") {
			return dataUrlMediaType(url) === MediaType.IMAGE_SVG ? url.length : 0;
		}
		return isFragment(url) ? 0 : ((await this.#resources.resolveUrl(url, baseUrl))?.drawingSize ?? 0);
	}
}

function hasImage(declaration: CssDeclaration): boolean {
	return (showsImage(declaration) || isVariable(declaration)) && findUrls(declaration.value).length > 0;
}

function usesVariable(declaration: CssDeclaration): boolean {
	return showsImage(declaration) && /var\(|\\.*\(/is.test(declaration.value);
}

function showsImage(declaration: CssDeclaration): boolean {
	return (
		isRule(declaration) || /background|mask|image|list-style|content|shape-outside/.test(declaration.name)
	);
}

function isVariable({ name }: CssDeclaration): boolean {
	return name.startsWith("--");
}

/** Inside the rule that has the declaration. */
function isRule({ name }: CssDeclaration): boolean {
	return name === "";
}

function isBackground({ name }: CssDeclaration): boolean {
	return name === "background" || name === "background-image";
}
