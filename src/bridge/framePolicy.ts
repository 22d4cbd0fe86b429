import { Logger } from "../core/logging/Logger.ts";
import type { IReaderPublication } from "../engine/contracts/publication.ts";
import type { IEpubReaderPublicationOptions } from "../epub/contracts.ts";
import { isRemoteAllowed } from "../epub/documents/preparation/scripts/iframeScripting.ts";

let isInForce = false;

/**
 * Keeps the frames of the page off the web, unless all open books may show web pages in theirs. No policy of a chapter
 * can forbid its scripts to take its own frame elsewhere; one of the page around it can. Chapters inherit it, so it
 * doesn't stand in the page from the start, and it can't be taken back.
 */
export function updateFramePolicy(openBooks: Iterable<IReaderPublication>): void {
	const rights = Array.from(openBooks, mayLoadWebFrames);
	if (!isInForce && rights.includes(false)) {
		isInForce = true;
		const meta = document.createElement("meta");
		meta.httpEquiv = "Content-Security-Policy";
		meta.content = "frame-src blob: data:";
		document.head.append(meta);
	}
	if (isInForce && rights.includes(true)) {
		Logger.logWarning(
			"Frames stay empty that should show web pages: a book without this right was opened in the same page. Load the page anew.",
		);
	}
}

/** Null for other formats, which have no such frames. */
function mayLoadWebFrames(book: IReaderPublication): boolean | null {
	const { remoteResourcesNonScriptedDocumentsOptions, remoteResourcesScriptedDocumentsOptions } =
		book.getOptions() as Partial<IEpubReaderPublicationOptions>;
	if (!remoteResourcesNonScriptedDocumentsOptions || !remoteResourcesScriptedDocumentsOptions) {
		return null;
	}
	return (
		isRemoteAllowed(remoteResourcesNonScriptedDocumentsOptions, "frame-src") ||
		isRemoteAllowed(remoteResourcesScriptedDocumentsOptions, "frame-src")
	);
}
