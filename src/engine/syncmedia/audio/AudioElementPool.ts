import { BrowserDetector } from "../../../core/platform/BrowserDetector.ts";

const poolSize = 10;
const firstInteractionTypes = ["pointerdown", "touchstart"];

/**
 * The engine's audio elements. Mobile web views let an element sound without a touch only if it was loaded during
 * one, so elements are kept and used again.
 */
export class AudioElementPool {
	readonly #elements: HTMLAudioElement[] = [];
	readonly #isUsable = !BrowserDetector.isRenderingEngine("EdgeHTML");
	#isFilled = false;
	#isDestroyed = false;

	/** Some platforms want elements that are made during the first touch, too. */
	constructor(prepareOnFirstInteraction: boolean) {
		if (!this.#isUsable) {
			return;
		}
		if (!prepareOnFirstInteraction) {
			this.#fill();
		}
		for (const type of firstInteractionTypes) {
			window.addEventListener(type, this.#prepare, true);
		}
	}

	acquire(): HTMLAudioElement {
		return this.#elements.pop() ?? createAudioElement();
	}

	/** Its user must have stopped listening to it. */
	release(element: HTMLAudioElement): void {
		if (!this.#isUsable) {
			return;
		}
		element.pause();
		element.src = "";
		element.currentTime = 0;
		element.playbackRate = 1;
		element.volume = 1;
		element.muted = false;
		if (!this.#isDestroyed && !this.#elements.includes(element)) {
			this.#elements.push(element);
		}
	}

	destroy(): void {
		this.#isDestroyed = true;
		this.#stopListening();
		this.#elements.length = 0;
	}

	readonly #prepare = () => {
		this.#stopListening();
		this.#fill();
		for (const element of this.#elements) {
			element.load();
		}
	};

	#fill(): void {
		if (!this.#isFilled) {
			this.#isFilled = true;
			this.#elements.push(...Array.from({ length: poolSize }, createAudioElement));
		}
	}

	#stopListening(): void {
		for (const type of firstInteractionTypes) {
			window.removeEventListener(type, this.#prepare, true);
		}
	}
}

function createAudioElement(): HTMLAudioElement {
	const element = document.createElement("audio");
	// Else some browsers read no more than the head of a file until it is played.
	element.preload = "auto";
	return element;
}
