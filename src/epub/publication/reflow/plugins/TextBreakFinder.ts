import { getOrCreate } from "../../../../core/collections/getOrCreate.ts";
import {
	boxOf,
	clientRectsOf,
	firstChildOf,
	isElement,
	localNameOf,
} from "../../../../core/dom/documentMembers.ts";
import { ScopeBreakPoint } from "../breaks/ScopeBreakPoint.ts";
import { type Box, measuringRange } from "../dom/measuringRange.ts";
import { type NodeVisitor, walkNodes } from "../dom/nodeWalk.ts";
import { hasInk } from "../dom/visibility.ts";
import type { ReflowEngineConfig } from "../ReflowEngineConfig.ts";
import type { RangeScope } from "../scopes/RangeScope.ts";
import { keepIndent } from "./keepIndent.ts";
import { findLastFittingOffset } from "./lastFittingOffset.ts";

/** How far into the height of a line its neighbour above may reach. */
const lineOverlap = 0.3;

/** The places in a run where a page can end that reaches down to the limit, in pixels of the screen. */
export function findTextBreaks(
	scope: RangeScope,
	bottomLimit: number,
	shrinkingEnabled: boolean,
	config: ReflowEngineConfig,
): ScopeBreakPoint[] {
	return new TextBreakFinder(scope, shrinkingEnabled, config, new MeasuredNodes(), bottomLimit, false).find();
}

/** Elements in each other take as long to measure as all their lines, so one search takes over from the last. */
class MeasuredNodes {
	readonly #boxes = new Map<Element, Box>();
	readonly #outerLines = new Map<Text, readonly [Box?, Box?]>();

	boxOf(element: Element): Box {
		return getOrCreate(this.#boxes, element, () => boxOf(element));
	}

	/** The first line and the last one. */
	outerLinesOf(text: Text): readonly [Box?, Box?] {
		return getOrCreate(this.#outerLines, text, () => {
			const range = measuringRange(text.ownerDocument);
			range.selectNodeContents(text);
			const lines = range.getClientRects();
			return [lines[0], lines[lines.length - 1]];
		});
	}
}

class TextBreakFinder implements NodeVisitor {
	readonly #breakPoints: ScopeBreakPoint[] = [];
	#isCrossing = false;
	readonly #scope: RangeScope;
	readonly #shrinkingEnabled: boolean;
	readonly #config: ReflowEngineConfig;
	readonly #nodes: MeasuredNodes;
	readonly #bottomLimit: number;
	readonly #isLineSearch: boolean;

	constructor(
		scope: RangeScope,
		shrinkingEnabled: boolean,
		config: ReflowEngineConfig,
		nodes: MeasuredNodes,
		bottomLimit: number,
		/** Whether only the start of the line is asked for that crosses the limit. */
		isLineSearch: boolean,
	) {
		this.#scope = scope;
		this.#shrinkingEnabled = shrinkingEnabled;
		this.#config = config;
		this.#nodes = nodes;
		this.#bottomLimit = bottomLimit;
		this.#isLineSearch = isLineSearch;
	}

	find(): ScopeBreakPoint[] {
		walkNodes(this, this.#scope.getStartNode(), this.#scope.getEndNode(), this.#scope.parent.element);
		return this.#breakPoints;
	}

	enterElement(element: HTMLElement): boolean {
		const box = this.#nodes.boxOf(element);
		this.#isCrossing = box.bottom > this.#bottomLimit;
		if (
			this.#isCrossing &&
			!this.#isLineSearch &&
			this.#config.getFragmentationPenalty(element, [], this.#scope.root.isXml) > 0
		) {
			this.#addBreakBefore(element, clientRectsOf(element)[0] ?? box);
		}
		return false;
	}

	descendInto(element: HTMLElement): boolean {
		if (!this.#isCrossing) {
			return false;
		}
		const rfElement = this.#config.getRfElement(element);
		return rfElement.isInnerInline() && this.#config.isElementFragmentable(rfElement, this.#scope.root.isXml);
	}

	leaveElement(element: HTMLElement, childrenWalked: boolean): boolean {
		if (/^br$/i.test(localNameOf(element))) {
			if (!this.#isLineSearch) {
				this.#add(ScopeBreakPoint.beforeNode(element, this.#scope, this.#shrinkingEnabled));
			}
			return false;
		}
		const isObject = !childrenWalked || !firstChildOf(element);
		return isObject && this.#visitObject(element);
	}

	visitText(text: Text): boolean {
		if (!hasInk(text)) {
			return false;
		}
		const [firstLine, lastLine] = this.#nodes.outerLinesOf(text);
		if (!firstLine || firstLine.bottom > this.#bottomLimit) {
			this.#addBreakBefore(text, firstLine);
			return true;
		}
		if (lastLine && lastLine.bottom > this.#bottomLimit) {
			this.#addBreakInside(text, firstLine);
			return true;
		}
		return false;
	}

	visitOther(node: Node): boolean {
		return isElement(node) && this.#visitObject(node);
	}

	#visitObject(element: Element): boolean {
		const box = this.#nodes.boxOf(element);
		const isPastLimit = box.height > 0 && box.bottom > this.#bottomLimit;
		if (isPastLimit) {
			this.#addBreakBefore(element, box);
		}
		return isPastLimit;
	}

	#addBreakInside(text: Text, firstLine: Box): void {
		const offset = findLastFittingOffset(text, this.#bottomLimit);
		if (offset === 0) {
			this.#addBreakBefore(text, firstLine);
		} else if (offset === text.length) {
			this.#add(ScopeBreakPoint.afterNode(text, this.#scope, this.#shrinkingEnabled));
		} else {
			this.#add(new ScopeBreakPoint({ container: text, offset }, this.#scope, this.#shrinkingEnabled));
		}
	}

	/**
	 * Other content may stand before the node in its line, and reach less low. The page then ends before that
	 * whole line, which is found as the line that crosses a limit near its own top.
	 */
	#addBreakBefore(node: Node, box: Box | undefined): void {
		if (this.#isLineSearch || !box) {
			this.#add(ScopeBreakPoint.beforeNode(node, this.#scope, this.#shrinkingEnabled));
			return;
		}
		const lineHeight = Math.min(box.height, this.#scope.getLineHeightInClientRectPx());
		const starts = this.#searchAgain(box.top + lineHeight * lineOverlap, true);
		this.#breakPoints.push(...starts);
		if (starts.length === 0 && box.bottom > this.#bottomLimit) {
			// The line starts the page and is higher than that: it stays alone, and the next one moves on.
			this.#breakPoints.push(...this.#searchAgain(box.bottom, false));
		}
	}

	#searchAgain(bottomLimit: number, isLineSearch: boolean): ScopeBreakPoint[] {
		const scope = this.#scope;
		const shrinkingEnabled = this.#shrinkingEnabled;
		const config = this.#config;
		return new TextBreakFinder(
			scope,
			shrinkingEnabled,
			config,
			this.#nodes,
			bottomLimit,
			isLineSearch,
		).find();
	}

	#add(breakPoint: ScopeBreakPoint | null): void {
		if (breakPoint) {
			this.#breakPoints.push(keepIndent(breakPoint, this.#scope));
		}
	}
}
