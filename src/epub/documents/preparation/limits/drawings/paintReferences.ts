/*
 * Maps elements to the ids of the paint sources they refer to, gathered from attributes,
 * animations and style elements. All of these pass through one helper that appends to what an
 * element already has, so an element can list the same id repeatedly. Without any paint source in
 * the document the map stays empty.
 */
import { findAllInDocument, getAttribute, textContentOf } from "../../../../../core/dom/documentMembers.ts";
import { resolveCssEscapes } from "../../resolveCssEscapes.ts";
import { findBySelector } from "../findBySelector.ts";
import { fragmentOf } from "./fragmentOf.ts";
import { paintSources } from "./paintSources.ts";

const names = [
	"clip-path",
	"mask",
	"filter",
	"marker",
	"marker-start",
	"marker-mid",
	"marker-end",
	"fill",
	"stroke",
];
const holders = [...names.map((name) => `[${name}*="url" i]`), '[style*="url" i]'].join();
const declaration = /(?:^|[;\s])(?:-webkit-)?(?:clip-path|mask|filter|marker|fill|stroke)[\w-]*\s*:[^;]*/gi;
const address = /url\(\s*["']?([^)"']*)/gi;

const markerOnAllPoints = /^\s*marker(?:-mid)?\s*:/i;
const inherited = /^\s*(?:marker|fill|stroke)/i;

export interface PaintReference {
	id: string;
	/** Of a line. Arrows stand only at its ends. */
	isOnAllPoints: boolean;
	/** By all elements inside. */
	isInherited: boolean;
}

/** The clips, masks, filters, markers, patterns and gradients that each element is painted with. */
export function findPaintReferences(document: Document): Map<Element, PaintReference[]> {
	const references = new Map<Element, PaintReference[]>();
	if (findAllInDocument(document, paintSources).length === 0) {
		return references;
	}
	const add = (element: Element, declarations: string) => {
		// Each declaration is judged by itself: "marker-mid:url(#a);fill:url(#b)" gives a, on all
		// points and inherited, and b, only inherited.
		const found = declarations.split(";").flatMap((text) =>
			Array.from(text.matchAll(address), ([, url = ""]) => ({
				id: fragmentOf(url),
				isOnAllPoints: markerOnAllPoints.test(text),
				isInherited: inherited.test(text),
			})),
		);
		if (found.length > 0) {
			references.set(element, [...(references.get(element) ?? []), ...found]);
		}
	};
	for (const element of findAllInDocument(document, holders)) {
		for (const name of names) {
			// A missing attribute becomes the text "null", which holds no address and adds
			// nothing.
			add(element, `${name}:${getAttribute(element, name)}`);
		}
		add(element, declarationsIn(getAttribute(element, "style") ?? ""));
	}
	for (const element of findAllInDocument(document, "animate, set")) {
		// No property name precedes these values, so both flags stay false.
		add(element, `${getAttribute(element, "to")} ${getAttribute(element, "values")}`);
	}
	for (const style of findAllInDocument(document, "style")) {
		for (const rule of (textContentOf(style) ?? "").split("}")) {
			// Behind the braces of the rules around it.
			const [declarations = "", selector = ""] = rule.split("{").reverse();
			const found = declarationsIn(declarations);
			for (const element of found.includes("#") ? findBySelector(document, selector) : []) {
				add(element, found);
			}
		}
	}
	return references;
}

function declarationsIn(text: string): string {
	return (resolveCssEscapes(text).match(declaration) ?? []).join(";");
}
