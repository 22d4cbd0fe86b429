/*
 * Prepares a loaded book document from the reader page itself, then keeps its behaviours, overlay
 * highlighter and frame height in step with the iframe. Loading runs through postponed photos,
 * layout fixes, behaviours and sizing before the iframe becomes visible. Since much of this is
 * awaited, a load takes a generation number and compares it after waiting; a newer load, a removal
 * or the view's end raises the number and turns older work into an aborted error. The highlighter
 * outlives a single iframe and is handed whichever document is current.
 */
import { rootOf } from "../../../core/dom/documentMembers.ts";
import { InternalError } from "../../../core/errors/InternalError.ts";
import { LumestraError, LumestraErrorType } from "../../../core/errors/LumestraError.ts";
import { Logger } from "../../../core/logging/Logger.ts";
import { BackgroundWork, finishUrgentWork } from "../../../engine/support/BackgroundWork.ts";
import type { IEpubLocatorContext, IEpubReaderPublicationOptions } from "../../contracts.ts";
import {
	ElementBehaviourRegistry,
	type IElementBehaviourFactory,
} from "../behaviours/ElementBehaviourRegistry.ts";
import { MediaOverlayElementHighlighter } from "../behaviours/MediaOverlayElementHighlighter.ts";
import { getMediaOverlayClasses } from "../behaviours/mediaOverlayMarks.ts";
import { EpubFormatAdapterError } from "../EpubFormatAdapterError.ts";
import { dropContentAtomIndex } from "../geometry/contentAtomIndexes.ts";
import { FontLoadWaiter } from "../layout/FontLoadWaiter.ts";
import { mendChapter } from "../layout/mendLayout.ts";
import { fixSqueezedPictures } from "../layout/pictures/fixSqueezedPictures.ts";
import { MediaLoadWaiter } from "../layout/pictures/MediaLoadWaiter.ts";
import { scrolledMends } from "../layout/scrolledMends.ts";
import { showFarBlocks } from "../longChapters/farBlocks.ts";
import { showPostponedDrawingsInTurn } from "../longChapters/postponedDrawings.ts";
import { showPostponedPhotos } from "../longChapters/postponedPhotos.ts";
import {
	ContentDocumentTransformer,
	type IDocumentProcessor,
} from "../preparation/ContentDocumentTransformer.ts";
import type { IProcessedDocument } from "../preparation/IProcessedDocument.ts";
import { healLosses } from "../resources/healLosses.ts";
import { configureSameOriginIframe } from "./configureSameOriginIframe.ts";
import { HeightReporter } from "./HeightReporter.ts";
import { IframeDocumentView } from "./IframeDocumentView.ts";
import { fitFixedPage, followContentHeight } from "./iframeHeight.ts";
import { createSameOriginBehaviourFactories } from "./sameOriginBehaviours.ts";

/** Shows a document without scripts: the reader page reaches into it and makes it behave. */
export class SameOriginDocumentView extends IframeDocumentView {
	readonly #fontFamilyNames: readonly string[];
	readonly #needsReflowableLayoutFixes: boolean;
	readonly #behaviours = new ElementBehaviourRegistry();
	/**
	 * Stays null until a behaviour reports a colour through the callback given in the constructor.
	 */
	#backgroundColor: string | null = null;
	#highlighter: MediaOverlayElementHighlighter | null = null;
	/**
	 * Set only once the layout fixes are over, and null again after removal, so a highlighter made
	 * in between starts without a document.
	 */
	#iframe: HTMLIFrameElement | null = null;
	#heightReporter: HeightReporter | null = null;
	/** Raised at every load and removal: work begun under another number is stale. */
	#generation = 0;

	/** Whole documents that flow need layout fixes; pages cut from them got theirs before the cut. */
	constructor(
		processedDocument: IProcessedDocument,
		locatorContext: IEpubLocatorContext,
		options: IEpubReaderPublicationOptions,
		fontFamilyNames: readonly string[],
		needsReflowableLayoutFixes: boolean,
	) {
		super(processedDocument, locatorContext);
		this.#fontFamilyNames = fontFamilyNames;
		this.#needsReflowableLayoutFixes = needsReflowableLayoutFixes;
		const factories = createSameOriginBehaviourFactories(
			processedDocument,
			locatorContext,
			options,
			(color) => {
				this.#backgroundColor = color;
			},
		);
		for (const factory of factories) {
			this.addBehaviourFactory(factory);
		}
	}

