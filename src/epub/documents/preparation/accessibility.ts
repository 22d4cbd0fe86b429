import {
	clearChildren,
	createHtmlElement,
	createText,
	findAll,
	getAttribute,
	insertNode,
	rootOf,
	setAttribute,
	textContentOf,
} from "../../../core/dom/documentMembers.ts";
import { BrowserDetector } from "../../../core/platform/BrowserDetector.ts";
import type { IEpubReaderDocument } from "../../contracts.ts";
import { contentRootOf } from "../dom/domPositions.ts";
import { headElementOf } from "./ContentDocumentTransformer.ts";

const fallbackTitle = "Page";

/**
 * Screen readers announce a frame by its title: on iOS each needs one, elsewhere the announcement would only
 * interrupt the reading.
 */
export function adjustTitle(document: Document): void {
	const root = rootOf(document);
	if (!root) {
		return;
	}
	const head = headElementOf(document, root);
	const titles = findAll(head, "title");
	if (!BrowserDetector.isIosDevice()) {
		titles.forEach(clearChildren);
		return;
	}
	const title = titles[0] ?? createHtmlElement(document, "title");
	if (titles.length === 0) {
		insertNode(head, title, null);
	}
	if (!textContentOf(title)?.trim()) {
		clearChildren(title);
		insertNode(title, createText(document, fallbackTitle), null);
	}
}

/** A document without a language is in that of its publication. */
export function adjustLanguage(root: Element | null, readerDocument: IEpubReaderDocument): void {
	const metadata = readerDocument.getReaderPublication().getSourcePublication().getMetadata();
	const language = metadata.getLanguages()[0]?.content.value;
	if (root && language && getAttribute(root, "lang") === null && getAttribute(root, "xml:lang") === null) {
		setAttribute(root, "lang", language);
	}
}

/** Until its page is shown. */
export function hideFromAssistiveTechnology(document: Document): void {
	const contentRoot = contentRootOf(document);
	if (contentRoot) {
		setAttribute(contentRoot, "aria-hidden", "true");
	}
}
