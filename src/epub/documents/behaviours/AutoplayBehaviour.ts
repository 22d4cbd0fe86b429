/*
 * Restarts marked media from the beginning on show, and on hide pauses and rewinds the element
 * whether or not it is marked.
 */
import { getAttribute } from "../../../core/dom/documentMembers.ts";
import { Logger } from "../../../core/logging/Logger.ts";
import type { IElementBehaviour } from "./ElementBehaviourRegistry.ts";

/** Plays what shall begin by itself when the page is shown, and silences everything when it is hidden. */
export class AutoplayBehaviour implements IElementBehaviour {
	readonly #element: HTMLMediaElement;
	readonly #isAutoplay: boolean;

	constructor(element: HTMLMediaElement) {
		this.#element = element;
		this.#isAutoplay = getAttribute(element, "data-lumestra-autoplay") !== null;
	}

	show(): void {
		if (!this.#isAutoplay) {
			return;
		}
		try {
			this.#element.currentTime = 0;
			// A refused start arrives as a rejected promise, which the surrounding try can't catch
			// because nothing awaits it.
			this.#element.play().catch((reason: unknown) => Logger.logWarning(reason));
		} catch {
			Logger.logInfo("Auto-play prevented by browser");
		}
	}

	hide(): void {
		try {
			if (!this.#element.paused) {
				this.#element.pause();
			}
			// Assigning the position starts a seek even to the same place, so media already at the
			// start is left alone.
			if (this.#element.currentTime !== 0) {
				this.#element.currentTime = 0;
			}
		} catch {
			Logger.logInfo("Media pause prevented by browser");
		}
	}
}
