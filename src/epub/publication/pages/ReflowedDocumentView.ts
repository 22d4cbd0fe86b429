/*
 * Loads a prepared chapter into a same-origin frame and brings its layout to rest before pages are
 * cut from it. A load attaches the deferred content, waits for fonts and then for media, lays out
 * wide words, mends the chapter and at last hides what has been measured. Between these steps the
 * frame's document is fetched again, and that fetch throws ABORTED if the frame was loaded anew or
 * removed, or if the context was cancelled. Deferred content is mended later through a callback,
 * and both ways of mending share one flag so that an overflow is logged once.
 */
import { rootOf } from "../../../core/dom/documentMembers.ts";
import { LumestraError, LumestraErrorType } from "../../../core/errors/LumestraError.ts";
import { Logger } from "../../../core/logging/Logger.ts";
import { restAfterLongWork } from "../../../core/tasks/restAfterLongWork.ts";
import { finishUrgentWork, type StepwiseWork } from "../../../engine/support/BackgroundWork.ts";
import type { IEpubLocatorContext } from "../../contracts.ts";
import {
	EpubFormatAdapterError,
	EpubFormatAdapterErrorType,
} from "../../documents/EpubFormatAdapterError.ts";
import { cutMends } from "../../documents/layout/cutMends.ts";
import { FontLoadWaiter } from "../../documents/layout/FontLoadWaiter.ts";
import { mendChapter, mendElements } from "../../documents/layout/mendLayout.ts";
import { fixSqueezedPictures } from "../../documents/layout/pictures/fixSqueezedPictures.ts";
import { MediaLoadWaiter } from "../../documents/layout/pictures/MediaLoadWaiter.ts";
import {
	ContentDocumentTransformer,
	type IDocumentProcessor,
} from "../../documents/preparation/ContentDocumentTransformer.ts";
import type { IProcessedDocument } from "../../documents/preparation/IProcessedDocument.ts";
import { configureSameOriginIframe } from "../../documents/view/configureSameOriginIframe.ts";
import { IframeDocumentView } from "../../documents/view/IframeDocumentView.ts";
import { DeferredContent } from "./DeferredContent.ts";
import { loadFontsAhead } from "./loadFontsAhead.ts";

/** Lays a chapter out in a hidden frame of one page's size, where it is then cut into pages. */
export class ReflowedDocumentView extends IframeDocumentView {
	readonly #fontFamilyNames: readonly string[];
	readonly #countingSelector: string | null;
	readonly #siblingSelectors: readonly string[];
	readonly #deferredContent: DeferredContent;
	#isMitigated = false;
	/** Raised at every load and removal: work begun under another number is stale. */
	#generation = 0;

