/*
 * Adds stylesheets to the document's head, from serialized records or from plain CSS text. Both
 * ways end in `appendToHead`, which puts each element last, so between rules of equal weight the
 * later sheet wins.
 */
import {
	createHtmlElement,
	createText,
	insertNode,
	localNameOf,
	rootOf,
	setAttribute,
} from "../../../core/dom/documentMembers.ts";
import { Logger } from "../../../core/logging/Logger.ts";
import { headElementOf } from "../preparation/ContentDocumentTransformer.ts";
import type { SerializedDomNode } from "../preparation/scripts/serializedDomNodes.ts";
import { createElement } from "./domRecords.ts";
import { waitForLoad } from "./waitForLoad.ts";

/** Puts stylesheets into the document. Settles when the linked ones are there, or don't come. */
export async function insertStylesheets(records: readonly SerializedDomNode[]): Promise<void> {
	const elements = records.map(createElement);
	const links = elements.filter((element) => localNameOf(element) === "link");
	// The listeners must be in place before the insertion below starts the loading.
	const loads = links.map(waitForLoad);
	for (const element of elements) {
		appendToHead(element);
	}
	// False stands only for a link that ran out of time. One that failed answers true, and
	// `waitForLoad` has logged it already.
	if ((await Promise.all(loads)).includes(false)) {
		Logger.logWarning("Unable to load stylesheets");
	}
}

export function insertStylesheet(css: string, media: string): void {
	const style = createHtmlElement(document, "style");
	setAttribute(style, "media", media);
	insertNode(style, createText(document, css), null);
	appendToHead(style);
}

/** To the root itself in documents without a head. */
export function appendToHead(element: Element): void {
	const root = rootOf(document);
	// Without a root element there is no place for the element, and nothing is inserted.
	if (root) {
		insertNode(headElementOf(document, root), element, null);
	}
}
