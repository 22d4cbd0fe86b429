import { containsNode } from "../../../../core/dom/documentMembers.ts";
import { InternalError } from "../../../../core/errors/InternalError.ts";
import type { Box } from "../dom/measuringRange.ts";
import type { ReflowEngineConfig } from "../ReflowEngineConfig.ts";
import type { ParentScope } from "./ParentScope.ts";
import type { RootScope } from "./RootScope.ts";

const noChildren: readonly ReflowScope[] = [];

/**
 * A piece of the page for which one answer about room holds: a block, a run of inline content, an image that
 * stands alone. Scopes live for one run and measure each thing once. Distances are in the frame's CSS pixels,
 * those named "client" in pixels of the screen, which differ where the content is scaled.
 */
export abstract class ReflowScope {
	readonly children: readonly ReflowScope[] = noChildren;
	previous: ReflowScope | null = null;
	next: ReflowScope | null = null;
	/** Whether the walk went into the element: only then may a page end inside. */
	fragmentable = true;
	/** How much the scope's own media can give up; null until a shrink detector claims the scope. */
	maxShrinkAmount: number | null = null;
	#knownRoot: RootScope | undefined;
	#totalShrinkableAmount: number | null = null;

	constructor(
		readonly config: ReflowEngineConfig,
		readonly parent: ParentScope | null,
	) {
		parent?.append(this);
	}

	abstract isDisplayed(): boolean;
	abstract getBoundingClientRect(): Box;
	abstract getStartNode(): Node;
	/** The innermost scope that holds the node. */
	abstract getScopeForNode(node: Node): ReflowScope | null;
	/** Negative when the scope reaches past the page. */
	abstract getRemainingWhiteSpaceAfter(withShrink: boolean): number;
	abstract getRemainingWhiteSpaceBefore(withShrink: boolean): number;
	abstract getClientRectBottomLimit(withShrink: boolean): number;
	/** Margins, paddings and borders around the scope, where no content can stand. */
	abstract getTotalNonUsableWhitespace(): number;

	get root(): RootScope {
		this.#knownRoot ??= this.parent?.root;
		if (!this.#knownRoot) {
			throw new InternalError("A reflow scope without a parent must be the root.");
		}
		return this.#knownRoot;
	}

	/** Most scopes stand for one node. */
	getEndNode(): Node {
		return this.getStartNode();
	}

	/** `deep` also counts what lies inside the scope's own node. */
	containsNode(node: Node, deep = false): boolean {
		const ownNode = this.getStartNode();
		return deep ? containsNode(ownNode, node) : node === ownNode;
	}

	isLeaf(): boolean {
		return this.children.length === 0;
	}

	/** Out of the flow: floated, fixed or absolute. */
	isForked(): boolean {
		return false;
	}

	isOverflowing(withShrink: boolean): boolean {
		return this.getRemainingWhiteSpaceAfter(withShrink) < 0;
	}

	/** CSS pixels for each client pixel. */
	getClientRectScalingFactor(): number {
		return this.parent?.getClientRectScalingFactor() ?? 1;
	}

	getLineHeightInClientRectPx(): number {
		return this.parent?.getLineHeightInClientRectPx() ?? 0;
	}

	/** The next scope in document order, children after their parent. */
	getNextTopDown(): ReflowScope | null {
		const [firstChild] = this.children;
		if (firstChild) {
			return firstChild;
		}
		let scope: ReflowScope | null = this;
		while (scope && !scope.next) {
			scope = scope.parent;
		}
		return scope?.next ?? null;
	}

	/** The scope that closed before this one: children come before their parent. */
	getPreviousBottomUp(): ReflowScope | null {
		const lastChild = this.children[this.children.length - 1];
		if (lastChild) {
			return lastChild;
		}
		let scope: ReflowScope | null = this;
		while (scope && !scope.previous) {
			scope = scope.parent;
		}
		return scope?.previous ?? null;
	}

	getNextLeaf(displayedOnly: boolean): ReflowScope | null {
		let scope = this.getNextTopDown();
		while (scope && !(scope.isLeaf() && (!displayedOnly || scope.isDisplayed()))) {
			scope = scope.getNextTopDown();
		}
		return scope;
	}

	getPreviousLeaf(displayedOnly: boolean): ReflowScope | null {
		let scope = this.getPreviousBottomUp();
		while (scope && !(scope.isLeaf() && (!displayedOnly || scope.isDisplayed()))) {
			scope = scope.getPreviousBottomUp();
		}
		return scope;
	}

	/** How much all media up to the end of this scope can give up. */
	getTotalShrinkableAmount(): number {
		if (this.#totalShrinkableAmount === null) {
			let before = this.getPreviousBottomUp();
			while (before && before.#totalShrinkableAmount === null) {
				before = before.getPreviousBottomUp();
			}
			const amountBefore = before ? before.#totalShrinkableAmount : 0;
			this.#totalShrinkableAmount = (this.maxShrinkAmount ?? 0) + (amountBefore ?? 0);
		}
		return this.#totalShrinkableAmount;
	}
}
