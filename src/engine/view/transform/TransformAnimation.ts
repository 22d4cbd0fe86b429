import type { EasingFunction } from "./cubicBezierEasing.ts";
import { TransformMatrix } from "./TransformMatrix.ts";

export interface TransformAnimationOptions {
	from: TransformMatrix;
	to: TransformMatrix;
	easing: EasingFunction;
	durationMs: number;
	onFrame: (matrix: TransformMatrix, done: boolean) => void;
	onAbort: () => void;
}

/** Moves from one transform to another, one step each animation frame. */
export class TransformAnimation {
	readonly #options: TransformAnimationOptions;
	#elapsedMs = 0;
	#previousTime: number | null = null;
	#frameRequest: number | null = null;
	#playing = false;
	#aborted = false;

	constructor(options: TransformAnimationOptions) {
		this.#options = options;
	}

	play(): void {
		if (!this.#playing && !this.#aborted) {
			this.#playing = true;
			this.#requestFrame();
		}
	}

	abort(): void {
		if (this.#aborted) {
			return;
		}
		this.#aborted = true;
		this.#playing = false;
		if (this.#frameRequest !== null) {
			cancelAnimationFrame(this.#frameRequest);
			this.#frameRequest = null;
		}
		this.#options.onAbort();
	}

	isAtEnd(): boolean {
		return this.#elapsedMs >= this.#options.durationMs;
	}

	#requestFrame(): void {
		this.#frameRequest = requestAnimationFrame((time) => this.#showFrame(time));
	}

	#showFrame(time: number): void {
		this.#frameRequest = null;
		if (this.#aborted) {
			return;
		}
		if (this.#previousTime !== null) {
			this.#elapsedMs += time - this.#previousTime;
		}
		this.#previousTime = time;
		const { from, to, easing, durationMs, onFrame } = this.#options;
		if (this.isAtEnd()) {
			this.#playing = false;
			onFrame(to, true);
			return;
		}
		onFrame(between(from, to, easing(Math.max(0, this.#elapsedMs / durationMs))), false);
		// The callback may have aborted this animation.
		if (this.#playing) {
			this.#requestFrame();
		}
	}
}

function between(from: TransformMatrix, to: TransformMatrix, share: number): TransformMatrix {
	const at = (start: number, end: number) => start + (end - start) * share;
	return new TransformMatrix(at(from.a, to.a), 0, 0, at(from.d, to.d), at(from.e, to.e), at(from.f, to.f));
}
