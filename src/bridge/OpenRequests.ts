import { getOrCreate } from "../core/collections/getOrCreate.ts";
import { unlessAborted } from "./unlessAborted.ts";

/** Ends the requests to a book when it is closed. What is still asked of a PDF then would never be answered. */
export class OpenRequests<Book> {
	readonly #closings = new Map<Book, AbortController>();

	/** Fails with "ABORTED" when the book is closed before the answer is there. */
	run<Answer>(book: Book, request: () => Promise<Answer>): Promise<Answer> {
		const closing = getOrCreate(this.#closings, book, () => new AbortController());
		return unlessAborted(closing.signal, request);
	}

	end(book: Book): void {
		this.#closings.get(book)?.abort();
		this.#closings.delete(book);
	}
}
