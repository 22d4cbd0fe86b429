import { Logger } from "../../../core/logging/Logger.ts";
import { logFailure } from "../../../core/logging/logFailure.ts";
import { EpubFormatAdapterError, EpubFormatAdapterErrorType } from "../EpubFormatAdapterError.ts";
import type { IframeDocumentView } from "./IframeDocumentView.ts";
import { createPageFrame, type PageFrame } from "./pageFrame.ts";

/** One iframe from its making to its removal, and what the view learns of it on the way. */
export class PageIframe {
	readonly element: HTMLIFrameElement;
	readonly frame: PageFrame;
	readonly #view: IframeDocumentView;
	readonly #onReady: () => void;
	#offset: { readonly left: number; readonly top: number } | null = null;
	#isVisible = false;
	#isLoaded = false;
	#isReady = false;
	#isRemoved = false;

	constructor(target: HTMLElement, view: IframeDocumentView, onReady: () => void) {
		this.#view = view;
		this.#onReady = onReady;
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

	isVisible(): boolean {
		return this.#isVisible;
	}

	show(): void {
		if (!this.#isVisible) {
			this.#isVisible = true;
			if (this.#isReady) {
				this.#view.onIframeShown(this.element);
			}
		}
	}

	/** Where the iframe lies in the page's slot, by layout. */
	getOffset(): { readonly left: number; readonly top: number } {
		if (!this.#offset) {
			const { container } = this.frame;
			this.#offset = {
				left: container.offsetLeft + this.element.offsetLeft,
				top: container.offsetTop + this.element.offsetTop,
			};
			// Thousands of highlights ask in one go, and each reading would cost more than the highlight.
			queueMicrotask(() => {
				this.#offset = null;
			});
		}
		return this.#offset;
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
			this.#view.onIframeNavigated?.(this.element);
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
		this.#onReady();
	}
}
