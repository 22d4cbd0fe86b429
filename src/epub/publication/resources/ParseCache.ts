/*
 * Keeps promises of parsed documents, so that requests made during a parse or shortly after it
 * share one fetch and one result. A miss stores the new promise at once, and the entry gets its
 * real size when the parse is done or goes away when it fails. Callers that hold an entry must
 * release it again. After destruction new requests are rejected.
 */
import type { EpubContentDocument } from "../../../containers/epub/EpubContentDocument.ts";
import { ExpiringLruCache } from "../../../core/collections/ExpiringLruCache.ts";
import { LumestraErrorType } from "../../../core/errors/LumestraError.ts";
import type { IResourceMetadata, IResourceProvider } from "../../../core/io/resource.ts";
import { restAfterLongWork } from "../../../core/tasks/restAfterLongWork.ts";
import { EpubFormatAdapterError } from "../../documents/EpubFormatAdapterError.ts";

export type ParseText<Result> = (
	text: string,
	contentDocument: EpubContentDocument,
	metadata: IResourceMetadata,
) => Result;

/** Sizes are lengths of the documents' texts. */
const cacheLimits = {
	// The young ones stay, however many: with ten seconds a search held hundreds of megabytes of a manual.
	entryLifetimeMs: 1_000,
	maximumEntrySize: Number.MAX_SAFE_INTEGER,
	maximumTotalSize: 1_000_000,
	minimumEntries: 6,
};

/** Fetches and parses each document once for all who ask at about the same time. */
export class ParseCache<Result> {
	readonly #provider: IResourceProvider;
	readonly #parse: ParseText<Result>;
	readonly #parses = new ExpiringLruCache<EpubContentDocument, Promise<Result>>(cacheLimits);
	#destroyed = false;

	constructor(provider: IResourceProvider, parse: ParseText<Result>) {
		this.#provider = provider;
		this.#parse = parse;
	}

	fetch(contentDocument: EpubContentDocument, hold: boolean): Promise<Result> {
		if (this.#destroyed) {
			return Promise.reject(new EpubFormatAdapterError(LumestraErrorType.ABORTED));
		}
		const cached = hold ? this.#parses.hold(contentDocument) : this.#parses.get(contentDocument);
		if (cached) {
			return cached;
		}
		const text = this.#fetchText(contentDocument);
		const result = text.then(async ([body, metadata]) => {
			// Taken after the text has arrived, so waiting for the fetch doesn't count as work.
			const start = performance.now();
			const parsed = this.#parse(body, contentDocument, metadata);
			await restAfterLongWork(start);
			return parsed;
		});
		// Stored before the text is there, so that a second request finds the promise instead of
		// starting another fetch. The length isn't known yet, hence the size 0.
		if (hold) {
			this.#parses.holdAndSet(contentDocument, result, 0);
		} else {
			this.#parses.set(contentDocument, result, 0);
		}
		Promise.all([text, result]).then(
			([[body]]) => {
				if (this.#isCurrent(contentDocument, result)) {
					// A text of 300,000 characters now counts as 300,000 of the 1,000,000 in
					// total.
					this.#parses.set(contentDocument, result, body.length);
				}
			},
			() => {
				// The next request tries again.
				if (this.#isCurrent(contentDocument, result)) {
					this.#parses.remove(contentDocument);
				}
			},
		);
		return result;
	}

	/** Answers how many holds remain. */
	release(contentDocument: EpubContentDocument): number {
		return this.#parses.release(contentDocument);
	}

	isHeld(contentDocument: EpubContentDocument): boolean {
		return this.#parses.isHeld(contentDocument);
	}

	destroy(): void {
		// Requests under way still settle for their callers, but find their entry gone and don't
		// put it back.
		this.#destroyed = true;
		this.#parses.clear();
	}

	async #fetchText(contentDocument: EpubContentDocument): Promise<[string, IResourceMetadata]> {
		const mediaType = contentDocument.getMediaType();
		const options = mediaType ? { accept: [mediaType] } : undefined;
		const response = await this.#provider.fetch(contentDocument.getContentUrl(), options);
		return [await response.asText(), response.getMetadata()];
	}

	/**
	 * While a request ran, its entry may have expired or been replaced by a newer one. Comparing
	 * the promises keeps the old request from resizing or removing what isn't its own.
	 */
	#isCurrent(contentDocument: EpubContentDocument, result: Promise<Result>): boolean {
		return this.#parses.get(contentDocument) === result;
	}
}
