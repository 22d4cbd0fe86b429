import { InternalError } from "../../core/errors/InternalError.ts";
import type { ReaderView } from "../../engine/view/ReaderView.ts";
import { isAtRest, restEventTypes } from "./viewRest.ts";

const sizeWarningDelayMs = 4000;
const resizeDelayMs = 100;

export interface Margins {
	left: number;
	top: number;
	right: number;
	bottom: number;
}

type ShownView = Pick<
	ReaderView,
	"addEngineEventListener" | "isNavigating" | "isVisibleContentRendering" | "refresh" | "renderTo"
>;

/** The element of the reader page that holds the view: its size, its margins, and what it tells screen readers. */
export class MainViewElement {
	readonly #view: ShownView;
	#refreshOnResize = true;
	#renderToCalled = false;
	#renderToWarningTimeoutId: ReturnType<typeof setTimeout> | null = null;

	constructor(view: ShownView) {
		this.#view = view;
		window.addEventListener("resize", this);
		window.addEventListener("orientationchange", this);
		for (const type of ["navigationStarted", "visibleContentRendering"] as const) {
			view.addEngineEventListener(type, () => this.markBusy());
		}
		for (const type of restEventTypes) {
			view.addEngineEventListener(type, () => this.unmarkBusy());
		}
	}

	handleEvent(): void {
		if (!this.#refreshOnResize && this.#renderToCalled) {
			return;
		}
		setTimeout(() => {
			if (!this.#renderToCalled) {
				this.maybeCallRenderTo();
			} else if (this.#refreshOnResize) {
				this.#view.refresh();
			}
		}, resizeDelayMs);
	}

	/** The size may have changed for good meanwhile, as when a device is turned under an open keyboard. */
	setRefreshOnResize(enabled: boolean): void {
		this.#refreshOnResize = enabled;
		if (enabled && this.#renderToCalled) {
			this.handleEvent();
		}
	}

	/** Attaches the view for good, once its element has a size: hosts may open the page before they show it. */
	maybeCallRenderTo(): void {
		if (this.#renderToCalled) {
			return;
		}
		const element = getViewElement();
		const { clientWidth, clientHeight } = element;
		if (clientWidth > 0 && clientHeight > 0) {
			this.#view.renderTo(element);
			this.#renderToCalled = true;
			if (this.#renderToWarningTimeoutId !== null) {
				clearTimeout(this.#renderToWarningTimeoutId);
				this.#renderToWarningTimeoutId = null;
			}
			return;
		}
		// The id stays after the timer has fired, so that the host is warned once.
		this.#renderToWarningTimeoutId ??= setTimeout(() => {
			console.warn(
				`Delaying call to ReaderView.renderTo() because the view element has no dimensions. (width: ${clientWidth}px, height: ${clientHeight}px`,
			);
		}, sizeWarningDelayMs);
	}

	/** Takes device pixels. */
	setMargins(margins: Margins): void {
		const { style } = getViewElement();
		const ratio = window.devicePixelRatio || 1;
		for (const side of ["left", "top", "right", "bottom"] as const) {
			style[side] = `${margins[side] / ratio}px`;
		}
		this.#view.refresh(true);
	}

	/** Screen readers leave the view alone while its pages change. */
	markBusy(): void {
		const element = getViewElement();
		if (!element.hasAttribute("aria-hidden") && !isAtRest(this.#view)) {
			element.setAttribute("aria-busy", "true");
			element.setAttribute("aria-hidden", "true");
		}
	}

	unmarkBusy(): void {
		const element = getViewElement();
		if (element.hasAttribute("aria-hidden") && isAtRest(this.#view)) {
			element.removeAttribute("aria-hidden");
			element.setAttribute("aria-busy", "false");
		}
	}
}

function getViewElement(): HTMLElement {
	const element = document.getElementById("main-view");
	if (!element) {
		throw new InternalError('The reader page has no element "main-view"');
	}
	return element;
}
