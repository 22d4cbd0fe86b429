import { Logger } from "../../../core/logging/Logger.ts";
import { logFailure } from "../../../core/logging/logFailure.ts";
import { EpubFormatAdapterError, EpubFormatAdapterErrorType } from "../EpubFormatAdapterError.ts";
import type { IframeDocumentView } from "./IframeDocumentView.ts";
import { getIframeReduction } from "./iframeHeight.ts";
import { createPageFrame, type PageFrame } from "./pageFrame.ts";

/** Where the iframe lies in the page's slot, and how large its document is drawn there. */
export interface IframePlace {
	readonly left: number;
	readonly top: number;
	readonly scale: number;
}

/** One iframe from its making to its removal, and what the view learns of it on the way. */
export class PageIframe {
	readonly element: HTMLIFrameElement;
	readonly frame: PageFrame;
	readonly #view: IframeDocumentView;
	readonly #onReadyChange: (isReady: boolean) => void;
	#place: IframePlace | null = null;
	#isVisible = false;
	#isLoaded = false;
	#isReady = false;
	#isRemoved = false;

	constructor(target: HTMLElement, view: IframeDocumentView, onReadyChange: (isReady: boolean) => void) {
		this.#view = view;
		this.#onReadyChange = onReadyChange;
		const processedDocument = view.getProcessedDocument();
		this.element = target.ownerDocument.createElement("iframe");
		view.configureIframe(this.element);
		this.element.addEventListener("load", this);
		// Before the insertion: an iframe without a source loads an empty document first.
		this.element.src = view.getDocumentUrl();
		this.frame = createPageFrame(this.element, processedDocument.getContext(), {
			viewport: processedDocument.getViewportDimensions(),
			isReflowable: processedDocument.getReaderDocument().isReflowable(),
			isAsHighAsContent: view.isAsHighAsContent(),
			backgroundColor: view.getBackgroundColor(),
		});
		target.append(this.frame.container);
	}

	show(): void {
		if (!this.#isVisible) {
			this.#isVisible = true;
			if (this.#isReady) {
				this.#view.onIframeShown(this.element);
			}
		}
	}

	/** By layout, not by what is on the screen. */
	getPlace(): IframePlace {
		if (!this.#place) {
			const { container, scale } = this.frame;
			const { element } = this;
			const reduction = getIframeReduction(element);
			// What was made smaller stays in the middle of the page.
			const inset = reduction < 1 ? (element.offsetWidth * (1 - reduction)) / 2 : 0;
			this.#place = {
				left: container.offsetLeft + element.offsetLeft + inset,
				scale: scale * reduction,
				top: container.offsetTop + element.offsetTop,
			};
			// Thousands of highlights ask in one go, and each reading would cost more than the highlight.
			queueMicrotask(() => {
				this.#place = null;
			});
		}
		return this.#place;
	}

	/** False when the document goes on behind the scenes, so that the iframe must be replaced. */
	hide(): boolean {
		if (!this.#isVisible) {
			return true;
		}
		this.#isVisible = false;
		if (!this.#view.onIframeHidden) {
			return !this.#isLoaded;
		}
		if (this.#isReady) {
			this.#view.onIframeHidden(this.element);
		}
		return true;
	}

	remove(): void {
		this.hide();
		this.#isRemoved = true;
		this.element.removeEventListener("load", this);
		this.#view.onIframeRemoved(this.element);
		this.frame.container.remove();
		this.#view.releaseDocumentUrl();
	}

	handleEvent(event: Event): void {
		if (event.type !== "load") {
			return;
		}
		if (this.#isLoaded) {
			Logger.logWarning(
				new EpubFormatAdapterError(
					EpubFormatAdapterErrorType.IFRAME_LOAD_MULTIPLE_TIMES,
					"Received unexpected extra load event on iframe.",
				),
			);
			if (this.#view.onIframeNavigated?.(this.element)) {
				this.#isLoaded = false;
				this.#isReady = false;
				this.#onReadyChange(false);
				this.#loadAnew();
			}
			return;
		}
		this.#isLoaded = true;
		// A document that could not be prepared is shown as it is: better than a page that never comes.
		this.#view.onIframeLoaded(this.element).then(
			() => this.#finish(),
			(error: unknown) => {
				this.#finish();
				logFailure(error);
			},
		);
	}

	/** What stands in the iframe ends at once: it could go on elsewhere, and be taken for the view's own document. */
	#loadAnew(): void {
		const { element } = this;
		const { nextSibling, parentNode } = element;
		element.remove();
		element.src = this.#view.getDocumentUrl();
		parentNode?.insertBefore(element, nextSibling);
	}

	#finish(): void {
		if (this.#isRemoved) {
			return;
		}
		this.#isReady = true;
		if (this.#isVisible) {
			this.#view.onIframeShown(this.element);
		}
		const color = this.#view.getBackgroundColor();
		if (color !== null) {
			this.frame.container.style.backgroundColor = color;
		}
		const pictures = this.#view.waitForPictures?.();
		if (pictures) {
			pictures.then(() => this.#isReady && !this.#isRemoved && this.#onReadyChange(true));
		} else {
			this.#onReadyChange(true);
		}
	}
}
