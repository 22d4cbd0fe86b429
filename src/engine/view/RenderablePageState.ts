import { logFailure } from "../../core/logging/logFailure.ts";
import { RenderableState } from "../../core/readingsystem/viewEnumerations.ts";
import { ListenerList } from "../support/ListenerList.ts";
import type { IRenderableDocumentPage, PageStateListener } from "./renderableTypes.ts";

/** What every kind of page says about itself, and who wants to know when it changes. */
export class RenderablePageState {
	readonly #page: IRenderableDocumentPage;
	readonly #listeners = new ListenerList<IRenderableDocumentPage>();
	#state: RenderableState = RenderableState.CREATED;
	#renderingCompleted = false;

	constructor(page: IRenderableDocumentPage) {
		this.#page = page;
	}

	getState(): RenderableState {
		return this.#state;
	}

	isRenderingCompleted(): boolean {
		return this.#renderingCompleted;
	}

	/** Both change in one step, so that no listener sees one without the other. */
	publish(state: RenderableState, renderingCompleted: boolean): void {
		if (state !== this.#state || renderingCompleted !== this.#renderingCompleted) {
			this.#state = state;
			this.#renderingCompleted = renderingCompleted;
			this.notify();
		}
	}

	/** For changes of a page that are not kept here. */
	notify(): void {
		this.#listeners.fire(this.#page, logFailure);
	}

	addListener(listener: PageStateListener): void {
		if (this.#state !== RenderableState.DESTROYED) {
			this.#listeners.add(listener);
		}
	}

	removeListener(listener: PageStateListener): void {
		this.#listeners.remove(listener);
	}

	clearListeners(): void {
		this.#listeners.clear();
	}
}
