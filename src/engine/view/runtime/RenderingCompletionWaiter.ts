import { RenderableState } from "../../../core/readingsystem/viewEnumerations.ts";
import type { IRenderableDocumentPage } from "../renderableTypes.ts";

/** Calls back once all of some pages have rendered: at once when they have already. */
export class RenderingCompletionWaiter {
	readonly #pages: readonly IRenderableDocumentPage[];
	#callback: (() => void) | null;

	constructor(pages: readonly IRenderableDocumentPage[], callback: () => void) {
		this.#pages = pages;
		this.#callback = callback;
		for (const page of pages) {
			page.addStateChangeListener(this.#check);
		}
		this.#check();
	}

	cancel(): void {
		this.#callback = null;
		for (const page of this.#pages) {
			page.removeStateChangeListener(this.#check);
		}
	}

	readonly #check = (): void => {
		const callback = this.#callback;
		if (callback && this.#pages.every(isSettled)) {
			this.cancel();
			callback();
		}
	};
}

/** Nobody waits for a page that has left the reader page: it will not render any more. */
function isSettled(page: IRenderableDocumentPage): boolean {
	const state = page.getState();
	return (
		page.isRenderingCompleted() || state === RenderableState.CREATED || state === RenderableState.DESTROYED
	);
}
