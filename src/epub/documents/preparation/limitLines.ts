import {
	findAllInDocument,
	getAttribute,
	localNameOf,
	removeAttribute,
	textContentOf,
} from "../../../core/dom/documentMembers.ts";
import { XmlNamespace } from "../../../core/dom/XmlNamespace.ts";
import { chapterLimits } from "./chapterLimits.ts";
import { DrawingCounter } from "./DrawingCounter.ts";

const sides = ["r", "rx", "ry", "width", "height", "x1", "x2", "y1", "y2"];
/** No simple shape has an outline longer than so many times its largest measure. */
const roundTrip = 7;
/** Letters have outlines, too. */
const outlineOfLetter = 20;

export interface LimitedLines {
	/** Of all lines that are left, with their copies. */
	length: number;
	isChanged: boolean;
}

/** Takes out lines that cross a drawing without end. */
export function limitLines(document: Document): LimitedLines {
	const shapes = findAllInDocument(document, "circle, ellipse, line, path, polygon, polyline, rect, text");
	if (shapes.length === 0) {
		return { length: 0, isChanged: false };
	}
	const counter = new DrawingCounter(document);
	const scratch = Document.prototype.createElementNS.call(
		document,
		XmlNamespace.SVG,
		"path",
	) as SVGPathElement;
	let length = 0;
	let crossings = 0;
	let arcs = 0;
	let isChanged = false;
	for (const shape of shapes) {
		const { times, unit } = counter.count(shape);
		const line = getAttribute(shape, "d") ?? "";
		const hasArcs = /a/i.test(line);
		arcs += hasArcs ? line.length : 0;
		const outline =
			hasArcs && arcs > chapterLimits.arcs
				? Number.POSITIVE_INFINITY
				: (measureOutline(shape, scratch) ?? (4 * times) / unit);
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
function measureOutline(shape: Element, scratch: SVGPathElement): number | null {
	const points = getAttribute(shape, "points");
	const line = getAttribute(shape, "d") ?? (points && `M${points}`);
	if (line !== null || localNameOf(shape) === "path") {
		scratch.setAttribute("d", line ?? "");
		return scratch.getTotalLength();
	}
	if (localNameOf(shape) === "text") {
		return (textContentOf(shape) ?? "").length * outlineOfLetter;
	}
	const measures = sides.map((side) => Math.abs(Number(getAttribute(shape, side))));
	return roundTrip * Math.max(...measures) || null;
}
