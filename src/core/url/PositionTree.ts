/**
 * A set of positions below a given size that counts and finds its members in logarithmic time
 * (a binary indexed tree).
 */
export class PositionTree {
	readonly #sums: Uint32Array;

	constructor(size: number, isFull: boolean) {
		this.#sums = new Uint32Array(size + 1);
		if (isFull) {
			for (let index = 1; index <= size; index++) {
				this.#sums[index] = index & -index;
			}
		}
	}

	add(position: number): void {
		this.#change(position, 1);
	}

	/** How many members lie before the position. */
	countBefore(position: number): number {
		let count = 0;
		for (let index = position; index > 0; index -= index & -index) {
			count += this.#sums[index] ?? 0;
		}
		return count;
	}

	/** Removes the member that has `count` others before it and returns it. */
	takeAfter(count: number): number {
		let position = 0;
		let rest = count;
		for (let step = 2 ** Math.floor(Math.log2(this.#sums.length)); step >= 1; step /= 2) {
			const sum = this.#sums[position + step];
			if (sum !== undefined && sum <= rest) {
				position += step;
				rest -= sum;
			}
		}
		this.#change(position, -1);
		return position;
	}

	#change(position: number, difference: number): void {
		for (let index = position + 1; index < this.#sums.length; index += index & -index) {
			this.#sums[index] = (this.#sums[index] ?? 0) + difference;
		}
	}
}
