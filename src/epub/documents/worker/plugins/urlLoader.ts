import { getOrCreate } from "../../../../core/collections/getOrCreate.ts";
import { urlScheme } from "../../../../core/url/urlScheme.ts";
import { countTags } from "../../../../core/xml/countTags.ts";
import { CheapPixelCounter } from "../../preparation/limits/CheapPixelCounter.ts";
import { chapterLimits } from "../../preparation/limits/chapterLimits.ts";
import { countPixelsInUrl } from "../../preparation/limits/countPixels.ts";
import { isHarmlessDrawing, readDrawingUrl } from "../../preparation/limits/drawings/drawingMarkup.ts";
import type { CssDeclaration } from "../cssRules.ts";
import { editUrls, emptyUrl, findUrls, isFragment, writeUrl } from "../cssValues.ts";
import type { DocumentResources } from "../DocumentResources.ts";
import type { PlacedBlock } from "../DocumentStyles.ts";
import type { StylesheetPlugin } from "../StylesheetPlugin.ts";

interface Replacement {
	/** Takes the place of a URL; null leaves it as it is. */
	text: string | null;
	pixels?: number;
	/** Of a drawing. */
	tags?: number | undefined;
}

type LoadUrl = (url: string, baseUrl: string) => Promise<Replacement>;

/** Gives the stylesheets URLs that the document's frame can load. Of fonts it only drops remote ones. */
export const urlLoader: StylesheetPlugin<"urlLoader"> = async (styles, options, resources) => {
	const { allowRemoteResources, inline } = options;
	const fonts: PlacedBlock[] = [];
	const others: PlacedBlock[] = [];
	styles.forEachBlock((block, { baseUrl }) => others.push({ block, baseUrl }));
	styles.forEachRule((rule, { baseUrl }) => {
		if (rule.kind === "descriptors") {
			(rule.name === "font-face" ? fonts : others).push({ block: rule, baseUrl });
		} else if (rule.kind === "unknown" && findUrls(rule.text).length > 0) {
			// Nobody would look through the drawings that it loads.
			rule.text = "";
		}
	});
	const loads = [replaceUrls(others, createLoader(resources, allowRemoteResources, inline))];
	if (!allowRemoteResources) {
		loads.push(replaceUrls(fonts, createRemoteFilter(resources)));
		for (const stylesheet of styles.getAllStylesheets()) {
			stylesheet.rules = stylesheet.rules.filter(
				(rule) => rule.kind !== "statement" || rule.name !== "import",
			);
		}
	}
	await Promise.all(loads);
};

function createLoader(resources: DocumentResources, allowRemote: boolean, inline: boolean): LoadUrl {
	const counter = new CheapPixelCounter();
	return async (url, baseUrl) => {
		const markup = isData(url) ? (readDrawingUrl(url) ?? "") : null;
		const tags = markup ? countTags(markup) : 0;
		if (markup !== null && isHarmlessDrawing(markup)) {
			const picture = { url, pixels: countPixelsInUrl(url), size: url.length };
			return { text: null, pixels: counter.count(url, picture), tags };
		}
		const resource = await resources.resolveUrl(url, baseUrl);
		if (resource && isData(url)) {
			return { text: writeUrl(resource.url), tags };
		}
		if (!resource?.accepted) {
			return { text: resource && allowRemote && isRemote(resource.url) ? writeUrl(resource.url) : emptyUrl };
		}
		const [path = "", fragment] = resource.url.split("#");
		const loaded = await resources.fetchImage({ ...resource, url: path }, inline);
		return loaded
			? {
					text: writeUrl(fragment ? `${loaded.url}#${fragment}` : loaded.url),
					pixels: counter.count(path, loaded.metadata),
					tags: loaded.metadata.tags,
				}
			: { text: emptyUrl };
	};
}

function createRemoteFilter(resources: DocumentResources): LoadUrl {
	return async (url, baseUrl) => {
		const resource = isData(url) ? null : await resources.resolveUrl(url, baseUrl);
		return { text: resource && !resource.accepted && isRemote(resource.url) ? emptyUrl : null };
	};
}

/** Everything loads side by side, and once whatever names it. */
async function replaceUrls(blocks: readonly PlacedBlock[], load: LoadUrl): Promise<void> {
	const loads = new Map<string, Promise<Replacement>>();
	const loadOnce: LoadUrl = (url, baseUrl) =>
		getOrCreate(loads, `${baseUrl}\n${url}`, () => load(url, baseUrl));
	const edits: { declaration: CssDeclaration; urls: string[]; loading: Promise<Replacement[]> }[] = [];
	for (const { block, baseUrl } of blocks) {
		for (const declaration of block.declarations) {
			const urls = findUrls(declaration.value).filter((url) => !isFragment(url));
			if (urls.length > 0) {
				edits.push({ declaration, urls, loading: Promise.all(urls.map((url) => loadOnce(url, baseUrl))) });
			}
		}
	}
	dropSurplus(await Promise.all(loads.values()));
	for (const { declaration, urls, loading } of edits) {
		const replacements = await loading;
		declaration.value = editUrls(declaration.value, (url) => replacements[urls.indexOf(url)]?.text ?? null);
	}
}

/** Browsers read these pictures while the page waits. */
function dropSurplus(pictures: readonly Replacement[]): void {
	let roomForPixels: number = chapterLimits.cheapPixelsInStyles;
	let roomForTags: number = chapterLimits.tagsOfDrawing;
	for (const picture of pictures) {
		const { pixels = 0, tags = 0 } = picture;
		if (pixels > roomForPixels || tags > roomForTags) {
			picture.text = emptyUrl;
		} else {
			roomForPixels -= pixels;
			roomForTags -= tags;
		}
	}
}

function isData(url: string): boolean {
	return urlScheme(url) === "data";
}

function isRemote(url: string): boolean {
	return /^https?:/i.test(url);
}
