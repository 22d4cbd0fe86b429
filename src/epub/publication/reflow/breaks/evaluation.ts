/*
 * Adds up the cost of ending a page at a break point. `evaluateBreakPoint` fills one evaluation in
 * order: penalties for the elements that are cut, then those for the content on both sides, then
 * the empty or missing room, and last the sums. The penalties come from the plugins and functions
 * of the config, while the geometry comes from the scopes. A break without content on both sides
 * leaves early, marked invalid and with the highest cost.
 */
import { boxOf, childNodesOf, isElement } from "../../../../core/dom/documentMembers.ts";
import { pathFromRoot } from "../dom/domSteps.ts";
import { describeNode } from "../dom/nodes.ts";
import type { ReflowEngineConfig } from "../ReflowEngineConfig.ts";
import type { BreakPointEvaluationRecord, PenaltyRecord } from "../reflowTypes.ts";
import { ParentScope } from "../scopes/ParentScope.ts";
import { RangeScope } from "../scopes/RangeScope.ts";
import type { ReflowScope } from "../scopes/ReflowScope.ts";
import type { RootScope } from "../scopes/RootScope.ts";
import type { BreakPoint } from "./BreakPoint.ts";
import type { Neighbour } from "./neighbours.ts";
import { ScopeBreakPoint } from "./ScopeBreakPoint.ts";

/** What a page would cost that ends at the break point. */
export class BreakPointEvaluation {
	fragmentation: PenaltyRecord[] = [];
	orphans: PenaltyRecord[] = [];
	widows: PenaltyRecord[] = [];
	shrinkPenalty = 0;
	/**
	 * Required is how far the content runs over the page; registered is what the scope before the
	 * break reports as shrinkable.
	 */
	shrinkAmountRequiredPx = 0;
	shrinkAmountRegisteredPx = 0;
	pageShrinkFactor = 0;
	whitespacePenalty = 0;
	whitespaceRatio = 0;
	valid = true;
	penaltyWithoutWhitespace = 0;
	totalPenalty = 0;

	constructor(readonly breakPoint: BreakPoint) {}

	toRecord(): BreakPointEvaluationRecord {
		const { container, offset, shrinkingEnabled } = this.breakPoint;
		// Undefined inside a text and after the last child. Child and path are read at the time of
		// the call, so a record taken after the cut would describe other nodes.
		const child = isElement(container) ? childNodesOf(container)[offset] : undefined;
		return {
			breakPath: this.breakPoint.getFragmentedNodes().map(describeNode),
			breakOffset: offset,
			breakBeforeNodeInfo: child ? describeNode(child) : null,
			fragmentation: this.fragmentation,
			orphans: this.orphans,
			widows: this.widows,
			shrinkingEnabled,
			shrinkPenalty: this.shrinkPenalty,
			shrinkAmountRequiredPx: this.shrinkAmountRequiredPx,
			shrinkAmountRegisteredPx: this.shrinkAmountRegisteredPx,
			pageShrinkFactor: this.pageShrinkFactor,
			whitespacePenalty: this.whitespacePenalty,
			whitespaceRatio: this.whitespaceRatio,
			totalPenalty: this.totalPenalty,
			valid: this.valid,
		};
	}
}

