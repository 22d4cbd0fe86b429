/** Longer than the moment between leaving one rectangle of an annotation and entering the next. */
const leaveDelayMs = 17;

/** Whether a pointer is on an annotation, on whichever of its elements. */
export class PointerPresence {
	/** An element stands here once for each pointer on it. */
	#entered: Node[] = [];
	#isInside = false;

	/** Answers whether the pointer comes from outside. */
	enter(element: Node): boolean {
		const comesFromOutside = !this.#isInside;
		this.#isInside = true;
		this.#entered.push(element);
		return comesFromOutside;
	}

	/** Calls back once the pointer has been outside for a moment. */
	leave(element: Node, onLeft: () => void): void {
		const index = this.#entered.indexOf(element);
		if (index < 0) {
			return;
		}
		this.#entered.splice(index, 1);
		if (this.#entered.length === 0) {
			setTimeout(() => {
				if (this.#isInside && this.#entered.length === 0) {
					this.#isInside = false;
					onLeft();
				}
			}, leaveDelayMs);
		}
	}

	/** For elements that are taken away: no event tells that the pointer has left them. */
	forget(container: Node): void {
		const remaining = this.#entered.filter((element) => !container.contains(element));
		if (remaining.length < this.#entered.length) {
			this.#entered = remaining;
			this.#isInside = remaining.length > 0;
		}
	}
}
