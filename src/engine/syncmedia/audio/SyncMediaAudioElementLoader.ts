import { LumestraErrorType } from "../../../core/errors/LumestraError.ts";
import type { IResourceProvider } from "../../../core/io/resource.ts";
import { logFailure } from "../../../core/logging/logFailure.ts";
import { EngineError, EngineErrorType } from "../../EngineError.ts";
import { MediaSourceFactory, type MediaSourceUrl } from "../streaming/MediaSourceFactory.ts";
import type { AudioElementPool } from "./AudioElementPool.ts";
import { canPlayThrough, loadingEvents } from "./canPlayThrough.ts";

/** The start of a file may be off by this much before it is sought again. */
const startToleranceS = 1;

export interface AudioLoaderOptions {
	readonly enableBlobUrls: boolean | null;
	readonly enableMediaStreaming: boolean;
}

/** Keeps one playable audio element for each media object in use. */
export class SyncMediaAudioElementLoader {
	readonly #pool: AudioElementPool;
	readonly #factory: MediaSourceFactory;
	readonly #onElementFailed: (element: HTMLAudioElement, error: unknown) => void;
	readonly #loads = new Map<number, AudioElementLoad>();
	#isDestroyed = false;

	/** The function is told of elements that break after they were loaded. They are given up by then. */
	constructor(
		provider: IResourceProvider,
		{ enableBlobUrls, enableMediaStreaming }: AudioLoaderOptions,
		pool: AudioElementPool,
		onElementFailed: (element: HTMLAudioElement, error: unknown) => void,
	) {
		this.#pool = pool;
		this.#onElementFailed = onElementFailed;
		this.#factory = new MediaSourceFactory(provider, null, {
			enableBlobUrls,
			enableMediaStreaming,
			highPrecisionSeek: true,
			allowRemoteUrls: false,
		});
	}

	/** Null while it isn't loaded. */
	getElement(mediaObjectIndex: number): HTMLAudioElement | null {
		const load = this.#loads.get(mediaObjectIndex);
		return load?.isLoaded() ? load.element : null;
	}

	/** The time only says where a new element begins to read. */
	load(mediaObjectIndex: number, url: string, startMs: number): Promise<HTMLAudioElement> {
		if (this.#isDestroyed) {
			return Promise.reject(new EngineError(LumestraErrorType.ABORTED));
		}
		const known = this.#loads.get(mediaObjectIndex);
		if (known) {
			return known.promise;
		}
		const element = this.#pool.acquire();
		const source = this.#factory.createUrl(element, url);
		const load = new AudioElementLoad(element, source, startMs, (error) => {
			const wasLoaded = load.isLoaded();
			this.#drop(mediaObjectIndex, error);
			if (wasLoaded) {
				this.#onElementFailed(element, error);
			} else {
				logFailure(error);
			}
		});
		this.#loads.set(mediaObjectIndex, load);
		return load.promise;
	}

	/** Gives all other elements back. */
	keepOnly(mediaObjectIndexes: ReadonlySet<number>): void {
		for (const index of this.#loads.keys()) {
			if (!mediaObjectIndexes.has(index)) {
				this.#drop(index, new EngineError(LumestraErrorType.ABORTED));
			}
		}
	}

	destroy(): void {
		this.#isDestroyed = true;
		this.keepOnly(new Set());
		this.#factory.destroy();
	}

	#drop(mediaObjectIndex: number, reason: unknown): void {
		const load = this.#loads.get(mediaObjectIndex);
		if (load) {
			this.#loads.delete(mediaObjectIndex);
			load.end(reason);
			this.#factory.revokeUrl(load.source.mediaSourceId);
			this.#pool.release(load.element);
		}
	}
}

/** An element that is being loaded, and then in use. */
class AudioElementLoad {
	readonly element: HTMLAudioElement;
	readonly source: MediaSourceUrl;
	readonly promise: Promise<HTMLAudioElement>;
	readonly #startMs: number;
	readonly #onFailure: (error: unknown) => void;
	#resolve: (element: HTMLAudioElement) => void = () => {};
	#reject: (error: unknown) => void = () => {};
	#state: "loading" | "loaded" | "ended" = "loading";

	constructor(
		element: HTMLAudioElement,
		source: MediaSourceUrl,
		startMs: number,
		onFailure: (error: unknown) => void,
	) {
		this.element = element;
		this.source = source;
		this.#startMs = startMs;
		this.#onFailure = onFailure;
		this.promise = new Promise((resolve, reject) => {
			this.#resolve = resolve;
			this.#reject = reject;
		});
		source.urlPromise.then(this.#start).catch(this.#fail);
	}

	isLoaded(): boolean {
		return this.#state === "loaded";
	}

	/** A load that is still waited for fails at once: an element may have no more events to tell. */
	end(reason: unknown): void {
		this.#state = "ended";
		this.#stopWaiting();
		this.element.removeEventListener("error", this.#handleError);
		this.#reject(reason);
	}

	readonly #start = (url: string) => {
		if (this.#state === "ended") {
			return;
		}
		// Not earlier: events of what the element played last may still come, until it has a new source.
		for (const type of loadingEvents) {
			this.element.addEventListener(type, this.#checkReadiness);
		}
		this.element.addEventListener("abort", this.#handleError);
		this.element.addEventListener("error", this.#handleError);
		this.element.src = url;
		// Some platforms don't begin by themselves.
		this.element.load();
		this.element.currentTime = this.#startMs / 1000;
	};

	readonly #checkReadiness = () => {
		if (!canPlayThrough(this.element)) {
			return;
		}
		this.#state = "loaded";
		this.#stopWaiting();
		if (Math.abs(this.element.currentTime - this.#startMs / 1000) > startToleranceS) {
			this.element.currentTime = this.#startMs / 1000;
		}
		this.#resolve(this.element);
	};

	readonly #handleError = () => {
		const { error } = this.element;
		this.#fail(
			new EngineError(
				EngineErrorType.SYNC_MEDIA_AUDIO_ELEMENT_ERROR,
				error ? `Code: ${error.code}, Message: ${error.message}` : "No error msg available.",
			),
		);
	};

	readonly #fail = (error: unknown) => {
		if (this.#state !== "ended") {
			this.#onFailure(error);
		}
	};

	#stopWaiting(): void {
		for (const type of loadingEvents) {
			this.element.removeEventListener(type, this.#checkReadiness);
		}
		this.element.removeEventListener("abort", this.#handleError);
	}
}
