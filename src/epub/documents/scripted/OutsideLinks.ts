/** As long as browsers let a page act on a tap. */
const inputLifetimeMs = 5000;
/** A double tap opens one link. */
const intervalMs = 500;
/** A click that comes so soon after a pointer or a key belongs to the same tap. */
const clickDelayMs = 1000;

/** For all documents: the reader's tap counts once, whichever of them makes use of it. */
let lastFollowed = Number.NEGATIVE_INFINITY;
let endOfRest = Number.NEGATIVE_INFINITY;

/**
 * Whether a scripted document may lead out of the book. Its scripts forge clicks and could ask thousands of times after one
 * tap, so each tap opens one link.
 */
export class OutsideLinks {
	#lastTap = Number.NEGATIVE_INFINITY;

	/** A tap or a key that the reader's own script saw. Screen readers only click. */
	noteTap(isClick: boolean): void {
		const now = performance.now();
		if (now >= endOfRest && (!isClick || now - this.#lastTap > clickDelayMs)) {
			this.#lastTap = now;
		}
	}

	mayFollow(): boolean {
		const now = performance.now();
		const { userActivation } = navigator as { userActivation?: { readonly isActive: boolean } };
		if (now < endOfRest || userActivation?.isActive === false) {
			return false;
		}
		const isTapped = this.#lastTap > lastFollowed && now - this.#lastTap < inputLifetimeMs;
		// Taps in frames inside the document aren't told, but browsers know of them. They don't say which one is new.
		if (!isTapped && !(userActivation && now - lastFollowed >= inputLifetimeMs)) {
			return false;
		}
		lastFollowed = now;
		endOfRest = now + (isTapped ? intervalMs : inputLifetimeMs);
		return true;
	}
}
