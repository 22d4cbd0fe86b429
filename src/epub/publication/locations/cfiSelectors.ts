/*
 * Builds a CFI selector in two parts: the path to the document's spine item, then whatever the
 * caller's callback appends for the place inside the document.
 */
import type { EpubContentDocument } from "../../../containers/epub/EpubContentDocument.ts";
import { EpubCfiBuilder } from "../../../containers/epubcfi/EpubCfiBuilder.ts";
import { EpubCfiSelector } from "../../../containers/epubcfi/EpubCfiSelector.ts";

/** Null for documents outside the spine: a CFI leads through the spine. */
export function createCfiSelector(
	contentDocument: EpubContentDocument,
	appendTarget: (builder: EpubCfiBuilder) => void,
): EpubCfiSelector | null {
	const itemRef = contentDocument.getOpfSpineItemElement();
	if (!itemRef) {
		return null;
	}
	const builder = new EpubCfiBuilder();
	builder.appendLocalPathTo(itemRef);
	// Must follow the spine item, as the target continues its path.
	appendTarget(builder);
	return new EpubCfiSelector(builder.getEpubCfiRootNode());
}
