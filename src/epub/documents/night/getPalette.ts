/*
 * Decides whether a document is recoloured: the view's palette goes through for reflowable
 * documents, for others only if the publication's options allow it.
 */
import type { IPaletteOptions } from "../../../engine/view/readerViewOptions.ts";
import type { IRenderableDocumentContext } from "../../../engine/view/renderableTypes.ts";
import type { IEpubReaderDocument, IEpubReaderPublicationOptions } from "../../contracts.ts";

/** The reader's colours; null where the document keeps its own. */
export function getPalette(
	readerDocument: IEpubReaderDocument,
	context: IRenderableDocumentContext,
	options: IEpubReaderPublicationOptions,
): IPaletteOptions | null {
	const { palette } = context.getReaderViewOptions().publicationStyleOptions;
	const isUsed =
		palette && (readerDocument.isReflowable() || options.fixedLayoutStyleOptions.allowPaletteCustomization);
	// A missing palette ends as null too, whatever the layout.
	return isUsed ? palette : null;
}
