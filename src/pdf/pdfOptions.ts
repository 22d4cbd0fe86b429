import { BrowserDetector } from "../core/platform/BrowserDetector.ts";
import type { ClipboardOptions } from "../engine/input/copiedText.ts";

export interface IPdfReaderPublicationOptions {
	/** More source URLs that count as this publication's. */
	additionalLocatorUrls: string[];
	clipboardOptions: ClipboardOptions;
	/** Source URL of the locators that the publication makes. */
	defaultLocatorUrl: string;
	/** From this zoom on a page is drawn with all the pixels it may have. */
	highResScaleThreshold: number;
	includeContentLocationInPointerMoveEvents: boolean;
	/** The largest canvas: it takes four bytes for each pixel. */
	maxCanvasPixels: number;
	preventDefaultContextMenu: boolean;
	preventDragAndDropActions: boolean;
}

export function createDefaultLocatorUrl(hashSignature: string): string {
	return `com.lumestra.pdf.signature:${hashSignature}`;
}

export function createDefaultPdfOptions(hashSignature: string): IPdfReaderPublicationOptions {
	return {
		additionalLocatorUrls: [],
		clipboardOptions: { allowCopy: true, textToAppendOnCopy: null, textToPrependOnCopy: null },
		defaultLocatorUrl: createDefaultLocatorUrl(hashSignature),
		highResScaleThreshold: 1.1,
		includeContentLocationInPointerMoveEvents: false,
		// An iPad that calls itself a Mac counts as a tablet.
		maxCanvasPixels: BrowserDetector.isPlatform("desktop") ? 2 ** 24 : 2 ** 23,
		preventDefaultContextMenu: false,
		preventDragAndDropActions: false,
	};
}
