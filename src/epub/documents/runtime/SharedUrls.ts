import { IframeRuntimeError } from "./IframeRuntimeError.ts";

/** Makes a URL from a source. It may end early when nobody wants it any more. */
export type LoadUrl = (source: string, isWanted: () => boolean) => Promise<string>;

interface UrlEntry {
	uses: number;
	url: string | null;
	readonly promise: Promise<string>;
}

/** Loads each source once, however many elements show it. What was loaded stays. */
export class SharedUrls {
	readonly #load: LoadUrl;
	readonly #entries = new Map<string, UrlEntry>();

	constructor(load: LoadUrl) {
		this.#load = load;
	}

	/** Null while it isn't there. */
	getLoaded(source: string): string | null {
		return this.#entries.get(source)?.url ?? null;
	}

	/** Fails with an aborted error when it was released before it came. */
	acquire(source: string): Promise<string> {
		const entry = this.#entries.get(source) ?? this.#start(source);
		entry.uses++;
		return entry.promise;
	}

	/** To call once for each `acquire`. */
	release(source: string): void {
		const entry = this.#entries.get(source);
		if (entry && --entry.uses <= 0 && entry.url === null) {
			this.#entries.delete(source);
		}
	}

	#start(source: string): UrlEntry {
		const isWanted = () => this.#entries.get(source) === entry;
		const promise = this.#load(source, isWanted).then(
			(url) => {
				if (!isWanted()) {
					throw IframeRuntimeError.createAborted();
				}
				entry.url = url;
				return url;
			},
			(error: unknown) => {
				// The next one tries again.
				if (isWanted()) {
					this.#entries.delete(source);
				}
				throw error;
			},
		);
		const entry: UrlEntry = { uses: 0, url: null, promise };
		this.#entries.set(source, entry);
		return entry;
	}
}
