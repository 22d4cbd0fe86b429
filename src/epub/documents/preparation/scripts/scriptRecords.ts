/*
 * Turns script elements into records that carry their code as text. Inline code is taken from the
 * element, linked code is fetched through the resource cache, and both have their assignments to
 * the location rewritten on the way. The records that came out are then handed to the module
 * linker, together with a function by which it can get further files by URL.
 */
import type { ResourceCacheClient } from "../../../../core/cache/ResourceCacheClient.ts";
import { getAttribute, textContentOf } from "../../../../core/dom/documentMembers.ts";
import { MediaType } from "../../../../core/io/MediaType.ts";
import type { IResourceProvider } from "../../../../core/io/resource.ts";
import { Logger } from "../../../../core/logging/Logger.ts";
import { logFailure } from "../../../../core/logging/logFailure.ts";
import type { URL } from "../../../../core/url/URL.ts";
import { URLUtils } from "../../../../core/url/URLUtils.ts";
import { EpubFormatAdapterError, EpubFormatAdapterErrorType } from "../../EpubFormatAdapterError.ts";
import { linkModules } from "./linkModules.ts";
import { redirectLocationAssignments } from "./locationAssignments.ts";
import {
	createTextRecord,
	type SerializedDomNode,
	scriptSourceAttribute,
	serializeElement,
} from "./serializedDomNodes.ts";

/** The scripts of a document with their texts, in document order. What can't be had is logged and left out. */
export async function serializeScripts(
	scripts: readonly Element[],
	documentUrl: URL,
	provider: IResourceProvider,
	resources: ResourceCacheClient,
): Promise<SerializedDomNode[]> {
	// Promise.all keeps the order of the elements, whichever file arrives first. A file that can't
	// be fetched gives null instead of a rejection, which would lose the other scripts too.
	const records = await Promise.all(
		scripts.map((script) => {
			const src = getAttribute(script, "src");
			// Only null makes a script inline; an empty src goes the linked way.
			return src === null
				? serializeInlineScript(script)
				: serializeLinkedScript(script, src, documentUrl, provider, resources);
		}),
	);
	return linkModules(
		records.filter((record) => record !== null),
		documentUrl,
		async (url) => {
			if (!provider.acceptsUrl(url)) {
				return null;
			}
			// The cache tells of files that are missing.
			return fetchScript(url, resources).catch(() => null);
		},
	);
}

function serializeInlineScript(script: Element): SerializedDomNode | null {
	const text = redirectLocationAssignments(textContentOf(script) ?? "");
	return text ? { ...serializeElement(script), childNodes: [createTextRecord(text)] } : null;
}

async function serializeLinkedScript(
	script: Element,
	src: string,
	documentUrl: URL,
	provider: IResourceProvider,
	resources: ResourceCacheClient,
): Promise<SerializedDomNode | null> {
	const record = serializeElement(script);
	let url: URL;
	try {
		url = URLUtils.resolve(src, documentUrl);
	} catch (error) {
		const message = `${String(error)} - source="${documentUrl.pathname}", src="${src}"`;
		const type = EpubFormatAdapterErrorType.INVALID_URL_IN_PUBLICATION_RESOURCE;
		Logger.logWarning(new EpubFormatAdapterError(type, message));
		return null;
	}
	// The text of the book's own ones, whatever the browser could load by itself: to their frame the book is another origin.
	if (!provider.acceptsUrl(url)) {
		// It keeps its src and has no child nodes, so isModuleRecord is false for it even when its
		// type is module.
		return record;
	}
	// A script with a src ignores the text inside it, so the address moves to another attribute:
	// src="a.js" becomes data-lumestra-org-src="a.js", as the book wrote it and not resolved.
	const attributes = (record.attributes ?? []).filter(({ name }) => name !== "src");
	attributes.push({ name: scriptSourceAttribute, value: src });
	try {
		const text = await fetchScript(url, resources);
		return { ...record, attributes, childNodes: [createTextRecord(text)] };
	} catch (error) {
		logFailure(error);
		return null;
	}
}

async function fetchScript(url: URL, resources: ResourceCacheClient): Promise<string> {
	const { data } = await resources.fetchText(url, [MediaType.TEXT_JAVASCRIPT]);
	return redirectLocationAssignments(data);
}
