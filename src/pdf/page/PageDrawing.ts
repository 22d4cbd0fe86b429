import { Logger } from "../../core/logging/Logger.ts";
import type { PdfPageProxy, PdfRenderTask, PdfViewport } from "../library/pdfLibraryTypes.ts";
import { PdfFormatAdapterError, PdfFormatAdapterErrorType } from "../PdfFormatAdapterError.ts";
import type { CanvasPlan } from "./canvasPlan.ts";

const cancelledMessageStart = "Rendering cancelled";

/** A canvas and the work of drawing one page into it. */
export class PageDrawing {
	readonly canvas: HTMLCanvasElement;
	readonly #task: PdfRenderTask;
	#held: (() => void) | null = null;
	#isHolding = false;
	#state: "drawing" | "drawn" | "failed" | "destroyed" = "drawing";

	/** The canvas stays hidden. `onEnded` is called when the page is drawn or can't be, not after `destroy`. */
	constructor(
		document: Document,
		page: PdfPageProxy,
		viewport: PdfViewport,
		{ width, height, transform }: CanvasPlan,
		onEnded: () => void,
	) {
		this.canvas = document.createElement("canvas");
		this.canvas.width = width;
		this.canvas.height = height;
		// It takes its room at once, but is black until the page is drawn.
		this.canvas.style.display = "block";
		this.canvas.style.visibility = "hidden";
		const canvasContext = this.canvas.getContext("2d", { alpha: false });
		if (!canvasContext) {
			throw new PdfFormatAdapterError(PdfFormatAdapterErrorType.FAILED_TO_GET_CANVAS_2D_CONTEXT);
		}
		this.#task = page.render({ canvas: null, canvasContext, viewport, transform });
		this.#task.onContinue = (proceed) => {
			if (this.#isHolding) {
				this.#held = proceed;
			} else {
				proceed();
			}
		};
		this.#task.promise.then(
			() => this.#end("drawn", onEnded),
			(error: unknown) => {
				if (!String((error as Partial<Error> | null)?.message).startsWith(cancelledMessageStart)) {
					Logger.logError(error);
				}
				this.#end("failed", onEnded);
			},
		);
	}

	isDrawn(): boolean {
		return this.#state === "drawn";
	}

	/** Also true for a page that could not be drawn: nothing more will come. */
	isEnded(): boolean {
		return this.#state !== "drawing";
	}

	/** Stops the drawing at its next resting point, or lets it go on. */
	setHolding(isHolding: boolean): void {
		this.#isHolding = isHolding;
		if (!isHolding && this.#held) {
			const proceed = this.#held;
			this.#held = null;
			proceed();
		}
	}

	destroy(): void {
		if (this.#state === "destroyed") {
			return;
		}
		const isDrawing = this.#state === "drawing";
		this.#state = "destroyed";
		this.#held = null;
		if (isDrawing) {
			this.#task.cancel();
		}
		this.canvas.remove();
		// Safari keeps the pixels of a canvas long after nobody uses it.
		this.canvas.width = 0;
		this.canvas.height = 0;
	}

	#end(state: "drawn" | "failed", onEnded: () => void): void {
		if (this.#state === "drawing") {
			this.#state = state;
			onEnded();
		}
	}
}
