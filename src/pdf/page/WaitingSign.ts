import { createDefaultLoader } from "../../engine/view/CustomReaderViewContent.ts";

/** Most pages are there sooner, and a sign that only flashes up disturbs. */
const patienceMs = 300;

/** Tells the reader that the page is coming when it takes long. */
export class WaitingSign {
	readonly #loader = createDefaultLoader();
	readonly #element: HTMLElement;
	#timer: ReturnType<typeof setTimeout> | null = null;

	/** It stands below all else in the sheet, so that taps reach the page. */
	constructor(sheet: HTMLElement) {
		this.#element = sheet.ownerDocument.createElement("div");
		this.#element.style.cssText = "position: absolute; inset: 0; pointer-events: none";
		sheet.prepend(this.#element);
	}

	/** Whether the reader is looking at a page without a picture. */
	setWaiting(isWaiting: boolean): void {
		if (isWaiting) {
			this.#timer ??= setTimeout(() => this.#show(), patienceMs);
		} else if (this.#timer !== null) {
			clearTimeout(this.#timer);
			this.#timer = null;
			this.#loader.removeFrom(this.#element);
		}
	}

	/** Renderers put the app's own sign over pages that they load beside others, but not over those they jump to. */
	#show(): void {
		const pageContainer = this.#element.parentElement?.parentElement;
		if (!pageContainer?.querySelector(".lumestra-custom-page-content")) {
			this.#loader.renderTo(this.#element);
		}
	}
}
