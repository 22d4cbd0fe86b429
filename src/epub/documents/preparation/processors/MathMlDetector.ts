/*
 * Notes whether a document contains a `math` element and, if so, measures once whether the web
 * view lays out MathML. The result is kept for the whole module, so later documents don't measure
 * again. `needsFallback` can say yes only after a measurement, so ask it after `finish`.
 */
import { XmlNamespace } from "../../../../core/dom/XmlNamespace.ts";
import type { IDocumentProcessor } from "../ContentDocumentTransformer.ts";

const probeWidth = 77;
const probeHeight = 23;
const hiddenStyle =
	"border: 0; clip: rect(0 0 0 0); height: 1px; margin: -1px; overflow: hidden; padding: 0; " +
	"position: absolute; width: 1px; left: -10000px; top: 0px";

/**
 * Null until the first document with a formula has been finished.
 */
let mathMlUnsupported: boolean | null = null;

/** Finds out whether a document has formulas that the web view can't lay out. */
export class MathMlDetector implements IDocumentProcessor {
	#hasMath = false;

	needsFallback(): boolean {
		return this.#hasMath && mathMlUnsupported === true;
	}

	leaveElement(_element: Element, localName: string): void {
		this.#hasMath ||= localName === "math";
	}

	async finish(): Promise<void> {
		if (this.#hasMath) {
			mathMlUnsupported ??= !canLayOutMath();
		}
	}
}

function canLayOutMath(): boolean {
	const host = document.createElement("div");
	host.style.cssText = hiddenStyle;
	const math = document.createElementNS(XmlNamespace.MATHML, "math");
	const space = document.createElementNS(XmlNamespace.MATHML, "mspace");
	space.setAttribute("width", `${probeWidth}px`);
	space.setAttribute("height", `${probeHeight}px`);
	math.append(space);
	host.append(math);
	// Only elements in the page have a size. The style clips the probe instead of using `display:
	// none`, which would make every size zero.
	document.body.append(host);
	const { width, height } = space.getBoundingClientRect();
	host.remove();
	// One matching side is enough, with a pixel to spare for rounding: 76.5 by 0 passes, 0 by 0
	// doesn't.
	return Math.abs(height - probeHeight) <= 1 || Math.abs(width - probeWidth) <= 1;
}
