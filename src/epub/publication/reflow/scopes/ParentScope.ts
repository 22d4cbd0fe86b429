/*
 * Keeps the child scopes of a block in order and answers how far the block may reach down the
 * page. The bottom limit comes from a measurer that the configuration creates; the text limit, the
 * screen limit and the remaining space are derived from it and the element's offsets. Box, offsets
 * and limits are read at the first call and then kept, so a scope is only good for the layout it
 * was measured in. Leaf scopes build their own answers on the text limit and the scaling given
 * here.
 */
import { boxOf, offsetHeightOf, offsetTopOf } from "../../../../core/dom/documentMembers.ts";
import { pathFromRoot } from "../dom/domSteps.ts";
import type { Box } from "../dom/measuringRange.ts";
import type { RfElement } from "../dom/RfElement.ts";
import { isBoxVisible } from "../dom/visibility.ts";
import type { ReflowEngineConfig } from "../ReflowEngineConfig.ts";
import type { IReflowContainerMeasurer } from "../reflowPluginTypes.ts";
import { ReflowScope } from "./ReflowScope.ts";

const normalLineHeight = 1.2;

/** A block: an element whose content starts and ends on lines of its own. */
export class ParentScope extends ReflowScope {
	override readonly children: ReflowScope[] = [];
	#measurer: IReflowContainerMeasurer | undefined;
	#box: Box | undefined;
	#offsetTop: number | undefined;
	#offsetHeight: number | undefined;
	#offsetBottomLimit: number | undefined;
	#textOffsetBottomLimit: number | undefined;
	#lineHeightInClientRectPx: number | undefined;
	#displayed: boolean | undefined;

	constructor(
		config: ReflowEngineConfig,
		parent: ParentScope | null,
		readonly element: HTMLElement,
		readonly rfElement: RfElement,
	) {
		super(config, parent);
	}

	/**
	 * Called from the child's base constructor, before the fields of its subclass are set: only
	 * the links may be touched here, no method that reads the child's node.
	 */
	append(child: ReflowScope): void {
		const last = this.children[this.children.length - 1];
		if (last) {
			last.next = child;
			child.previous = last;
		}
		this.children.push(child);
	}

	/**
	 * The removed scope keeps its links to parent and previous, but walks from the remaining
	 * scopes no longer reach it.
	 */
	removeLast(): void {
		const removed = this.children.pop();
		if (removed?.previous) {
			removed.previous.next = null;
		}
	}

	getMeasurer(): IReflowContainerMeasurer {
		this.#measurer ??= this.config.createContainerMeasurer(this);
		return this.#measurer;
	}

	override isForked(): boolean {
		return this.rfElement.isBlockified();
	}

	override isDisplayed(): boolean {
		this.#displayed ??= isBoxVisible(this.element, this.getBoundingClientRect());
		return this.#displayed;
	}

	override getStartNode(): Node {
		return this.element;
	}

	override getScopeForNode(node: Node): ReflowScope | null {
		const path = pathFromRoot(this.element, node);
		if (!path) {
			return null;
		}
		let scope: ReflowScope = this;
		// A step without a scope of its own, such as an inline element, leaves the search where it
		// is, so the answer is the innermost scope found so far.
		for (const step of path.slice(1)) {
			scope = scope.children.find((child) => child.containsNode(step)) ?? scope;
			if (scope.isLeaf()) {
				break;
			}
		}
		return scope;
	}

	override getBoundingClientRect(): Box {
		this.#box ??= boxOf(this.element);
		return this.#box;
	}

	/** The top of the border box, in the coordinates of the element's offset parent. */
	getOffsetTop(): number {
		this.#offsetTop ??= offsetTopOf(this.element);
		return this.#offsetTop;
	}

	getOffsetHeight(): number {
		this.#offsetHeight ??= offsetHeightOf(this.element);
		return this.#offsetHeight;
	}

	override getClientRectScalingFactor(): number {
		const { height } = this.getBoundingClientRect();
		// A box 300 high with an offset height of 600 gives 2. A flat box has no ratio and takes
		// its parent's.
		return height > 0 ? this.getOffsetHeight() / height : super.getClientRectScalingFactor();
	}

	/** The value "normal" counts as 0, or as 1.2 font sizes when asked so. */
	getLineHeightInCssPx(normalAsFontSize: boolean): number {
		const lineHeight = this.rfElement.getStyleAsNumber("lineHeight");
		return lineHeight === 0 && normalAsFontSize
			? this.rfElement.getStyleAsNumber("fontSize") * normalLineHeight
			: lineHeight;
	}

	override getLineHeightInClientRectPx(): number {
		// Both heights count as at least 1, so an empty block neither divides by zero nor gets a
		// line height of 0.
		this.#lineHeightInClientRectPx ??=
			(this.getLineHeightInCssPx(true) * Math.max(this.getBoundingClientRect().height, 1)) /
			Math.max(this.getOffsetHeight(), 1);
		return this.#lineHeightInClientRectPx;
	}

	/** The offset that the bottom of the element may not pass. */
	getOffsetBottomLimit(withShrink: boolean): number {
		this.#offsetBottomLimit ??= this.getMeasurer().getOffsetBottomLimit();
		// Shrinking is added after the kept value, so both variants share one measurement.
		return this.#offsetBottomLimit + (withShrink ? this.getTotalShrinkableAmount() : 0);
	}

	/** The offset that text in the element may not pass, so that its padding and border fit below. */
	getTextOffsetBottomLimit(): number {
		this.#textOffsetBottomLimit ??=
			this.getOffsetBottomLimit(false) -
			this.rfElement.getStyleAsNumber("paddingBottom") -
			this.rfElement.getStyleAsNumber("borderBottomWidth");
		return this.#textOffsetBottomLimit;
	}

	override getClientRectBottomLimit(withShrink: boolean): number {
		const { top, height } = this.getBoundingClientRect();
		// The ratio is turned round here, from CSS to client pixels; a block without height
		// answers its own top.
		return (
			top +
			((this.getOffsetBottomLimit(withShrink) - this.getOffsetTop()) * height) / (this.getOffsetHeight() || 1)
		);
	}

	override getRemainingWhiteSpaceAfter(withShrink: boolean): number {
		// With a limit of 900, an offset top of 200 and a height of 600, 700 remain before the
		// block and 100 after it.
		return this.getRemainingWhiteSpaceBefore(withShrink) - this.getOffsetHeight();
	}

	override getRemainingWhiteSpaceBefore(withShrink: boolean): number {
		return this.getOffsetBottomLimit(withShrink) - this.getOffsetTop();
	}

	override getTotalNonUsableWhitespace(): number {
		const measurer = this.getMeasurer();
		return (
			measurer.getTotalMarginBottom(0, 0) +
			measurer.getTotalMarginTop(0, 0) +
			measurer.getTotalVerticalPaddingAndBorder()
		);
	}
}
