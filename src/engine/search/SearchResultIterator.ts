import type { SearchHit } from "./searchTypes.ts";

/** The hits of one execution of a query, found as they are asked for. */
export class SearchResultIterator implements AsyncIterableIterator<SearchHit, void> {
	/** Null after the last one: even a finished search holds on to its books. */
	#hits: AsyncIterator<SearchHit, void> | null;
	/** Each call goes on where the one before it ended. */
	#lastCall: Promise<unknown> = Promise.resolve();

	constructor(hits: AsyncIterator<SearchHit, void>) {
		this.#hits = hits;
	}

	[Symbol.asyncIterator](): this {
		return this;
	}

	next(): Promise<IteratorResult<SearchHit, void>> {
		return this.#queue(() => this.#findNext());
	}

	/** Fewer when no more remain. */
	take(amount: number): Promise<SearchHit[]> {
		return this.#queue(async () => {
			const taken: SearchHit[] = [];
			while (taken.length < amount) {
				const result = await this.#findNext();
				if (result.done) {
					break;
				}
				taken.push(result.value);
			}
			return taken;
		});
	}

	takeRemaining(): Promise<SearchHit[]> {
		return this.take(Number.POSITIVE_INFINITY);
	}

	async #findNext(): Promise<IteratorResult<SearchHit, void>> {
		const result = await this.#hits?.next();
		if (result && !result.done) {
			return result;
		}
		this.#hits = null;
		return { done: true, value: undefined };
	}

	#queue<T>(call: () => Promise<T>): Promise<T> {
		const result = this.#lastCall.then(call);
		// Without its hits, which hold on to their book.
		this.#lastCall = result.then(
			() => {},
			() => {},
		);
		return result;
	}
}
