import { logFailure } from "../../core/logging/logFailure.ts";
import { PageSpreadSlot } from "../../core/publication/enumerations.ts";
import type { IReaderViewAnnotationLayer, StyleRecord } from "../contracts/annotations.ts";
import { BackgroundWork } from "../support/BackgroundWork.ts";
import { replaceStyles } from "../support/elementUtilities.ts";
import type { IRenderableDocumentPage } from "../view/renderableTypes.ts";
import { getBoundingRect } from "../view/VisibleContentRects.ts";
import { AnnotationDrawing, type AnnotationPlace } from "./AnnotationDrawing.ts";
import { AnnotationInput, isLongPressEmulated } from "./AnnotationInput.ts";
import type { ReaderViewAnnotation } from "./ReaderViewAnnotation.ts";

const layerClass = "lumestra-reader-view-annotation-layer";

/** More would be a long task, and each time costs a layout of all that was drawn before. */
const drawnTogether = 150;

interface ShownAnnotation {
	readonly annotation: ReaderViewAnnotation;
	/** Null until the page has said where the annotation lies. */
	drawing: AnnotationDrawing | null;
}

/** What an annotation layer draws over one page. */
export class ReaderViewAnnotationPageLayer {
	readonly #page: IRenderableDocumentPage;
	readonly #layer: IReaderViewAnnotationLayer;
	readonly #work = new BackgroundWork();
	readonly #element: HTMLElement;
	readonly #input: AnnotationInput;
	readonly #resizeObserver = new ResizeObserver(() => this.#onResized());
	readonly #shown = new Map<number, ShownAnnotation>();
	readonly #undrawn = new Set<ShownAnnotation>();
	#isDrawing = false;
	/** Measures that were begun under another number are stale. */
	#generation = 0;
	#isPageRendered: boolean;
	/** Of the page, when annotations were last measured. */
	#measuredHeight = 0;
	#style: StyleRecord;

	constructor(page: IRenderableDocumentPage, layer: IReaderViewAnnotationLayer) {
		this.#page = page;
		this.#layer = layer;
		this.#style = createLayerStyle(layer);
		this.#element = page.createOverlayElement(this.#style);
		this.#element.dataset.typename = "IReaderViewAnnotationLayer";
		this.#element.dataset.instancename = layer.getName();
		this.#element.className = createLayerClassName(layer, page);
		this.#input = new AnnotationInput(layer, this.#element, (id) => this.#shown.get(id)?.annotation);
		this.#isPageRendered = page.isRenderingCompleted();
		page.addStateChangeListener(this.#onPageStateChanged);
		this.#resizeObserver.observe(this.#element);
	}

	destroy(): void {
		this.#page.removeStateChangeListener(this.#onPageStateChanged);
		this.#resizeObserver.disconnect();
		this.#input.destroy();
		this.#eraseAll();
		this.#shown.clear();
		this.#page.destroyOverlayElement(this.#element);
	}

	/** Takes over changed options of the layer, and whether it is visible. */
	update(): void {
		const style = createLayerStyle(this.#layer);
		replaceStyles(this.#element, this.#style, style);
		this.#style = style;
		this.#element.className = createLayerClassName(this.#layer, this.#page);
	}

	/** Draws the annotation as long as the page is rendered. It must have a resolved location. */
	show(annotation: ReaderViewAnnotation): void {
		if (this.#shown.has(annotation.getId())) {
			return;
		}
		const shown = { annotation, drawing: null };
		this.#shown.set(annotation.getId(), shown);
		if (this.#isPageRendered) {
			this.#requestDrawing(shown);
		}
	}

	hide(annotation: ReaderViewAnnotation): void {
		const shown = this.#shown.get(annotation.getId());
		if (shown) {
			this.#shown.delete(annotation.getId());
			erase(shown);
		}
	}

	/** Takes over changed options of the annotation. */
	updateAnnotation(annotation: ReaderViewAnnotation): void {
		this.#shown.get(annotation.getId())?.drawing?.setOptions(annotation.getCurrentOptions());
	}

	#onPageStateChanged = (): void => {
		const isPageRendered = this.#page.isRenderingCompleted();
		if (isPageRendered === this.#isPageRendered) {
			return;
		}
		this.#isPageRendered = isPageRendered;
		if (isPageRendered) {
			this.#drawAll();
		} else {
			this.#eraseAll();
		}
	};

	/** A document that grows or shrinks after it was rendered moves its text. */
	#onResized(): void {
		const height = this.#element.offsetHeight;
		if (this.#isPageRendered && height > 0 && height !== this.#measuredHeight) {
			this.#drawAll();
		}
	}

	#drawAll(): void {
		this.#stopMeasuring();
		for (const shown of this.#shown.values()) {
			this.#requestDrawing(shown);
		}
	}

