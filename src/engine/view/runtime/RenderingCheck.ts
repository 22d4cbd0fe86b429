import type { IRenderableDocumentPage } from "../renderableTypes.ts";
import { RenderingCompletionWaiter } from "./RenderingCompletionWaiter.ts";

/** Asks, once the current turn is over, for some pages and reports when they have all rendered. */
export class RenderingCheck {
	readonly #getPages: () => IRenderableDocumentPage[];
	readonly #onRendered: () => void;
	#timer: ReturnType<typeof setTimeout> | null = null;
	#waiter: RenderingCompletionWaiter | null = null;

	constructor(getPages: () => IRenderableDocumentPage[], onRendered: () => void) {
		this.#getPages = getPages;
		this.#onRendered = onRendered;
	}

	/** Several calls in one turn make one check. */
	schedule(): void {
		if (this.#timer === null) {
			this.#waiter?.cancel();
			this.#timer = setTimeout(() => {
				this.#timer = null;
				this.#waiter = new RenderingCompletionWaiter(this.#getPages(), this.#onRendered);
			}, 0);
		}
	}

	cancel(): void {
		if (this.#timer !== null) {
			clearTimeout(this.#timer);
			this.#timer = null;
		}
		this.#waiter?.cancel();
		this.#waiter = null;
	}
}
