import { clamp } from "../../core/util/clamp.ts";
import type { ScrollInfo } from "../../engine/view/rendererTypes.ts";

/** Browsers don't tell when a scroll ends: it has when nothing moved for this time. */
const settleMs = 200;
/** Scroll positions are rounded, so one that is this near, in CSS pixels, counts as the same. */
const tolerance = 3;

/** Tells when a scroll begins and ends, and whether it was the reader who scrolled. */
export class ScrollTracker {
	readonly #element: HTMLElement;
	readonly #onStarted: () => void;
	readonly #onEnded: (info: ScrollInfo | null) => void;
	#timer: ReturnType<typeof setTimeout> | null = null;
	#lastTarget = 0;
	#startTop = 0;
	#destroyed = false;

	/** A scroll that was cut short ends with null. */
	constructor(element: HTMLElement, onStarted: () => void, onEnded: (info: ScrollInfo | null) => void) {
		this.#element = element;
		this.#onStarted = onStarted;
		this.#onEnded = onEnded;
	}

	isScrolling(): boolean {
		return this.#timer !== null;
	}

	/** Between two documents nothing that scrolls is the reader's doing. */
	setListening(listens: boolean): void {
		// Adding the same listener twice has no effect.
		if (listens) {
			this.#element.addEventListener("scroll", this.#onScroll, { capture: true, passive: true });
		} else {
			this.#element.removeEventListener("scroll", this.#onScroll, { capture: true });
		}
	}

	/** Reports a start and an end even where there is no way to go. */
	scrollTo(top: number): void {
		if (this.#destroyed) {
			return;
		}
		const element = this.#element;
		// Some browsers cut parts of a pixel off, others round.
		const target = Math.round(clamp(top, 0, element.scrollHeight - element.clientHeight));
		this.#lastTarget = target;
		if (Math.abs(element.scrollTop - target) < tolerance) {
			queueMicrotask(() => this.#handleScroll());
			return;
		}
		if (!this.isScrolling()) {
			this.#startTop = element.scrollTop;
		}
		element.scrollTop = target;
	}

	reset(): void {
		this.#startTop = 0;
		if (this.#timer !== null) {
			clearTimeout(this.#timer);
			this.#timer = null;
			this.#onEnded(null);
		}
	}

	destroy(): void {
		this.#destroyed = true;
		this.setListening(false);
		if (this.#timer !== null) {
			clearTimeout(this.#timer);
			this.#timer = null;
		}
	}

	readonly #onScroll = (event: Event): void => {
		// Boxes inside a document scroll too.
		if (event.target === this.#element) {
			this.#handleScroll();
		}
	};

	#handleScroll(): void {
		if (this.#destroyed) {
			return;
		}
		const isFirst = this.#timer === null;
		this.#armTimer();
		if (isFirst) {
			this.#onStarted();
		}
	}

	#armTimer(): void {
		if (this.#timer !== null) {
			clearTimeout(this.#timer);
		}
		this.#timer = setTimeout(() => {
			this.#timer = null;
			const { scrollTop } = this.#element;
			const userGenerated = Math.abs(scrollTop - this.#lastTarget) >= tolerance;
			const scrollDistance = scrollTop - this.#startTop;
			this.#lastTarget = scrollTop;
			this.#startTop = scrollTop;
			this.#onEnded({ scrollTop, userGenerated, scrollDistance });
		}, settleMs);
	}
}
