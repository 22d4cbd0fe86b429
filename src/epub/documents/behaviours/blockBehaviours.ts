/*
 * Ties input blockers to the life of a behaviour: the one for context menus works from
 * construction on, the one for drags from attach, and both end with detach.
 */
import { ContextMenuBlocker, DragStartBlocker } from "../../../engine/input/blockingBehaviours.ts";
import type { IElementBehaviour } from "./ElementBehaviourRegistry.ts";

export class ContextMenuBlockBehaviour implements IElementBehaviour {
	readonly #blocker: ContextMenuBlocker;

	constructor(element: Element) {
		this.#blocker = new ContextMenuBlocker(element);
	}

	detach(): void {
		this.#blocker.destroy();
	}
}

export class DragStartBlockBehaviour implements IElementBehaviour {
	readonly #root: Element;
	#blocker: DragStartBlocker | null = null;

	constructor(root: Element) {
		this.#root = root;
	}

	attach(): void {
		this.#blocker = new DragStartBlocker(this.#root);
	}

	detach(): void {
		this.#blocker?.destroy();
		// Forgotten, so a second detach does nothing.
		this.#blocker = null;
	}
}
