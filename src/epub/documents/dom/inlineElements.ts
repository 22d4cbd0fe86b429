import { localNameOf } from "../../../core/dom/documentMembers.ts";

/** Names of elements that stand in a line of text without ending it. */
export const inlineElements: ReadonlySet<string> = new Set(
	"a abbr b bdi bdo cite code dfn em i mark q rt rtc ruby s samp small span strong sub sup time u".split(" "),
);

/** Blocks of text end at these, though no gap is seen there. */
const furtherInlineElements: ReadonlySet<string> = new Set(
	"acronym big blink data del font ins kbd label nobr output rb rp strike textPath tspan tt var wbr".split(
		" ",
	),
);

export function isInline(element: Element): boolean {
	const name = localNameOf(element);
	return inlineElements.has(name) || furtherInlineElements.has(name);
}
