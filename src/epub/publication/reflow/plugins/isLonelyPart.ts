import { isText, nodeNameOf } from "../../../../core/dom/documentMembers.ts";
import type { BreakPoint } from "../breaks/BreakPoint.ts";
import type { RangeScope } from "../scopes/RangeScope.ts";
import type { ReflowScope } from "../scopes/ReflowScope.ts";

/** Many verses need two lines on a phone. */
const mostLines = 2;
/** Lists, tables and what stands in them. Their parts have prices of their own. */
const entries = /^(?:ul|ol|li|dl|dd|table|thead|tbody|tfoot|tr|th|td)$/i;

/**
 * Whether the break leaves the first or last line of a stanza, a quotation or a letter alone on the run's side. Verses,
 * greetings and signatures are blocks of their own.
 */
export function isLonelyPart(
	run: RangeScope,
	breakPoint: BreakPoint,
	outwards: "previous" | "next",
): boolean {
	const { container, rootScope } = breakPoint;
	if (container === rootScope.element || entries.test(nodeNameOf(container))) {
		return false;
	}
	let part: ReflowScope = run;
	while (part.parent && part.parent.element !== container) {
		part = part.parent;
	}
	// The number of a verse may stand beside it.
	if (part.parent === null || part === run || part.isForked() || hasShown(part, outwards)) {
		return false;
	}
	const { height } = run.getBoundingClientRect();
	const lineHeight = run.getLineHeightInClientRectPx();
	return (
		height < (mostLines + 0.5) * lineHeight &&
		part.getBoundingClientRect().height < height + lineHeight / 2 &&
		isText(breakPoint.getDeepestOrphan()?.node) &&
		isText(breakPoint.getDeepestWidow()?.node)
	);
}

function hasShown(part: ReflowScope, direction: "previous" | "next"): boolean {
	let other = part[direction];
	while (other && !other.isDisplayed()) {
		other = other[direction];
	}
	return other !== null;
}
