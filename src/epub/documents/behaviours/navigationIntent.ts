/*
 * Turns the address of a link into a cancelable navigation event. The address is resolved against
 * the base, then made into a locator, and the content document it leads to is looked up for the
 * event. An address that fails at one of the first two steps ends the call without an event.
 */
import { Logger } from "../../../core/logging/Logger.ts";
import type { URL } from "../../../core/url/URL.ts";
import { URLUtils } from "../../../core/url/URLUtils.ts";
import { NavigationIntentEngineEvent } from "../../../engine/events/documentEvents.ts";
import type { MouseEngineEvent } from "../../../engine/events/inputEvents.ts";
import { emitEngineEvent } from "../../../engine/input/frameContent.ts";
import { EpubFormatAdapterError, EpubFormatAdapterErrorType } from "../EpubFormatAdapterError.ts";
import type { DocumentEngineEvents } from "./DocumentEngineEvents.ts";

/**
 * Tells that the reader wants to follow a link. What to do about it the engine and the host decide. The base is the
 * address of the document that holds the link.
 */
export function emitNavigationIntent(
	href: string,
	relatedEvent: MouseEngineEvent | null,
	events: DocumentEngineEvents,
	base: URL = events.processedDocument.getContentUrl(),
): void {
	const { context, locatorContext, processedDocument } = events;
	const sourceReaderDocument = processedDocument.getReaderDocument();
	const url = resolveLink(href, base);
	const locator = url && locatorContext.createLocatorForUrl(url);
	// Also true when the address could not be resolved, since the null is passed on.
	if (!locator) {
		return;
	}
	const publication = sourceReaderDocument.getReaderPublication();
	// May find nothing although there is a locator; the event is still emitted then, without a
	// reader document.
	const target = publication.getSourcePublication().getContentDocumentByUrl(url);
	emitEngineEvent(
		new NavigationIntentEngineEvent({
			cancelable: true,
			locator,
			readerDocument: target && publication.getReaderDocument(target),
			readerView: context.getReaderView(),
			relatedEvent,
			sourceReaderDocument,
		}),
		context,
	);
}

function resolveLink(href: string, base: URL): URL | null {
	// A malformed address in a book is logged and becomes null, so that following the link does
	// nothing instead of throwing into the input handler.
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