	#eraseAll(): void {
		this.#stopMeasuring();
		for (const shown of this.#shown.values()) {
			erase(shown);
		}
	}

	#stopMeasuring(): void {
		this.#generation++;
		this.#undrawn.clear();
	}

	#requestDrawing(shown: ShownAnnotation): void {
		this.#undrawn.add(shown);
		if (!this.#isDrawing) {
			this.#isDrawing = true;
			queueMicrotask(() => this.#drawRequested());
		}
	}

	/** What is asked for during the current work is drawn together, thousands in turns with the page. */
	async #drawRequested(): Promise<void> {
		while (this.#undrawn.size > 0) {
			const isInView = ({ annotation }: ShownAnnotation) => Number(annotation.isIntersectingVisibleRange());
			const next = [...this.#undrawn].sort((a, b) => isInView(b) - isInView(a)).slice(0, drawnTogether);
			for (const shown of next) {
				this.#undrawn.delete(shown);
			}
			await this.#draw(next);
			await this.#work.rest();
		}
		this.#isDrawing = false;
	}

	/** Measures all before it draws any: a page that was drawn on must be laid out again to be measured. */
	async #draw(undrawn: readonly ShownAnnotation[]): Promise<void> {
		const generation = this.#generation;
		const places = await Promise.all(undrawn.map(({ annotation }) => this.#measure(annotation)));
		if (generation !== this.#generation) {
			return;
		}
		this.#measuredHeight = this.#element.offsetHeight;
		const { ownerDocument } = this.#element;
		const drawings: AnnotationDrawing[] = [];
		for (const [index, shown] of undrawn.entries()) {
			const { annotation } = shown;
			const place = places[index];
			if (this.#shown.get(annotation.getId()) !== shown) {
				continue;
			}
			erase(shown);
			if (place) {
				const options = annotation.getCurrentOptions();
				shown.drawing = new AnnotationDrawing(ownerDocument, annotation.getId(), place, options);
				drawings.push(shown.drawing);
			}
		}
		this.#insert(drawings);
	}

	/** Where annotations overlap, the latest lies on top, in whatever order they were drawn. */
	#insert(drawings: AnnotationDrawing[]): void {
		let next = this.#element.firstElementChild;
		for (const { annotationId, element } of drawings.sort((a, b) => a.annotationId - b.annotationId)) {
			while (next && Number((next as HTMLElement).dataset.id) < annotationId) {
				next = next.nextElementSibling;
			}
			this.#element.insertBefore(element, next);
		}
	}

	/** Null when nothing of the annotation is on the page. */
	async #measure(annotation: ReaderViewAnnotation): Promise<AnnotationPlace | null> {
		const location = annotation.getContentLocation();
		if (!location) {
			return null;
		}
		try {
			const { collapsed, rects } = await this.#page.fetchOverlayRectsForContentLocation(location);
			const box = getBoundingRect(rects);
			return box && { isPoint: collapsed, rects, box };
		} catch (error) {
			logFailure(error);
			return null;
		}
	}
}

function erase(shown: ShownAnnotation): void {
	const { annotation, drawing } = shown;
	if (drawing) {
		annotation.pointerPresence.forget(drawing.element);
		drawing.element.remove();
		shown.drawing = null;
	}
}

function createLayerStyle(layer: IReaderViewAnnotationLayer): StyleRecord {
	const { layerStyle, zIndex } = layer.getLayerOptions();
	const style = { "z-index": String(zIndex), "pointer-events": "none", ...layerStyle };
	return layer.isVisible() ? style : { ...style, display: "none" };
}

function createLayerClassName(layer: IReaderViewAnnotationLayer, page: IRenderableDocumentPage): string {
	const { annotationInputEngineEventsEnabled, layerClassName } = layer.getLayerOptions();
	const spreadSlot = page.getSpreadSlot();
	const names = [
		layerClass,
		spreadSlot === PageSpreadSlot.LEFT && `${layerClass}--left-spread`,
		spreadSlot === PageSpreadSlot.RIGHT && `${layerClass}--right-spread`,
		layerClassName,
		annotationInputEngineEventsEnabled && `${layerClass}--input-engine-events-enabled`,
		isLongPressEmulated() && `${layerClass}--disable-text-selection`,
	];
	return names.filter(Boolean).join(" ");
}
