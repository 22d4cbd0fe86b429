/*
 * Creates a listener through the given function on attach, passes show on to it, and destroys it
 * on detach.
 */
import type { FrameListener } from "../../../engine/input/frameContent.ts";
import type { IElementBehaviour } from "./ElementBehaviourRegistry.ts";

/** Has a listener for as long as the document is attached. */
export class ListenerBehaviour implements IElementBehaviour {
	readonly #createListener: () => FrameListener;
	#listener: FrameListener | null = null;

	constructor(createListener: () => FrameListener) {
		this.#createListener = createListener;
	}

	attach(): void {
		this.#listener = this.#createListener();
	}

	show(): void {
		// Does nothing before `attach` or after `detach`, or when the listener has no `show`.
		this.#listener?.show?.();
	}

	detach(): void {
		this.#listener?.destroy();
		this.#listener = null;
	}
}
