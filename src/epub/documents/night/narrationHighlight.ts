import { SyncMediaFormat } from "../../../core/readingsystem/syncMediaEnumerations.ts";
import type { IPaletteOptions } from "../../../engine/view/readerViewOptions.ts";
import type { IEpubReaderDocument } from "../../contracts.ts";
import {
	defaultActiveClass,
	defaultPlaybackClass,
	getMediaOverlayClasses,
	splitClasses,
} from "../behaviours/mediaOverlayMarks.ts";
import { parseCssColor } from "../css/CssColor.ts";

const opacity = 0.35;

/** Translucent, so that letters of any colour stay readable on it. Where the sound rests, it is fainter. */
const defaultStyles = [
	`.${defaultActiveClass} {background-color: rgba(255, 190, 0, 0.15)}`,
	`:where(.${defaultPlaybackClass}) .${defaultActiveClass} {background-color: rgba(255, 190, 0, 0.35)}`,
].join("\n");

/** Rules for books that name no class for what is read aloud. They belong before the book's own. */
export function createDefaultNarrationStyles(readerDocument: IEpubReaderDocument): string[] {
	return isNarrated(readerDocument) ? [defaultStyles] : [];
}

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
	if (!background || !text || !isNarrated(readerDocument)) {
		return [];
	}
	background.alpha = opacity;
	const { active } = getMediaOverlayClasses(readerDocument.getReaderPublication());
	const selector = splitClasses(active)
		.map((name) => `.${CSS.escape(name)}`)
		.join("");
	return [`${selector} {background-color: ${background} !important; color: ${text} !important}`];
}

function isNarrated(readerDocument: IEpubReaderDocument): boolean {
	return readerDocument.getAvailableSyncMediaFormats().includes(SyncMediaFormat.EPUB_MEDIA_OVERLAY);
}
