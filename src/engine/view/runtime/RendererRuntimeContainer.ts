import { BrowserDetector } from "../../../core/platform/BrowserDetector.ts";

/** A fade whose end the browser never tells is taken as done this long after it should be. */
const fadeGraceMs = 500;

const transitionEventNames = {
	standard: { start: "transitionstart", ends: ["transitionend", "transitioncancel"] },
	webkit: { start: "webkittransitionstart", ends: ["webkittransitionend", "webkittransitioncancel"] },
};

/** The element that one renderer runtime draws in. It starts transparent and fades in once. */
export class RendererRuntimeContainer {
	readonly element: HTMLElement;
	readonly #fadeMs = getFadeMs();
	#visible = false;
	#fade: Promise<void> | null = null;
	#endFade: () => void = () => {};

	constructor(hostElement: HTMLElement) {
		this.element = hostElement.ownerDocument.createElement("div");
		this.element.className = "lumestra-renderer-runtime-container";
		this.element.style.opacity = "0";
		this.element.style.transition = `opacity ${this.#fadeMs}ms`;
		hostElement.appendChild(this.element);
	}

	/** True from the start of the fade. */
	isVisible(): boolean {
		return this.#visible;
	}

	/** Settles when the container is opaque, or gone. */
	async fadeIn(): Promise<void> {
		if (!this.#visible) {
			this.#visible = true;
			this.#fade = this.#startFade();
		}
		await this.#fade;
	}

	destroy(): void {
		this.#endFade();
		this.element.remove();
	}

	#startFade(): Promise<void> {
		const { element } = this;
		return new Promise((resolve) => {
			const names = getTransitionEventNames(element);
			let guard: ReturnType<typeof setTimeout> | undefined;
			const armGuard = () => {
				clearTimeout(guard);
				guard = setTimeout(this.#endFade, this.#fadeMs + fadeGraceMs);
			};
			// Pages inside run transitions of their own, whose events bubble up to here.
			const onStart = (event: Event) => {
				if (event.target === element) {
					armGuard();
				}
			};
			const onEnd = (event: Event) => {
				if (event.target === element) {
					this.#endFade();
				}
			};
			this.#endFade = () => {
				clearTimeout(guard);
				if (names) {
					element.removeEventListener(names.start, onStart);
					for (const name of names.ends) {
						element.removeEventListener(name, onEnd);
					}
				}
				this.#fade = null;
				this.#endFade = () => {};
				resolve();
			};
			if (names) {
				element.addEventListener(names.start, onStart);
				for (const name of names.ends) {
					element.addEventListener(name, onEnd);
				}
			}
			armGuard();
			// Without a computed style at "0" the browser sees no change and runs no transition.
			void getComputedStyle(element).opacity;
			element.style.opacity = "1";
		});
	}
}

function getFadeMs(): number {
	if (BrowserDetector.isPlatform("tablet")) {
		return 390;
	}
	return BrowserDetector.isPlatform("mobile") ? 300 : 200;
}

function getTransitionEventNames(element: HTMLElement) {
	if ("ontransitionend" in element) {
		return transitionEventNames.standard;
	}
	return "onwebkittransitionend" in element ? transitionEventNames.webkit : null;
}
