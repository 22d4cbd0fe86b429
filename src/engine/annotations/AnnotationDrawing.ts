/*
 * Builds the elements of one annotation: a container over the box around all rectangles, and in it
 * the parts that show the point or the rectangles. The constructor fixes places and sizes for
 * good. setOptions() changes only the looks, can be called repeatedly, and restores the placement
 * each time before it lays the styles of the options over it.
 */
import type { IReaderViewAnnotationOptions, StyleRecord } from "../contracts/annotations.ts";
import { applyStyles } from "../support/elementUtilities.ts";
import type { Rect } from "../view/VisibleContentRects.ts";

/** In pixels of the layer element. */
export interface AnnotationPlace {
	readonly isPoint: boolean;
	readonly rects: readonly Rect[];
	/** Around all rectangles. */
	readonly box: Rect;
}

/** An element with the styles that keep it in its place, which those of the options are laid over. */
interface PlacedElement {
	readonly element: HTMLElement;
	readonly placement: string;
}

/** The elements of one annotation on one page. */
export class AnnotationDrawing {
	readonly annotationId: number;
	readonly #container: PlacedElement;
	readonly #isPoint: boolean;
	/** One for a point, else one for each rectangle. */
	readonly #parts: readonly PlacedElement[];

	constructor(
		ownerDocument: Document,
		annotationId: number,
		{ box, isPoint, rects }: AnnotationPlace,
		options: IReaderViewAnnotationOptions,
	) {
		this.annotationId = annotationId;
		const create = (placement: string): PlacedElement => {
			const element = ownerDocument.createElement("div");
			// AnnotationInput reads this from an event's target to find the annotation, so the
			// parts need it as much as the container.
			element.dataset.id = String(annotationId);
			return { element, placement: `position: absolute; ${placement}` };
		};
		// The gaps between the parts let the pointer through to what lies below. The parts inherit
		// this unless their own styles set pointer-events.
		this.#container = create(`${writePosition(box)} ${writeSize(box)} pointer-events: none;`);
		this.#isPoint = isPoint;
		this.#parts = (isPoint ? rects.slice(0, 1) : rects).map((rect) => {
			// Parts are placed relative to the container: a rectangle at x 120 in a box at x 100
			// gets "left: 20px".
			const position = writePosition({ x: rect.x - box.x, y: rect.y - box.y });
			return create(isPoint ? position : `${position} ${writeSize(rect)}`);
		});
		this.#container.element.append(...this.#parts.map(({ element }) => element));
		this.setOptions(options);
	}

	get element(): HTMLElement {
		return this.#container.element;
	}

	setOptions(options: IReaderViewAnnotationOptions): void {
		const className = `lumestra-reader-view-annotation ${options.containerClassName}`;
		dress(this.#container, className.trim(), options.containerStyle);
		for (const part of this.#parts) {
			if (this.#isPoint) {
				dress(part, options.positionClassName, options.positionStyle);
			} else {
				dress(part, options.rangeClassName, options.rangeStyle);
			}
		}
	}
}

function writePosition({ x, y }: Pick<Rect, "x" | "y">): string {
	return `left: ${x}px; top: ${y}px;`;
}

function writeSize({ width, height }: Rect): string {
	return `width: ${width}px; height: ${height}px;`;
}

function dress({ element, placement }: PlacedElement, className: string, style: StyleRecord): void {
	element.className = className;
	// Setting cssText removes all earlier inline styles, so none of the previous options remain.
	// It has to come before applyStyles().
	element.style.cssText = placement;
	applyStyles(element, style);
}