	constructor(
		processedDocument: IProcessedDocument,
		lengths: ReadonlyMap<Node, number>,
		locatorContext: IEpubLocatorContext,
		fontFamilyNames: readonly string[],
		countingSelectors: readonly string[],
		siblingSelectors: readonly string[],
	) {
		super(processedDocument, locatorContext);
		this.#fontFamilyNames = fontFamilyNames;
		// One selector that can't be parsed would make the whole joined list invalid, so each is
		// tested by itself. For example "q", "a:::b" and "li" become "q,li". An empty result
		// becomes null.
		this.#countingSelector = countingSelectors.filter(isSelector).join() || null;
		// An unusable selector is replaced and not dropped, so the others keep their index in the
		// list. ":not(*)" is valid but matches nothing.
		this.#siblingSelectors = siblingSelectors.map((text) => (isSelector(text) ? text : ":not(*)"));
		this.#deferredContent = new DeferredContent(
			processedDocument.getRootElement(),
			lengths,
			processedDocument.getNegativeMarginSelectors(),
			(elements) => this.#fit(elements),
		);
	}

	getDeferredContent(): DeferredContent {
		return this.#deferredContent;
	}

	/** Finds the elements whose styles count or open quotes; null when there are none. */
	getCountingSelector(): string | null {
		return this.#countingSelector;
	}

	/** What they find is marked before its parent is cut, each with its index. */
	getSiblingSelectors(): readonly string[] {
		return this.#siblingSelectors;
	}

	override configureIframe(iframe: HTMLIFrameElement): void {
		configureSameOriginIframe(iframe);
	}

	/**
	 * Aborts pass through unchanged, so callers can tell them from real failures. Other errors are
	 * logged and replaced by a load error that names the chapter's path.
	 */
	override async onIframeLoaded(iframe: HTMLIFrameElement): Promise<void> {
		// Taken before the first wait: a further load or a removal changes the field, and this run
		// then stops at its next look at the document.
		const generation = ++this.#generation;
		try {
			await this.#fixLayout(iframe, generation);
		} catch (error) {
			if (LumestraError.isLumestraAbortedError(error)) {
				throw error;
			}
			Logger.logError(error);
			throw new EpubFormatAdapterError(
				EpubFormatAdapterErrorType.READER_DOCUMENT_LOAD_ERROR,
				`path=${this.#getPath()}`,
			);
		}
	}

	override onIframeShown(): void {}

	override onIframeRemoved(): void {
		this.#generation++;
	}

	override getMediaOverlayHighlighter(): null {
		return null;
	}

	override getBackgroundColor(): null {
		return null;
	}

	/** Everything that changes heights must be done before the first cut. */
	async #fixLayout(iframe: HTMLIFrameElement, generation: number): Promise<void> {
		const deferredContent = this.#deferredContent;
		const root = rootOf(this.#getDocument(iframe, generation));
		if (root) {
			const startOfLayout = performance.now();
			deferredContent.attachTo(root);
			await restAfterLongWork(startOfLayout);
		}
		// Fonts come before the media and the mending, because they change the width of text and
		// so where lines break.
		if (this.#fontFamilyNames.length > 0) {
			if (!deferredContent.isEmpty()) {
				loadFontsAhead(this.#getDocument(iframe, generation));
			}
			await this.#transform(iframe, generation, new FontLoadWaiter(this.#fontFamilyNames));
		}
		await this.#transform(iframe, generation, new MediaLoadWaiter(fixSqueezedPictures));
		const start = performance.now();
		deferredContent.layOutWideWords();
		await restAfterLongWork(start);
		const selectors = this.processedDocument.getNegativeMarginSelectors();
		const chapter = this.#getDocument(iframe, generation);
		this.#reportMitigation(await finishUrgentWork(mendChapter(chapter, cutMends, selectors)));
		// Called for its check alone: the frame may have been removed while the mending was under
		// way, and then nothing more may be done to it.
		this.#getDocument(iframe, generation);
		deferredContent.hideMeasured();
	}

	/**
	 * The deferred content calls this for elements it hands over. As a generator it passes on the
	 * pauses of the mending, and yield* gives back whether anything was mended.
	 */
	*#fit(elements: readonly Element[]): StepwiseWork<void> {
		this.#reportMitigation(yield* mendElements(elements, cutMends));
	}

	/**
	 * Logs at most once for each view: the first true sets the flag, and later ones are ignored.
	 */
	#reportMitigation(isMitigated: boolean): void {
		if (isMitigated && !this.#isMitigated) {
			this.#isMitigated = true;
			Logger.logInfo(
				new EpubFormatAdapterError(
					EpubFormatAdapterErrorType.CONTENT_DOCUMENT_HORIZONTAL_OVERFLOW_MITIGATED,
					`Document horizontal overflow mitigated in "${this.#getPath()}"`,
				),
			);
		}
	}

	/**
	 * Looks at the document on both sides of the wait: before it, so that no work starts on a
	 * stale frame, and after it, so that the caller doesn't go on with one.
	 */
	async #transform(
		iframe: HTMLIFrameElement,
		generation: number,
		processor: IDocumentProcessor,
	): Promise<void> {
		const transformer = new ContentDocumentTransformer();
		transformer.addProcessors([processor]);
		await transformer.transform(this.#getDocument(iframe, generation));
		this.#getDocument(iframe, generation);
	}

	/** Fails when nobody waits for the document any more. */
	#getDocument(iframe: HTMLIFrameElement, generation: number): Document {
		const document = iframe.contentDocument;
		// A frame that is out of the page has no document, a newer load or a removal has raised
		// the number, and a cancelled context stops the work even if the frame is intact.
		if (!document || generation !== this.#generation || this.processedDocument.getContext().isCanceled()) {
			throw new EpubFormatAdapterError(LumestraErrorType.ABORTED);
		}
		return document;
	}

	#getPath(): string {
		return this.processedDocument.getContentUrl().pathname;
	}
}

/** Styles may have selectors that the browser doesn't know: it leaves out such rules. */
function isSelector(text: string): boolean {
	try {
		// querySelector throws on text that it can't parse, the empty string included. The
		// fragment has no elements, so nothing is searched.
		document.createDocumentFragment().querySelector(text);
		return true;
	} catch {
		return false;
	}
}
