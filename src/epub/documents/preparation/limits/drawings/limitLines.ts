import {
	findAllInDocument,
	getAttribute,
	localNameOf,
	removeAttribute,
	setAttribute,
	textContentOf,
} from "../../../../../core/dom/documentMembers.ts";
import { XmlNamespace } from "../../../../../core/dom/XmlNamespace.ts";
import type { StepwiseWork } from "../../../../../engine/support/BackgroundWork.ts";
import { chapterLimits } from "../chapterLimits.ts";
import type { DrawingCounter } from "./DrawingCounter.ts";

const sides = ["r", "rx", "ry", "width", "height", "x1", "x2", "y1", "y2"];
/** No simple shape has an outline longer than so many times its largest measure. */
const roundTrip = 7;
/** Letters have outlines, too. */
const outlineOfLetter = 20;
/** As plain lines between their points they are about as long, and measured a hundred times as fast. */
const curves = /[cqs]/gi;
/** Arcs and continued curves don't tell all such points. */
const bends = /[at]/i;

export interface LimitedLines {
	/** Of all lines that are left, with their copies. */
	length: number;
	isChanged: boolean;
}

/** Takes out lines that cross a drawing without end. */
export function* limitLines(document: Document, counter: DrawingCounter): StepwiseWork<LimitedLines> {
	const shapes = findAllInDocument(document, "circle, ellipse, line, path, polygon, polyline, rect, text");
	if (shapes.length === 0) {
		return { length: 0, isChanged: false };
	}
	const measureLine = createLineMeter(document);
	let length = 0;
	let crossings = 0;
	let isChanged = false;
	for (const shape of shapes) {
		yield;
		const { times, unit } = counter.count(shape);
		const outline = measureOutline(shape, measureLine) ?? (4 * times) / unit;
		if (crossings + outline * unit <= chapterLimits.crossings) {
			crossings += outline * unit;
			length += outline * times;
		} else {
			removeAttribute(shape, "d");
			removeAttribute(shape, "points");
			isChanged = true;
		}
	}
	return { length, isChanged };
}

/** In the units of the drawing; null for what has no measures of its own. */
function measureOutline(shape: Element, measureLine: (line: string) => number): number | null {
	const points = getAttribute(shape, "points");
	const line = getAttribute(shape, "d") ?? (points && `M${points}`);
	if (line !== null || localNameOf(shape) === "path") {
		return measureLine(line ?? "");
	}
	if (localNameOf(shape) === "text") {
		return (textContentOf(shape) ?? "").length * outlineOfLetter;
	}
	const measures = sides.map((side) => Math.abs(Number(getAttribute(shape, side))));
	return roundTrip * Math.max(...measures) || null;
}

/** Formulas draw the same letters again and again, so each line is measured once. */
function createLineMeter(document: Document): (line: string) => number {
	const scratch: Element = Document.prototype.createElementNS.call(document, XmlNamespace.SVG, "path");
	const lengths = new Map<string, number>();
	let bent = 0;
	return (line) => {
		let length = lengths.get(line);
		if (length === undefined) {
			const isBent = bends.test(line);
			bent += isBent ? line.length : 0;
			setAttribute(scratch, "d", isBent ? line : line.replace(curves, (curve) => (curve < "a" ? "L" : "l")));
			length =
				bent > chapterLimits.bentLines
					? Number.POSITIVE_INFINITY
					: (scratch as SVGPathElement).getTotalLength();
			lengths.set(line, length);
		}
		return length;
	};
}
