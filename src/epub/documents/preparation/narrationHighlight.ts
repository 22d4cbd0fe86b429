import { SyncMediaFormat } from "../../../core/readingsystem/syncMediaEnumerations.ts";
import type { IPaletteOptions } from "../../../engine/view/readerViewOptions.ts";
import type { IEpubReaderDocument } from "../../contracts.ts";
import { getMediaOverlayClasses } from "../behaviours/mediaOverlayMarks.ts";
import { parseCssColor } from "../css/CssColor.ts";

const opacity = 0.35;

/**
 * Rules that show what is read aloud in the palette's accent colour: recoloured like the rest of the book, the
 * highlight would be one with the page. None where the document has no narration.
 */
export function createNarrationHighlight(
	readerDocument: IEpubReaderDocument,
	palette: IPaletteOptions,
): string[] {
	const background = parseCssColor(palette.accent);
	const text = parseCssColor(palette.foregroundDark);
	const isNarrated = readerDocument
		.getAvailableSyncMediaFormats()
		.includes(SyncMediaFormat.EPUB_MEDIA_OVERLAY);
	if (!background || !text || !isNarrated) {
		return [];
	}
	background.alpha = opacity;
	const { active } = getMediaOverlayClasses(readerDocument.getReaderPublication());
	return [`.${CSS.escape(active)} {background-color: ${background} !important; color: ${text} !important}`];
}
