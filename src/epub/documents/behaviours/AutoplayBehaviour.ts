import { getAttribute } from "../../../core/dom/documentMembers.ts";
import { Logger } from "../../../core/logging/Logger.ts";
import type { IElementBehaviour } from "./ElementBehaviourRegistry.ts";
import type { MediaProgress } from "./MediaProgress.ts";

/**
 * Plays what shall begin by itself when the page is shown, and silences everything when it is hidden. In a new layout all goes on
 * where it was.
 */
export class AutoplayBehaviour implements IElementBehaviour {
	readonly #element: HTMLMediaElement;
	readonly #isAutoplay: boolean;
	readonly #progress: MediaProgress | null;

	constructor(element: HTMLMediaElement, progress: MediaProgress | null = null) {
		this.#element = element;
		this.#progress = progress;
		this.#isAutoplay = getAttribute(element, "data-lumestra-autoplay") !== null;
	}

	show(): void {
		const former = this.#progress?.takeOver();
		if (!former && !this.#isAutoplay) {
			return;
		}
		try {
			this.#element.currentTime = former?.currentTime ?? 0;
			if (former) {
				this.#element.muted = former.muted;
			}
			if (!former?.paused) {
				this.#element.play().catch((reason: unknown) => Logger.logWarning(reason));
			}
		} catch {
			Logger.logInfo("Auto-play prevented by browser");
		}
	}

	hide(): void {
		this.#progress?.leave();
		try {
			if (!this.#element.paused) {
				this.#element.pause();
			}
			if (this.#element.currentTime !== 0) {
				this.#element.currentTime = 0;
			}
		} catch {
			Logger.logInfo("Media pause prevented by browser");
		}
	}
}
