import type { IPostMessageFrame } from "./PostMessageFrame.ts";

/** How long a missing frame holds back the later ones. */
const maxWaitMs = 2000;
/** How many it holds back at most. The peer may be a book's script that makes up numbers. */
const maxHeldFrames = 1000;

/**
 * Hands frames on in the order of their numbers. A frame that comes too early is held until the ones before
 * it have arrived, or until it has waited long enough.
 */
export class OrderedFrameBuffer {
	readonly #deliver: (frame: IPostMessageFrame) => void;
	#expectedNumber = 1;
	#held: IPostMessageFrame[] = [];
	#timer: ReturnType<typeof setTimeout> | null = null;

	/** `deliver` must not throw. */
	constructor(deliver: (frame: IPostMessageFrame) => void) {
		this.#deliver = deliver;
	}

	setExpectedNumber(number: number): void {
		this.#expectedNumber = number;
	}

	add(frame: IPostMessageFrame): void {
		if (frame.msgId === this.#expectedNumber) {
			this.#expectedNumber++;
			this.#deliver(frame);
			if (this.#held.length > 0) {
				this.#flush(false);
			}
			return;
		}
		if (this.#timer === null) {
			// Once for each gap: the log goes to the host app, message by message.
			console.log(`Incoming out of order message: ${frame.msgId}, expected: ${this.#expectedNumber}`);
			this.#timer = setTimeout(() => {
				this.#timer = null;
				this.#flush(true);
			}, maxWaitMs);
		}
		const later = this.#held.findIndex((held) => held.msgId > frame.msgId);
		this.#held.splice(later < 0 ? this.#held.length : later, 0, frame);
		if (this.#held.length > maxHeldFrames) {
			this.#flush(true);
		}
	}

	clear(): void {
		this.#held = [];
		this.#stopTimer();
	}

	#flush(acceptGaps: boolean): void {
		let next = this.#held[0];
		while (next && (acceptGaps || next.msgId === this.#expectedNumber)) {
			this.#held.shift();
			this.#expectedNumber = next.msgId + 1;
			this.#deliver(next);
			next = this.#held[0];
		}
		if (!next) {
			this.#stopTimer();
		}
	}

	#stopTimer(): void {
		if (this.#timer !== null) {
			clearTimeout(this.#timer);
			this.#timer = null;
		}
	}
}
