import { BrowserDetector } from "../../core/platform/BrowserDetector.ts";
import type { Dimensions } from "../../engine/view/renderableTypes.ts";
import type { ActiveTransformData } from "../../engine/view/rendererTypes.ts";
import type { PdfPageProxy, PdfViewport } from "../library/pdfLibraryTypes.ts";
import type { IPdfReaderPublicationOptions } from "../pdfOptions.ts";
import { type CanvasPlan, planCanvas } from "./canvasPlan.ts";
import { PageDrawing } from "./PageDrawing.ts";

export interface PageCanvasParts {
	page: PdfPageProxy;
	/** Of the page at 100 %. */
	viewport: PdfViewport;
	/** How much the page is enlarged or reduced to be shown. */
	fit: number;
	/** In CSS pixels. */
	shownSize: Dimensions;
	getOptions(): Readonly<IPdfReaderPublicationOptions>;
	/** A picture was drawn, can't be, or can be looked at while it grows. */
	onChange(): void;
}

/** The picture of a page, and a second one with more pixels while the reader looks closer. */
export class PageCanvas {
	readonly #parts: PageCanvasParts;
	#container: HTMLElement | null = null;
	#normal: PageDrawing | null = null;
	#zoomed: PageDrawing | null = null;
	#hasPixelsToSpare = false;
	#isPaused = false;
	#isZoomed = false;
	#isShown = false;

	constructor(parts: PageCanvasParts) {
		this.#parts = parts;
	}

	/**
	 * Whether the reader sees the page, or never will. Without its pixels for zooming it is a picture too: were it not
	 * ready then, its highlights would vanish, and a loading sign would stand on what he looks at.
	 */
	isReady(): boolean {
		return this.#container !== null && this.hasPicture();
	}

	hasPicture(): boolean {
		return this.#normal !== null && !this.#normal.mustBeAwaited();
	}

	/** The page is drawn once: later containers get the same picture. */
	attach(container: HTMLElement): void {
		this.#normal ??= this.#drawNormal(container.ownerDocument);
		this.#container = container;
		container.append(this.#normal.canvas);
		this.#normal.refresh();
		this.#updateHolding();
	}

	detach(): void {
		this.setShown(false);
		this.#container = null;
		this.#normal?.canvas.remove();
		this.#updateHolding();
	}

	setPaused(isPaused: boolean): void {
		this.#isPaused = isPaused;
		this.#updateHolding();
	}

	/** A hidden page must not keep the memory of its second picture. */
	setShown(isShown: boolean): void {
		this.#isShown = isShown;
		if (!isShown) {
			this.#zoomed?.destroy();
			this.#zoomed = null;
			this.#arrange();
		}
	}

	setTransform(transform: ActiveTransformData | null): void {
		this.#isZoomed = !!transform && transform.scale >= this.#parts.getOptions().highResScaleThreshold;
		if (this.#isZoomed && this.#isShown && this.#hasPixelsToSpare && this.#container && !this.#zoomed) {
			this.#zoomed = this.#drawZoomed(this.#container);
			this.#zoomed.setHolding(false);
		}
		this.#arrange();
	}

	destroy(): void {
		this.#container = null;
		this.#normal?.destroy();
		this.#zoomed?.destroy();
	}

	#updateHolding(): void {
		this.#normal?.setHolding(this.#isPaused || !this.#container);
	}

	#drawNormal(document: Document): PageDrawing {
		const plan = this.#plan(false);
		const drawing = this.#draw(document, plan);
		this.#hasPixelsToSpare = !plan.isCapped;
		const { canvas } = drawing;
		if (plan.isCapped) {
			this.#fillSheet(canvas);
		} else {
			// One pixel of the canvas for one of the screen, or all text is a little blurred.
			canvas.style.width = `${plan.width / getPixelRatio()}px`;
			canvas.style.height = `${plan.height / getPixelRatio()}px`;
		}
		return drawing;
	}

	#drawZoomed(container: HTMLElement): PageDrawing {
		const plan = this.#plan(true);
		const drawing = this.#draw(container.ownerDocument, plan);
		const { canvas } = drawing;
		Object.assign(canvas.style, { position: "absolute", top: "0px", left: "0px", pointerEvents: "none" });
		if (BrowserDetector.isIosDevice()) {
			// iOS draws a large canvas blurred when its size is changed by width and height.
			canvas.style.transformOrigin = "0 0";
			canvas.style.transform = `scale(${Math.ceil(this.#parts.shownSize.width) / plan.exactWidth})`;
		} else {
			this.#fillSheet(canvas);
		}
		return drawing;
	}

	#draw(document: Document, plan: CanvasPlan): PageDrawing {
		const { page, viewport, onChange } = this.#parts;
		return new PageDrawing(document, page, viewport, plan, () => {
			this.#arrange();
			onChange();
		});
	}

	#plan(isForZoom: boolean): CanvasPlan {
		const { viewport, fit, getOptions } = this.#parts;
		return planCanvas(viewport, fit, getPixelRatio(), getOptions().maxCanvasPixels, isForZoom);
	}

	#fillSheet({ style }: HTMLCanvasElement): void {
		const { width, height } = this.#parts.shownSize;
		style.width = `${Math.ceil(width)}px`;
		style.height = `${Math.ceil(height)}px`;
	}

	/** The normal picture keeps its place while the other one is shown: a scrolled page is as high as it. */
	#arrange(): void {
		const zoomed = this.#isZoomed && this.#zoomed?.isDrawn() ? this.#zoomed.canvas : null;
		if (zoomed) {
			zoomed.style.visibility = "";
			if (!zoomed.isConnected) {
				this.#container?.prepend(zoomed);
				this.#zoomed?.refresh();
			}
		} else {
			this.#zoomed?.canvas.remove();
		}
		if (this.#normal) {
			this.#normal.canvas.style.visibility = this.#normal.isPresentable() && !zoomed ? "" : "hidden";
		}
	}
}

function getPixelRatio(): number {
	return window.devicePixelRatio || 1;
}
