import { fontsOf } from "../../../core/dom/documentMembers.ts";
import { Logger } from "../../../core/logging/Logger.ts";
import { BrowserDetector } from "../../../core/platform/BrowserDetector.ts";
import { EpubFormatAdapterError, EpubFormatAdapterErrorType } from "../EpubFormatAdapterError.ts";
import type { IDocumentProcessor } from "../preparation/ContentDocumentTransformer.ts";
import { watchWebFonts } from "./watchWebFonts.ts";

const fontTimeout = 2000;
const shortTimeout = 500;

/** Waits for the fonts of a shown document, since they change its layout. Never fails. */
export class FontLoadWaiter implements IDocumentProcessor {
	readonly #familyNames: readonly string[];

	constructor(fontFamilyNames: readonly string[]) {
		this.#familyNames = fontFamilyNames;
	}

	async finish(document: Document): Promise<void> {
		const fonts = fontsOf(document) ?? null;
		const isReady = fonts?.ready && (await waitForFonts(fonts.ready));
		// Safari says so before it has begun to load them.
		if (
			!fonts?.ready ||
			(isReady && (BrowserDetector.isBrowser("Safari") || BrowserDetector.isIosDevice()))
		) {
			await watchWebFonts(fonts, this.#familyNames, isReady ? shortTimeout : fontTimeout);
		}
	}
}

/** Whether the fonts were ready in time. */
function waitForFonts(ready: Promise<unknown>): Promise<boolean> {
	return new Promise((resolve) => {
		const timer = setTimeout(() => resolve(false), fontTimeout);
		ready
			.then(
				() => true,
				(reason: unknown) => {
					const type = EpubFormatAdapterErrorType.FONT_LOAD_ERROR;
					Logger.logError(new EpubFormatAdapterError(type, String(reason)));
					return false;
				},
			)
			.then((isReady) => {
				clearTimeout(timer);
				resolve(isReady);
			});
	});
}
