import {
	clientWidthOf,
	findAll,
	isHtmlElement,
	localNameOf,
	offsetWidthOf,
	parentOf,
	scrollWidthOf,
} from "../../../core/dom/documentMembers.ts";
import { computedStyleOf, type StyleValues, setImportant } from "./elementStyles.ts";
import type { ILayoutFixer, Rounds } from "./runInRounds.ts";

const textBlock = /^(?:dd|dt|figcaption|h[1-6]|li|p)$/;
/** They mostly hold other blocks, which are asked themselves. */
const container = /^(?:article|aside|blockquote|body|div|section)$/;
const phrases = ":is(a, code, kbd, samp, span, tt)";
const keepsLines = /^(?:pre|nowrap)$/;

/** Lets lines end within what a book keeps whole, code above all, where it is wider than the page. All would get tiny else. */
export class WholeLineFixer implements ILayoutFixer {
	*enterElement(element: Element): Rounds {
		const name = localNameOf(element);
		const isListing = name === "pre";
		const isAsked = isListing || textBlock.test(name) || container.test(name);
		if (!isAsked || scrollWidthOf(element) <= clientWidthOf(element)) {
			return;
		}
		const changes = isListing ? findBoxedLines(element) : findLongPhrases(element);
		yield;
		for (const [part, values] of changes) {
			setImportant(part, values);
		}
	}
}

type Changes = (readonly [HTMLElement, StyleValues])[];

/** Coloured code may have a box for each line, or say once more that its lines stay whole. */
function findBoxedLines(listing: Element): Changes {
	const width = clientWidthOf(listing);
	return findAll(listing, ":scope > *, :scope > code > *")
		.filter(isHtmlElement)
		.flatMap((part) => {
			const { display, whiteSpace } = computedStyleOf(part);
			const isBox = display === "inline-block" && offsetWidthOf(part) > width;
			const isWhole = parentOf(part) === listing && keepsLines.test(whiteSpace);
			return isBox || isWhole
				? [[part, { "white-space": "inherit", ...(isBox ? { display: "inline" } : {}) }] as const]
				: [];
		});
}

function findLongPhrases(block: Element): Changes {
	const width = clientWidthOf(block);
	return findAll(block, container.test(localNameOf(block)) ? `:scope > ${phrases}` : phrases)
		.filter(isHtmlElement)
		.filter((part) => offsetWidthOf(part) > width && computedStyleOf(part).whiteSpace === "nowrap")
		.map((part) => [part, { "white-space": "normal" }]);
}