export function evaluateBreakPoint(breakPoint: BreakPoint, config: ReflowEngineConfig): BreakPointEvaluation {
	const evaluation = new BreakPointEvaluation(breakPoint);
	const { rootScope } = breakPoint;
	const { isXml } = rootScope;
	// The most a page can take with all its media shrunk: 800 of page height and 100 shrinkable
	// make 900, so cutting an element of 950 costs nothing by itself.
	const largestHeight = rootScope.getPageContentHeight(true) + rootScope.getTotalShrinkableAmount();
	const path = breakPoint.getFragmentedNodes();
	path.forEach((node, index) => {
		if (isElement(node) && isHigher(node, largestHeight, rootScope)) {
			// No page can hold it whole.
			return;
		}
		// For a path of body, section and p, the section's plugins get only p here.
		const nodesBelow = path.slice(index + 1);
		addPenalties(evaluation.fragmentation, node, config.fragmentationPenalizers, (plugin) =>
			plugin.getFragmentationPenalty(node, nodesBelow, isXml),
		);
	});
	// Validity is asked first because the getters of a `ScopeBreakPoint` throw when a side is
	// empty.
	const orphan = breakPoint.isValid() ? breakPoint.getDeepestOrphan() : null;
	const widow = orphan && breakPoint.getDeepestWidow();
	if (!orphan || !widow) {
		evaluation.valid = false;
		// Replaces the sums, so that the penalties already recorded can't make an invalid break
		// look cheap.
		evaluation.penaltyWithoutWhitespace = Number.MAX_SAFE_INTEGER;
		evaluation.totalPenalty = Number.MAX_SAFE_INTEGER;
		return evaluation;
	}
	// Forced breaks keep empty orphan and widow lists, so what stands beside them costs nothing.
	if (breakPoint instanceof ScopeBreakPoint) {
		addNeighbourPenalties(evaluation, path, orphan, widow, config);
	}
	// Has to run before the sums, which read the shrink and whitespace penalties that it sets.
	measureRoom(evaluation, orphan, config);
	evaluation.penaltyWithoutWhitespace =
		evaluation.shrinkPenalty +
		sumOf(evaluation.fragmentation) +
		sumOf(evaluation.orphans) +
		sumOf(evaluation.widows);
	evaluation.totalPenalty = evaluation.penaltyWithoutWhitespace + evaluation.whitespacePenalty;
	return evaluation;
}

/** With its margins, which stay when it is moved to the next page. Only those of a high box are worth looking for. */
function isHigher(element: Element, height: number, rootScope: RootScope): boolean {
	const { height: ownHeight } = boxOf(element);
	const scope = ownHeight > height / 2 && ownHeight <= height ? rootScope.getScopeForNode(element) : null;
	const measurer = scope instanceof ParentScope ? scope.getMeasurer() : null;
	// At a height of 800, a box of 700 with margins of 60 and 50 makes 810 and counts as higher,
	// though it would fit alone. A box of 400 or less is compared without its margins.
	const margins = measurer ? measurer.getTotalMarginTop(0, 0) + measurer.getTotalMarginBottom(0, 0) : 0;
	return ownHeight + margins > height;
}

/** Prices what would end this page and what would start the next one. */
function addNeighbourPenalties(
	evaluation: BreakPointEvaluation,
	path: Node[],
	orphan: Neighbour,
	widow: Neighbour,
	config: ReflowEngineConfig,
): void {
	const { breakPoint } = evaluation;
	const root = breakPoint.rootScope.element;
	const isInsideText = breakPoint.isInsideText();
	// Inside a text both sides share one path, so each element on it counts as fragmented.
	const orphanPath = isInsideText ? path : (pathFromRoot(root, orphan.node) ?? []);
	const widowPath = isInsideText ? path : (pathFromRoot(root, widow.node) ?? []);
	for (let depth = 0; depth < Math.max(orphanPath.length, widowPath.length); depth++) {
		const before = orphanPath[depth] ?? null;
		const after = widowPath[depth] ?? null;
		// Where the paths are body, section, p1 and body, section, p2, the first two are
		// fragmented and the paragraphs are not. Past the end of the shorter path one side is
		// null, so the other is whole.
		const isFragmented = before === after;
		if (isElement(before)) {
			const nodesBelow = orphanPath.slice(depth + 1);
			addPenalties(evaluation.orphans, before, config.orphanElementPenalizers, (plugin) =>
				plugin.getOrphanElementPenalty(before, isFragmented, nodesBelow, breakPoint),
			);
		}
		if (isElement(after)) {
			const nodesBelow = widowPath.slice(depth + 1);
			addPenalties(evaluation.widows, after, config.widowElementPenalizers, (plugin) =>
				plugin.getWidowElementPenalty(after, isFragmented, nodesBelow, breakPoint),
			);
		}
	}
	// The same scope on both sides means that the break falls between lines of one run.
	const isRunSplit = orphan.scope === widow.scope;
	const { scope: scopeBefore } = orphan;
	if (scopeBefore instanceof RangeScope) {
		addPenalties(evaluation.orphans, null, config.orphanTextPenalizers, (plugin) =>
			plugin.getOrphanTextPenalty(scopeBefore, isRunSplit, breakPoint),
		);
	}
	const { scope: scopeAfter } = widow;
	if (scopeAfter instanceof RangeScope) {
		addPenalties(evaluation.widows, null, config.widowTextPenalizers, (plugin) =>
			plugin.getWidowTextPenalty(scopeAfter, isRunSplit, breakPoint),
		);
	}
}

