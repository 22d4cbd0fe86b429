import { boxOf } from "../../../../core/dom/documentMembers.ts";
import type { Box } from "../dom/measuringRange.ts";
import type { RfElement } from "../dom/RfElement.ts";
import { hasArea } from "../dom/visibility.ts";
import type { ReflowEngineConfig } from "../ReflowEngineConfig.ts";
import type { IReflowContainerMeasurer } from "../reflowPluginTypes.ts";
import { LeafScope } from "./LeafScope.ts";
import type { ParentScope } from "./ParentScope.ts";

/** An element that is not displayed: it takes no room and never ends a page. */
export class HiddenScope extends LeafScope {
	constructor(
		config: ReflowEngineConfig,
		parent: ParentScope,
		readonly element: Element,
	) {
		super(config, parent);
	}

	override isDisplayed(): boolean {
		return false;
	}

	override getStartNode(): Node {
		return this.element;
	}

	override getBoundingClientRect(): Box {
		return boxOf(this.element);
	}

	override getClientRectScalingFactor(): number {
		return 1;
	}

	override getRemainingWhiteSpaceAfter(): number {
		return Number.MAX_SAFE_INTEGER;
	}
}

/** A node that is neither an element, a text nor a comment, such as a processing instruction. */
export class NodeScope extends LeafScope {
	readonly #node: Node;

	constructor(config: ReflowEngineConfig, parent: ParentScope, node: Node) {
		super(config, parent);
		this.#node = node;
	}

	override isDisplayed(): boolean {
		return this.parent.isDisplayed();
	}

	override getStartNode(): Node {
		return this.#node;
	}

	override getBoundingClientRect(): Box {
		return this.parent.getBoundingClientRect();
	}

	/** It has no place of its own: what was before it decides. */
	override getRemainingWhiteSpaceAfter(withShrink: boolean): number {
		return (this.getPreviousBottomUp() ?? this.root).getRemainingWhiteSpaceAfter(withShrink);
	}

	override getRemainingWhiteSpaceBefore(withShrink: boolean): number {
		return this.getRemainingWhiteSpaceAfter(withShrink);
	}
}

/** An SVG or MathML element, which is never split. */
export class AtomicElementScope extends LeafScope {
	#measurer: IReflowContainerMeasurer | undefined;
	#box: Box | undefined;

	constructor(
		config: ReflowEngineConfig,
		parent: ParentScope,
		readonly element: Element,
		readonly rfElement: RfElement,
	) {
		super(config, parent);
	}

	/** For embedders. */
	getMeasurer(): IReflowContainerMeasurer {
		this.#measurer ??= this.config.createContainerMeasurer(this);
		return this.#measurer;
	}

	override isForked(): boolean {
		return this.rfElement.isBlockified();
	}

	override isDisplayed(): boolean {
		return hasArea(this.getBoundingClientRect());
	}

	override getStartNode(): Node {
		return this.element;
	}

	override getBoundingClientRect(): Box {
		this.#box ??= boxOf(this.element);
		return this.#box;
	}
}
