/** Hides the renderer element while a jump replaces its pages, and lets it appear again. */
export class JumpFade {
	readonly #element: HTMLElement;
	readonly #durationMs: number;
	readonly #disabled: boolean;
	#endFade: () => void = () => {};

	constructor(element: HTMLElement, durationMs: number, disabled: boolean) {
		this.#element = element;
		this.#durationMs = durationMs;
		this.#disabled = disabled;
		if (!disabled) {
			element.style.transitionProperty = "opacity";
		}
	}

	hide(): void {
		this.#setOpacity("0", 0);
	}

	show(): void {
		this.#setOpacity("1", 0);
	}

	/** Settles a frame after the end, when the last change was drawn. */
	fadeIn(): Promise<void> {
		if (this.#disabled) {
			this.show();
			return Promise.resolve();
		}
		this.#setOpacity("1", this.#durationMs);
		return new Promise((resolve) => {
			const timer = setTimeout(() => this.#endFade(), this.#durationMs + 16);
			this.#endFade = () => {
				clearTimeout(timer);
				this.#endFade = () => {};
				resolve();
			};
		});
	}

	destroy(): void {
		this.#endFade();
	}

	#setOpacity(opacity: string, durationMs: number): void {
		this.#endFade();
		if (!this.#disabled) {
			this.#element.style.transitionDuration = `${durationMs}ms`;
		}
		this.#element.style.opacity = opacity;
	}
}
