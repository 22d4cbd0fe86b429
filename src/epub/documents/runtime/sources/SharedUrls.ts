import { IframeRuntimeError } from "../IframeRuntimeError.ts";

/** Makes a URL from a source. It may end early when nobody wants it any more. */
export type LoadUrl = (source: string, isWanted: () => boolean) => Promise<string>;

/** What one element has of a URL that others may use, too. */
export interface UrlUse {
	readonly source: string;
	/** Fails with an aborted error when nobody waited for it any more. */
	readonly loading: Promise<string>;
	/** The URL may go on serving others. */
	release(): void;
}

interface UrlEntry {
	uses: number;
	url: string | null;
	readonly loading: Promise<string>;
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

	use(source: string): UrlUse {
		const entry = this.#entries.get(source) ?? this.#start(source);
		entry.uses++;
		return {
			source,
			loading: entry.loading,
			release: () => {
				entry.uses--;
				if (entry.uses === 0 && entry.url === null) {
					this.#drop(source, entry);
				}
			},
		};
	}

	#start(source: string): UrlEntry {
		const isWanted = () => this.#entries.get(source) === entry;
		const loading = this.#load(source, isWanted).then(
			(url) => {
				if (!isWanted()) {
					throw IframeRuntimeError.createAborted();
				}
				entry.url = url;
				return url;
			},
			(error: unknown) => {
				// The next one tries again.
				this.#drop(source, entry);
				throw error;
			},
		);
		const entry: UrlEntry = { uses: 0, url: null, loading };
		this.#entries.set(source, entry);
		return entry;
	}

	#drop(source: string, entry: UrlEntry): void {
		if (this.#entries.get(source) === entry) {
			this.#entries.delete(source);
		}
	}
}
