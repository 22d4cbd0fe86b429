interface ScreenPosition {
	readonly screenX: number;
	readonly screenY: number;
}

/**
 * What a finger has done, for everything that follows it. In CSS pixels of the screen: client positions inside a page
 * change when the page moves.
 */
export interface Drag {
	/** Way from the start. */
	readonly x: number;
	readonly y: number;
	/** Way per event, smoothed. Its sign tells a finger that goes on from one that moves back. */
	readonly velocityX: number;
	readonly velocityY: number;
	/** Distance of the start from the left edge of the reader page. */
	readonly startX: number;
	/** So far may the finger stray before anything follows it. */
	readonly slack: number;
}

const smoothing = 0.75;

/** The part of a way that is left without its first pixels, on whichever side of the start it leads to. */
export function withoutSlack(way: number, slack: number): number {
	return Math.sign(way) * Math.max(0, Math.abs(way) - slack);
}

/** Measures the way of one finger from where it went down. */
export class DragMeter {
	readonly pointerId: number;
	readonly #slack: number;
	readonly #pressX: number;
	readonly #press: ScreenPosition;
	#start: ScreenPosition;
	#last: ScreenPosition;
	#velocityX = 0;
	#velocityY = 0;

	constructor(
		press: ScreenPosition & { readonly clientX: number; readonly pointerId: number },
		slack: number,
	) {
		this.pointerId = press.pointerId;
		this.#slack = slack;
		this.#pressX = press.clientX;
		this.#press = press;
		this.#start = press;
		this.#last = press;
	}

	move(position: ScreenPosition): void {
		const { screenX, screenY } = this.#last;
		this.#velocityX = smoothing * this.#velocityX + (1 - smoothing) * (position.screenX - screenX);
		this.#velocityY = smoothing * this.#velocityY + (1 - smoothing) * (position.screenY - screenY);
		this.#last = position;
	}

	/** Pages that could not follow the finger until now do so from where it is. */
	restart(): void {
		this.#start = this.#last;
	}

	hasRestarted(): boolean {
		return this.#start !== this.#press;
	}

	/** Since the last restart. */
	getDrag(): Drag {
		return this.#measureFrom(this.#start);
	}

	getWholeDrag(): Drag {
		return this.#measureFrom(this.#press);
	}

	#measureFrom({ screenX, screenY }: ScreenPosition): Drag {
		return {
			x: this.#last.screenX - screenX,
			y: this.#last.screenY - screenY,
			velocityX: this.#velocityX,
			velocityY: this.#velocityY,
			startX: this.#pressX + screenX - this.#press.screenX,
			slack: this.#slack,
		};
	}
}
