/*
 * Steps from one matrix to another on animation frames and hands each step to a callback. Playing
 * requests a frame, and each frame requests the next while the animation is still playing.
 * Reaching the duration or hiding the page delivers the exact target with the done flag set,
 * whereas an abort reports through its own callback.
 */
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
			document.addEventListener("visibilitychange", this);
			this.#requestFrame();
		}
	}

	abort(): void {
		if (this.#aborted) {
			return;
		}
		this.#aborted = true;
		this.#stop();
		this.#options.onAbort();
	}

	/** A hidden page gets no animation frames, and somebody may be waiting for the end. */
	handleEvent(): void {
		if (document.hidden && this.#playing) {
			this.#finish();
		}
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
		// The first frame has nothing to measure from and adds no time: with frames at 1000 and
		// 1050 and a duration of 200, easing receives 0 and then 0.25.
		if (this.#previousTime !== null) {
			this.#elapsedMs += time - this.#previousTime;
		}
		this.#previousTime = time;
		const { from, to, easing, durationMs, onFrame } = this.#options;
		// Checked before the division, so a duration of 0 ends on the first frame instead of
		// dividing by it.
		if (this.isAtEnd()) {
			this.#finish();
			return;
		}
		onFrame(between(from, to, easing(Math.max(0, this.#elapsedMs / durationMs))), false);
		// The callback may have aborted this animation.
		if (this.#playing) {
			this.#requestFrame();
		}
	}

	#finish(): void {
		// Stops first, so that a frame still pending can't call back after the one marked done.
		this.#stop();
		this.#options.onFrame(this.#options.to, true);
	}

	#stop(): void {
		this.#playing = false;
		document.removeEventListener("visibilitychange", this);
		if (this.#frameRequest !== null) {
			cancelAnimationFrame(this.#frameRequest);
			this.#frameRequest = null;
		}
	}
}

function between(from: TransformMatrix, to: TransformMatrix, share: number): TransformMatrix {
	const at = (start: number, end: number) => start + (end - start) * share;
	return new TransformMatrix(at(from.a, to.a), 0, 0, at(from.d, to.d), at(from.e, to.e), at(from.f, to.f));
}
