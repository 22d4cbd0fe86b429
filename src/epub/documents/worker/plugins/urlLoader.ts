/*
 * Replaces the URLs in all declarations by ones that the document's resources provide. Blocks are
 * first collected with the base URL of their stylesheet, since relative addresses depend on it;
 * then images and fonts are handled side by side, each with a loader of its own. The declarations
 * are changed in place, and are complete only once the returned promise is fulfilled.
 */
import { getOrCreate } from "../../../../core/collections/getOrCreate.ts";
import type { CssDeclarationBlock } from "../cssRules.ts";
import { editUrls, emptyUrl, findUrls, writeUrl } from "../cssValues.ts";
import type { DocumentResources } from "../DocumentResources.ts";
import type { StylesheetPlugin } from "../StylesheetPlugin.ts";

/** Gives the text that takes the place of a URL. */
type LoadUrl = (url: string, baseUrl: string) => Promise<string>;

interface PlacedBlock {
	block: CssDeclarationBlock;
	baseUrl: string;
}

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
			// Nobody would look where its addresses lead.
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
	return async (url, baseUrl) => {
		const resource = await resources.resolveUrl(url, baseUrl);
		if (!resource?.accepted) {
			return resource && allowRemote && isRemote(resource.url) ? writeUrl(resource.url) : emptyUrl;
		}
		// The fragment is no part of the file: `a.svg#b` is loaded as `a.svg`, and `#b` is put
		// back behind the new URL.
		const [path = "", fragment] = resource.url.split("#");
		const loaded = await resources.fetchImageUrl({ ...resource, url: path }, inline);
		return loaded ? writeUrl(fragment ? `${loaded}#${fragment}` : loaded) : emptyUrl;
	};
}

/**
 * Empties only remote URLs that the resources don't accept; any other is written back as it was.
 */
function createRemoteFilter(resources: DocumentResources): LoadUrl {
	return async (url, baseUrl) => {
		const resource = await resources.resolveUrl(url, baseUrl);
		return resource && !resource.accepted && isRemote(resource.url) ? emptyUrl : writeUrl(url);
	};
}

/** Everything loads side by side, and once whatever names it. */
async function replaceUrls(blocks: readonly PlacedBlock[], load: LoadUrl): Promise<void> {
	// Holds promises, so that a second request joins one still under way. The base URL is in the
	// key because the same relative URL can mean different files in two stylesheets.
	const loads = new Map<string, Promise<string>>();
	const loadOnce: LoadUrl = (url, baseUrl) =>
		getOrCreate(loads, `${baseUrl}\n${url}`, () => load(url, baseUrl));
	const edits: Promise<void>[] = [];
	for (const { block, baseUrl } of blocks) {
		for (const declaration of block.declarations) {
			const urls = findUrls(declaration.value).filter((url) => !isLocal(url));
			if (urls.length > 0) {
				edits.push(
					Promise.all(urls.map((url) => loadOnce(url, baseUrl))).then((texts) => {
						// Local URLs are not in the list, so they get null and stay as they are.
						// One that occurs twice finds the same text both times.
						declaration.value = editUrls(declaration.value, (url) => texts[urls.indexOf(url)] ?? null);
					}),
				);
			}
		}
	}
	// A single load that fails makes the whole plugin fail.
	await Promise.all(edits);
}

/** Part of the document itself, or complete already. */
function isLocal(url: string): boolean {
	return /^\s*(?:#|data:|$)/i.test(url);
}

function isRemote(url: string): boolean {
	return /^https?:/i.test(url);
}
