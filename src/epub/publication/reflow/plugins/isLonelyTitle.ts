import { isElement, isText, localNameOf, parentOf } from "../../../../core/dom/documentMembers.ts";
import type { BreakPoint } from "../breaks/BreakPoint.ts";
import { deepestFirstVisible, deepestLastVisible } from "../dom/domSteps.ts";
import type { RangeScope } from "../scopes/RangeScope.ts";

const mostLines = 2;
const lightestBold = 600;

/** Whether the page ends with a bold line that plain text follows: many books write headings so, and titles of poems. */
export function isLonelyTitle(run: RangeScope, breakPoint: BreakPoint): boolean {
	const isBold = (node: Node | undefined): boolean => {
		const parent = node && parentOf(node);
		return (
			isElement(parent) && run.config.getRfElement(parent).getStyleAsNumber("fontWeight") >= lightestBold
		);
	};
	const next = breakPoint.getDeepestWidow()?.node;
	return (
		run.getBoundingClientRect().height < (mostLines + 0.5) * run.getLineHeightInClientRectPx() &&
		isBold(breakPoint.getDeepestOrphan()?.node) &&
		isText(next) &&
		!isBold(next) &&
		isBold(deepestFirstVisible(run.getStartNode())) &&
		!isCaption(run)
	);
}

/** Below a picture or a table, a bold line belongs to what stands above it. A rule above it parts it from that. */
function isCaption(run: RangeScope): boolean {
	const before = run.getPreviousLeaf(true);
	const last = before && deepestLastVisible(before.getEndNode());
	const parent = last && parentOf(last);
	const isRule = isElement(last) && localNameOf(last) === "hr";
	return (
		isElement(parent) &&
		!isRule &&
		(!isText(last) || Element.prototype.closest.call(parent, "table, svg") !== null)
	);
}
