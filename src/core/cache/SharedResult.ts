import { LumestraErrorType } from "../errors/LumestraError.ts";
import type { IResourceMetadata } from "../io/resource.ts";
import { ResourceCacheError } from "./ResourceCacheError.ts";

export interface CachedResource<T> {
	data: T;
	metadata: IResourceMetadata;
}

interface Deferred<T> {
	resolve(value: T): void;
	reject(reason: unknown): void;
}

/** One form of one resource, made once for everybody who asks, and dropped when nobody holds it any more. */
export class SharedResult<T> {
	readonly key: string;
	readonly holders = new Set<object>();
	readonly promise: Promise<CachedResource<T>>;
	/** Another result that this one was made from, and holds. */
	source: SharedResult<unknown> | null = null;
	#deferred: Deferred<CachedResource<T>> = { resolve: () => {}, reject: () => {} };
	#cleanUp: (() => void) | null = null;
	#isAbandoned = false;

	constructor(key: string) {
		this.key = key;
		this.promise = new Promise((resolve, reject) => {
			this.#deferred = { resolve, reject };
		});
	}

	settleWith(resource: Promise<CachedResource<T>>): void {
		resource.then(
			(value) => this.#deferred.resolve(value),
			(reason) => this.#deferred.reject(reason),
		);
	}

	/** What to undo when the result is abandoned: at once when that has happened already. */
	setCleanUp(cleanUp: (() => void) | null): void {
		this.#cleanUp = cleanUp;
		if (this.#isAbandoned) {
			cleanUp?.();
		}
	}

	/** Whoever still waits fails at once; a body on its way is given up. */
	abandon(): void {
		this.#isAbandoned = true;
		this.#deferred.reject(new ResourceCacheError(LumestraErrorType.ABORTED));
		this.#cleanUp?.();
	}

	isAbandoned(): boolean {
		return this.#isAbandoned;
	}
}