	/** Its behaviours come after those that every document has. */
	addBehaviourFactory(factory: IElementBehaviourFactory): void {
		this.#behaviours.addBehaviourFactory(factory);
	}

	override destroy(): void {
		// Comes first, so that a load still waiting finds its number outdated and doesn't touch
		// what is taken down below.
		this.#generation++;
		this.#highlighter?.destroy();
		this.#heightReporter?.destroy();
		this.#behaviours.detach();
		this.#behaviours.destroy();
		this.#iframe = null;
		super.destroy();
	}

	override isAsHighAsContent(): boolean {
		// One flag decides both: a document that gets the reflowable fixes also sets the height of
		// its iframe.
		return this.#needsReflowableLayoutFixes;
	}

	/** Null while the document was never shown. */
	override getMediaOverlayHighlighter(): MediaOverlayElementHighlighter | null {
		// Made on first request. If a document is already loaded, it gets that one here; otherwise
		// the load hands it over later.
		if (!this.#highlighter && this.wasShown()) {
			const readerDocument = this.processedDocument.getReaderDocument();
			const classes = getMediaOverlayClasses(readerDocument.getReaderPublication());
			this.#highlighter = new MediaOverlayElementHighlighter(classes);
			this.#highlighter.setDocument(this.#iframe?.contentDocument ?? null);
		}
		return this.#highlighter;
	}

	override getBackgroundColor(): string | null {
		return this.#backgroundColor;
	}

	override configureIframe(iframe: HTMLIFrameElement): void {
		configureSameOriginIframe(iframe);
	}

	override async onIframeLoaded(iframe: HTMLIFrameElement): Promise<void> {
		this.#checkNotCanceled();
		// A load owns the number it has just raised. If it gets 1 and a removal makes it 2, the
		// next comparison of 1 with 2 ends the load.
		const generation = ++this.#generation;
		const pictures = showPostponedPhotos(getLoadedDocument(iframe), this.processedDocument);
		// Without a result here there is nothing to wait for, and the layout fixes start at once.
		if (pictures) {
			await healLosses(this.processedDocument, pictures);
			this.#checkNotStale(generation);
		}
		try {
			await this.#fixLayout(iframe, generation);
		} catch (error) {
			// An abort must reach the caller, or the rest would run on an iframe that is already
			// given up. Other layout errors are only logged.
			if (LumestraError.isLumestraAbortedError(error)) {
				throw error;
			}
			// A text that sticks out of its page is better than none.
			Logger.logError(error);
		}
		// Asked for again, because the iframe may have lost its document during the waits above.
		const document = getLoadedDocument(iframe);
		const root = rootOf(document);
		this.#iframe = iframe;
		if (root) {
			// Behaviours are applied and attached before the height is measured, so what they
			// change in the layout is counted.
			this.#behaviours.applyToElementTree(root);
			this.#behaviours.attach();
			if (this.isAsHighAsContent()) {
				const engine = this.processedDocument
					.getReaderDocument()
					.getReaderPublication()
					.getReadingSystemEngine();
				// Not awaited, so the page needn't wait for its drawings. The last argument tells
				// the work whether this load is still the current one.
				void showPostponedDrawingsInTurn(
					root,
					iframe,
					new BackgroundWork(engine),
					() => generation === this.#generation,
				);
				this.#followContentHeight(iframe, root);
			} else if (
				!this.processedDocument.getReaderDocument().isReflowable() &&
				!this.processedDocument.getViewportDimensions()
			) {
				// Only for fixed pages that state no dimensions of their own: the size must then
				// come from the loaded content.
				fitFixedPage(iframe, root);
			}
		}
		this.#highlighter?.setDocument(document);
		// Gives tasks already queued a turn before the page appears. The iframe may be removed in
		// that turn, hence the further comparison.
		await new Promise((resolve) => setTimeout(resolve, 0));
		if (generation !== this.#generation) {
			throw new EpubFormatAdapterError(LumestraErrorType.ABORTED);
		}
		// Takes back the hidden state set when the iframe was configured. An aborted load never
		// gets here.
		iframe.style.visibility = "";
	}

