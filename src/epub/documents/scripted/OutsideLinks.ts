/** As long as browsers let a page act on a tap. */
const inputLifetimeMs = 5000;
/** A double tap opens one link. */
const intervalMs = 500;
/** A click that comes so soon after a pointer or a key belongs to the same tap. */
const clickDelayMs = 1000;

/** For all documents: the reader's tap counts once, whichever of them makes use of it. */
let lastFollowed = Number.NEGATIVE_INFINITY;

/**
 * Whether a scripted document may lead out of the book. Its scripts forge clicks and could ask thousands of times after one
 * tap, so each tap opens one link at most.
 */
export class OutsideLinks {
	#lastTap = Number.NEGATIVE_INFINITY;
	#lastToldInput = Number.NEGATIVE_INFINITY;

	/** A tap or a key that the reader's own script saw. Screen readers only click. */
	noteTap(isClick: boolean): void {
		const now = performance.now();
		if (now - lastFollowed >= intervalMs && (!isClick || now - this.#lastTap > clickDelayMs)) {
			this.#lastTap = now;
		}
	}

	/** What the document says of a tap or a key, also of those in frames inside it. Its scripts could make that up. */
	noteToldInput(isTrusted: unknown): void {
		if (isTrusted === true) {
			this.#lastToldInput = performance.now();
		}
	}

	mayFollow(): boolean {
		const now = performance.now();
		const { userActivation } = navigator as { userActivation?: { readonly isActive: boolean } };
		const isRecent = (time: number) => now - time < inputLifetimeMs;
		const isTapped =
			this.#lastTap > lastFollowed && isRecent(this.#lastTap) && userActivation?.isActive !== false;
		// Nobody vouches for taps in frames inside the document. The browser knows of some tap, but not whether it has opened a
		// link already: so the last link must be long ago.
		const isToldAndActive =
			isRecent(this.#lastToldInput) && !isRecent(lastFollowed) && userActivation?.isActive === true;
		if (!isTapped && !isToldAndActive) {
			return false;
		}
		lastFollowed = now;
		return true;
	}
}
