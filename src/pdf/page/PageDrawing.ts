import { Logger } from "../../core/logging/Logger.ts";
import type { PdfPageProxy, PdfRenderTask, PdfViewport } from "../library/pdfLibraryTypes.ts";
import { PdfFormatAdapterError, PdfFormatAdapterErrorType } from "../PdfFormatAdapterError.ts";
import type { CanvasPlan } from "./canvasPlan.ts";
import { goOnDrawing } from "./goOnDrawing.ts";

const cancelledMessageStart = "Rendering cancelled";

/** Of pure drawing. After it the reader sees the picture grow: phones take many seconds for a map. */
const longestHiddenWorkMs = 3000;

/** A canvas and the work of drawing one page into it. */
export class PageDrawing {
	readonly canvas: HTMLCanvasElement;
	readonly #page: PdfPageProxy;
	readonly #start: () => PdfRenderTask;
	readonly #onChange: () => void;
	#task: PdfRenderTask | null = null;
	#held: (() => void) | null = null;
	#isHolding = true;
	#workMs = 0;
	#state: "waiting" | "drawing" | "growing" | "drawn" | "failed" | "destroyed" = "waiting";

	/**
	 * Nothing is drawn before the first `setHolding(false)`, and the canvas stays hidden. `onChange` is called when the
	 * page is drawn, can't be, or takes very long, not after `destroy`.
	 */
	constructor(
		document: Document,
		page: PdfPageProxy,
		viewport: PdfViewport,
		{ width, height, transform }: CanvasPlan,
		onChange: () => void,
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
		this.#page = page;
		this.#start = () => page.render({ canvas: null, canvasContext, viewport, transform });
		this.#onChange = onChange;
	}

	isDrawn(): boolean {
		return this.#state === "drawn";
	}

	/** Whether the reader can look at it: it is drawn, or has been growing for long. */
	isPresentable(): boolean {
		return this.#state === "drawn" || this.#state === "growing";
	}

	/** Also false for a page that could not be drawn: nothing more will come. */
	mustBeAwaited(): boolean {
		return this.#state === "waiting" || this.#state === "drawing";
	}

	/** For a canvas that was put back into the page: WebKit leaves it white until something is drawn on it. */
	refresh(): void {
		const context = this.isDrawn() ? this.canvas.getContext("2d") : null;
		if (context) {
			context.save();
			context.fillStyle = "transparent";
			context.fillRect(0, 0, 1, 1);
			context.restore();
		}
	}

	/** Stops the drawing at its next resting point, or lets it go on. */
	setHolding(isHolding: boolean): void {
		this.#isHolding = isHolding;
		if (isHolding) {
			return;
		}
		if (this.#state === "waiting") {
			this.#state = "drawing";
			void this.#draw();
		}
		const proceed = this.#held;
		this.#held = null;
		if (proceed) {
			this.#goOn(proceed);
		}
	}

	destroy(): void {
		if (this.#state === "destroyed") {
			return;
		}
		const isDrawing = this.#isDrawing();
		this.#state = "destroyed";
		this.#held = null;
		if (isDrawing) {
			this.#task?.cancel();
		}
		this.canvas.remove();
		// Safari keeps the pixels of a canvas long after nobody uses it.
		this.canvas.width = 0;
		this.canvas.height = 0;
	}

	async #draw(): Promise<void> {
		let end: "drawn" | "failed" = "drawn";
		try {
			// The library throws at once when the document is gone.
			this.#task = this.#start();
			this.#task.onContinue = (proceed) => {
				if (this.#isHolding) {
					this.#held = proceed;
				} else {
					this.#goOn(proceed);
				}
			};
			await this.#task.promise;
		} catch (error) {
			end = "failed";
			const isCancelled = String((error as Partial<Error> | null)?.message).startsWith(cancelledMessageStart);
			if (!isCancelled && !this.#page.destroyed) {
				Logger.logError(error);
			}
		}
		if (this.#isDrawing()) {
			this.#state = end;
			this.#onChange();
		}
	}

	#isDrawing(): boolean {
		return this.#state === "drawing" || this.#state === "growing";
	}

	#goOn(proceed: () => void): void {
		goOnDrawing(proceed, (ms) => {
			this.#workMs += ms;
			if (this.#state === "drawing" && this.#workMs > longestHiddenWorkMs) {
				this.#state = "growing";
				this.#onChange();
			}
		});
	}
}