	override onIframeShown(iframe: HTMLIFrameElement): void {
		this.#behaviours.show();
		// Positions measured before the change of visibility may no longer hold, so the index is
		// dropped and must be built again.
		dropMeasures(iframe);
	}

	override onIframeHidden(iframe: HTMLIFrameElement): void {
		this.#behaviours.hide();
		dropMeasures(iframe);
	}

	override onIframeRemoved(iframe: HTMLIFrameElement): void {
		// The highlighter itself is kept for the next load; it only lets go of the document that
		// is leaving.
		this.#highlighter?.setDocument(null);
		this.#generation++;
		this.#heightReporter?.destroy();
		this.#behaviours.detach();
		iframe.style.visibility = "hidden";
		this.#iframe = null;
	}

	/**
	 * The order matters: far blocks are shown first, then fonts are awaited, then pictures, and
	 * the mending comes last because it depends on the sizes these give. The number is compared
	 * after each wait.
	 */
	async #fixLayout(iframe: HTMLIFrameElement, generation: number): Promise<void> {
		const root = rootOf(getLoadedDocument(iframe));
		if (root) {
			await finishUrgentWork(showFarBlocks(root));
			this.#checkNotStale(generation);
		}
		if (this.#fontFamilyNames.length > 0) {
			await this.#transformLoadedDocument(iframe, generation, [new FontLoadWaiter(this.#fontFamilyNames)]);
		}
		if (this.#needsReflowableLayoutFixes) {
			await this.#transformLoadedDocument(iframe, generation, [new MediaLoadWaiter(fixSqueezedPictures)]);
			await finishUrgentWork(
				mendChapter(
					getLoadedDocument(iframe),
					scrolledMends,
					this.processedDocument.getNegativeMarginSelectors(),
				),
			);
			this.#checkNotStale(generation);
		}
	}

	#followContentHeight(iframe: HTMLIFrameElement, root: Element): void {
		// A reporter left from an earlier load would go on sending heights of its own root.
		this.#heightReporter?.destroy();
		// A root is never less high than its window, so the window must be closed to find the height of a short chapter.
		iframe.style.height = "0";
		// With the window at 0, a scroll height of 640 sticks out and is reported, even if the
		// root's box with margins measures 629. If the frame is then 640 high and an opened
		// element adds 30, the reporter asks for 670.
		this.#heightReporter = new HeightReporter(root, {
			isAsHighAsContent: true,
			// Without scripts only the reader changes anything: he opens what can be opened.
			attributeNames: ["open"],
			onHeight: (height) => followContentHeight(iframe, this.processedDocument, height, true),
		});
		this.#heightReporter.reportInitialHeight();
		// Watching starts after the first report, which sets the content height that later gains
		// are counted from.
		this.#heightReporter.watch();
	}

	async #transformLoadedDocument(
		iframe: HTMLIFrameElement,
		generation: number,
		processors: readonly IDocumentProcessor[],
	): Promise<void> {
		// A vanished document counts as an abort here, so the load ends quietly instead of being
		// logged as a layout error.
		if (!iframe.contentDocument) {
			throw new EpubFormatAdapterError(LumestraErrorType.ABORTED);
		}
		const transformer = new ContentDocumentTransformer();
		transformer.addProcessors(processors);
		await transformer.transform(iframe.contentDocument);
		this.#checkNotStale(generation);
	}

	/**
	 * To be called after every wait in a load. It covers both ways a load can lose its purpose:
	 * another generation, or a canceled context.
	 */
	#checkNotStale(generation: number): void {
		if (generation !== this.#generation) {
			throw new EpubFormatAdapterError(LumestraErrorType.ABORTED);
		}
		this.#checkNotCanceled();
	}

	#checkNotCanceled(): void {
		if (this.processedDocument.getContext().isCanceled()) {
			throw new EpubFormatAdapterError(LumestraErrorType.ABORTED);
		}
	}
}

function getLoadedDocument(iframe: HTMLIFrameElement): Document {
	if (!iframe.contentDocument) {
		// Not an aborted error: thrown during the layout fixes it is logged, and the load then
		// fails when it asks for the document again.
		throw new InternalError("SameOrigin onIframeLoaded: iframeElement.contentDocument not available!");
	}
	return iframe.contentDocument;
}

function dropMeasures(iframe: HTMLIFrameElement): void {
	if (iframe.contentDocument) {
		dropContentAtomIndex(iframe.contentDocument);
	}
}