/** Measures how empty the page stays, or by how much its media must shrink. */
function measureRoom(evaluation: BreakPointEvaluation, orphan: Neighbour, config: ReflowEngineConfig): void {
	const { breakPoint } = evaluation;
	const pageHeight = breakPoint.rootScope.getPageContentHeight(true);
	// A run may go on after the break, so only its height up to there is taken from the space
	// above it: 300 of space and 340 of lines give -40. Other scopes end before the break, and the
	// space after them counts.
	const room = findTightestRoom(
		orphan.scope,
		orphan.scope instanceof RangeScope
			? orphan.scope.getRemainingWhiteSpaceBefore(false) -
					orphan.scope.getContentHeightToBreakPoint(breakPoint)
			: orphan.scope.getRemainingWhiteSpaceAfter(false),
		breakPoint.shrinkingEnabled,
	);
	// Negative room is overflow: -40 requires 40, which is a shrink factor of 0.05 on a page of
	// 800.
	evaluation.shrinkAmountRequiredPx = Math.max(0, -room.whitespace);
	evaluation.shrinkAmountRegisteredPx =
		breakPoint.getScopeBeforeBreakPoint()?.getTotalShrinkableAmount() ?? 0;
	evaluation.pageShrinkFactor = evaluation.shrinkAmountRequiredPx / pageHeight;
	evaluation.whitespaceRatio = whitespaceRatioOf(room, pageHeight);
	// Without shrinking the required amount is still recorded, but it adds no penalty.
	if (breakPoint.shrinkingEnabled) {
		evaluation.shrinkPenalty = config.getShrinkPenalty(
			evaluation.shrinkAmountRequiredPx,
			evaluation.shrinkAmountRegisteredPx,
		);
	}
	evaluation.whitespacePenalty = config.getWhitespacePenalty(evaluation.whitespaceRatio);
}

/** White space under the content of a page, and the scope that it is measured from. */
export interface Room {
	whitespace: number;
	scope: ReflowScope;
}

/** With shrinking, a float or an absolute box before the scope counts when it reaches lower than the scope. */
export function findTightestRoom(scope: ReflowScope, whitespace: number, withForked: boolean): Room {
	const room = { whitespace, scope };
	for (
		let before = withForked ? scope.getPreviousBottomUp() : null;
		before;
		before = before.getPreviousBottomUp()
	) {
		// Boxes that aren't forked repeat the current value and so never replace it. If the scope
		// leaves 50 and a float before it leaves 20, the room becomes 20, measured from the float.
		const whitespaceBefore = before.isForked() ? before.getRemainingWhiteSpaceAfter(false) : room.whitespace;
		if (whitespaceBefore < room.whitespace) {
			room.whitespace = whitespaceBefore;
			room.scope = before;
		}
	}
	return room;
}

export function whitespaceRatioOf({ whitespace, scope }: Room, pageHeight: number): number {
	// Space that can't be used doesn't count as page: 190 free on 800 with 40 unusable gives 190 /
	// 760 = 0.25. The lower bound of 1 keeps the division valid when nothing usable is left, and
	// overflow gives 0.
	const usableHeight = pageHeight - (scope.parent?.getTotalNonUsableWhitespace() ?? 0);
	return Math.max(0, whitespace) / Math.max(1, usableHeight);
}

/** Asks every plugin of a role; text penalties concern no single node. */
function addPenalties<Plugin extends { readonly name: string }>(
	records: PenaltyRecord[],
	node: Node | null,
	plugins: readonly Plugin[],
	ask: (plugin: Plugin) => number,
): void {
	// Zeros are dropped, and a node without other entries gets no record. Negative penalties stay
	// and lower the sum.
	const entries = plugins
		.map((plugin) => ({ plugin: plugin.name, penalty: ask(plugin) }))
		.filter(({ penalty }) => penalty !== 0);
	if (entries.length > 0) {
		records.push({
			entries,
			penalty: entries.reduce((sum, { penalty }) => sum + penalty, 0),
			...(node ? describeNode(node) : { nodeName: "#text", attributes: null }),
		});
	}
}

function sumOf(records: readonly PenaltyRecord[]): number {
	return records.reduce((sum, { penalty }) => sum + penalty, 0);
}
