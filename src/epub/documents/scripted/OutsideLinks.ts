/** As long as browsers let a page act on a tap. */
const inputLifetimeMs = 5000;
/** A script can ask thousands of times after one tap, and the host opens what it is told. */
const intervalMs = 500;

/** Whether a scripted document may lead out of the book: only when the reader tapped, for its scripts forge clicks. */
export class OutsideLinks {
	#lastInput = Number.NEGATIVE_INFINITY;
	#lastFollowed = Number.NEGATIVE_INFINITY;

	/** A tap or a key that the document told of. */
	noteInput(isTrusted: unknown): void {
		if (isTrusted === true) {
			this.#lastInput = performance.now();
		}
	}

	mayFollow(): boolean {
		const now = performance.now();
		// Scripts can also tell of taps in the document's name, but never make the browser believe in one.
		const { userActivation } = navigator as { userActivation?: { readonly isActive: boolean } };
		const isTapped = now - this.#lastInput < inputLifetimeMs && userActivation?.isActive !== false;
		if (!isTapped || now - this.#lastFollowed < intervalMs) {
			return false;
		}
		this.#lastFollowed = now;
		return true;
	}
}
