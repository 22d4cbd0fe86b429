import {
	getAttribute,
	getAttributeNS,
	isElement,
	localNameOf,
	parentOf,
} from "../../../core/dom/documentMembers.ts";
import { XmlNamespace } from "../../../core/dom/XmlNamespace.ts";
import { Logger } from "../../../core/logging/Logger.ts";
import type { URL } from "../../../core/url/URL.ts";
import { URLUtils } from "../../../core/url/URLUtils.ts";
import { NavigationIntentEngineEvent } from "../../../engine/events/documentEvents.ts";
import type { MouseEngineEvent } from "../../../engine/events/inputEvents.ts";
import { EpubFormatAdapterError, EpubFormatAdapterErrorType } from "../EpubFormatAdapterError.ts";
import type { DocumentEngineEvents } from "./documentEngineEvents.ts";

/** Where the link around an element leads; null without one. */
export function findLinkHref(element: Element): string | null {
	for (let node: Node | null = element; node && isElement(node); node = parentOf(node)) {
		const name = localNameOf(node);
		if (name === "a" || name === "area") {
			return getAttribute(node, "href") || null;
		}
	}
	return null;
}

/**
 * Whether the platform might leave the document for a click there: links of SVG and MathML have other forms. The
 * `href` of an SVG image, such as a book's cover, names only the picture.
 */
export function isInsideLink(element: Element): boolean {
	for (let node: Node | null = element; node && isElement(node); node = parentOf(node)) {
		// An empty address is one too: it loads the document itself again.
		const href = getAttribute(node, "href") ?? getAttributeNS(node, XmlNamespace.XLINK, "href");
		if (href !== null && localNameOf(node) !== "image") {
			return true;
		}
	}
	return false;
}

/** Tells that the reader wants to follow a link. What to do about it the engine and the host decide. */
export function emitNavigationIntent(
	href: string,
	relatedEvent: MouseEngineEvent,
	events: DocumentEngineEvents,
): void {
	const { context, locatorContext, processedDocument } = events;
	const sourceReaderDocument = processedDocument.getReaderDocument();
	const base = sourceReaderDocument.getSourceContentDocument().getContentUrl();
	const url = resolveLink(href, base);
	const locator = url && locatorContext.createLocatorForUrl(url);
	if (!locator) {
		return;
	}
	const publication = sourceReaderDocument.getReaderPublication();
	const target = publication.getSourcePublication().getContentDocumentByUrl(url);
	events.emit(
		new NavigationIntentEngineEvent({
			cancelable: true,
			locator,
			readerDocument: target && publication.getReaderDocument(target),
			readerView: context.getReaderView(),
			relatedEvent,
			sourceReaderDocument,
		}),
	);
}

function resolveLink(href: string, base: URL): URL | null {
	try {
		return URLUtils.resolve(href, base);
	} catch (error) {
		const reason = error instanceof Error ? error.message : String(error);
		Logger.logError(
			new EpubFormatAdapterError(
				EpubFormatAdapterErrorType.INVALID_URL_IN_PUBLICATION_RESOURCE,
				`${reason} - source="${base.pathname}", href="${href}"`,
			),
		);
		return null;
	}
}
