import { fontsOf } from "../../../core/dom/documentMembers.ts";
import { Logger } from "../../../core/logging/Logger.ts";
import { BrowserDetector } from "../../../core/platform/BrowserDetector.ts";
import { waitAtMost } from "../../../core/tasks/waitAtMost.ts";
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
async function waitForFonts(ready: Promise<unknown>): Promise<boolean> {
	let isReady = false;
	const waiting = ready.then(() => {
		isReady = true;
	});
	await waitAtMost(fontTimeout, waiting).catch((reason: unknown) => {
		const type = EpubFormatAdapterErrorType.FONT_LOAD_ERROR;
		Logger.logError(new EpubFormatAdapterError(type, String(reason)));
	});
	return isReady;
}
