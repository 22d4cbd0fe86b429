/*
 * Moves a break that falls behind the indent of a preformatted line back to the start of that
 * line, and returns any other break unchanged.
 */
import { childNodesOf, isText, textContentOf } from "../../../../core/dom/documentMembers.ts";
import { nodeBefore } from "../../../documents/geometry/nodeOrder.ts";
import { ScopeBreakPoint } from "../breaks/ScopeBreakPoint.ts";
import type { RangeScope } from "../scopes/RangeScope.ts";

/** The first line of a page keeps its indent: in code it means something. Other text has none to keep. */
export function keepIndent(breakPoint: ScopeBreakPoint, scope: RangeScope): ScopeBreakPoint {
	if (!scope.parent.rfElement.getStyle("whiteSpace").startsWith("pre")) {
		return breakPoint;
	}
	const { container, offset, shrinkingEnabled } = breakPoint;
	// In an element the offset counts children, so the text before the break is the child at one
	// less. At offset 0 there is none.
	const text = isText(container) ? container : childNodesOf(container)[offset - 1];
	if (!text || !isText(text) || !scope.containsNode(text)) {
		return breakPoint;
	}
	const before = text === container ? text.data.slice(0, offset) : text.data;
	const lineStart = before.lastIndexOf("\n") + 1;
	// In "foo\n  bar" a break at 6 has only two spaces after the line start at 4, and moves there.
	if (lineStart === before.length || before.slice(lineStart).trim() !== "") {
		return breakPoint;
	}
	const previous = lineStart === 0 ? nodeBefore(text, scope.parent.element) : null;
	if (previous && scope.containsNode(previous) && !/(?:^|\n)$/.test(textContentOf(previous) ?? "")) {
		// A space between two words.
		return breakPoint;
	}
	return lineStart === 0
		? (ScopeBreakPoint.beforeNode(text, scope, shrinkingEnabled) ?? breakPoint)
		: new ScopeBreakPoint({ container: text, offset: lineStart }, scope, shrinkingEnabled);
}
