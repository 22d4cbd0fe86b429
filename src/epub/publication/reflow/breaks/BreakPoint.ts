import { isText } from "../../../../core/dom/documentMembers.ts";
import { pathFromRoot } from "../dom/domSteps.ts";
import { ReflowEngineError, ReflowEngineErrorType } from "../ReflowEngineError.ts";
import type { ReflowScope } from "../scopes/ReflowScope.ts";
import type { RootScope } from "../scopes/RootScope.ts";
import { findOrphan, findScope, findWidow, type Neighbour } from "./neighbours.ts";
import type { BreakPlace } from "./placement.ts";

/** A place where the page may end. */
export abstract class BreakPoint {
	readonly container: Node;
	readonly offset: number;
	#orphan: Neighbour | null | undefined;
	#widow: Neighbour | null | undefined;

	constructor(
		place: BreakPlace,
		readonly rootScope: RootScope,
		/** Whether the page may end here only because media on it shrink. */
		readonly shrinkingEnabled: boolean,
	) {
		this.container = place.container;
		this.offset = place.offset;
	}

	/** The scope that holds the last content before the break. */
	abstract getScopeBeforeBreakPoint(): ReflowScope | null;
	/** Where look-ups of scopes begin. */
	protected abstract getNearScope(): ReflowScope;

	isInsideText(): boolean {
		return isText(this.container);
	}

	/** For embedders. */
	isInsideElement(): boolean {
		return !this.isInsideText();
	}

	equals(other: BreakPoint): boolean {
		return (
			this.container === other.container &&
			this.offset === other.offset &&
			this.shrinkingEnabled === other.shrinkingEnabled
		);
	}

	/** The nodes that the break goes through, from the root element down to the container. */
	getFragmentedNodes(): Node[] {
		const path = pathFromRoot(this.rootScope.element, this.container);
		if (!path) {
			throw new ReflowEngineError(ReflowEngineErrorType.INVALID_BREAK_POINT_ROOT);
		}
		return path;
	}

	/** Content must stay on both sides. */
	isValid(): boolean {
		return this.findDeepestOrphan() !== null && this.findDeepestWidow() !== null;
	}

	getDeepestOrphan(): Neighbour | null {
		return this.findDeepestOrphan();
	}

	getDeepestWidow(): Neighbour | null {
		return this.findDeepestWidow();
	}

	protected findDeepestOrphan(): Neighbour | null {
		if (this.#orphan === undefined) {
			this.#orphan = this.#findTextNeighbour() ?? findOrphan(this, this.getNearScope(), this.rootScope);
		}
		return this.#orphan;
	}

	protected findDeepestWidow(): Neighbour | null {
		if (this.#widow === undefined) {
			this.#widow = this.#findTextNeighbour() ?? findWidow(this, this.getNearScope(), this.rootScope);
		}
		return this.#widow;
	}

	/** A break inside a text has that text on both sides. */
	#findTextNeighbour(): Neighbour | null {
		return this.isInsideText()
			? { node: this.container, scope: findScope(this.container, this.getNearScope(), this.rootScope) }
			: null;
	}
}
