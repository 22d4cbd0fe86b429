const movingClass = "lumestra-renderer-paginated--moving";
const mouseTypes = ["mousedown", "mousemove", "mouseup"] as const;

/**
 * Lets touches through the frames of pages that move, so that the reader page hears them itself. Chromium loses a tap
 * on the last pixel of a frame that ends at half a pixel, and pages come to rest slowly, just where the thumb taps.
 */
export class MovingFrames {
	readonly #element: HTMLElement;
	#areMoving = false;
	/** A mouse button that went down on the reader page must also come up there, or there is no click. */
	#isPressed = false;

	constructor(rendererElement: HTMLElement) {
		this.#element = rendererElement;
	}

	start(): void {
		this.#areMoving = true;
		this.#update();
	}

	stop(): void {
		this.#areMoving = false;
		this.#update();
	}

	handleEvent({ buttons }: MouseEvent): void {
		this.#isPressed = buttons !== 0;
		this.#update();
	}

	destroy(): void {
		this.#isPressed = false;
		this.stop();
	}

	#update(): void {
		const lettingThrough = this.#areMoving || this.#isPressed;
		this.#element.classList.toggle(movingClass, lettingThrough);
		for (const type of mouseTypes) {
			if (lettingThrough) {
				window.addEventListener(type, this, true);
			} else {
				window.removeEventListener(type, this, true);
			}
		}
	}
}
