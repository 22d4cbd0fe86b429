import { LumestraErrorType } from "../../../core/errors/LumestraError.ts";
import { EngineError } from "../../EngineError.ts";

/** Everything that was made for one media source id, and is released with it. */
export class MediaSourceHold {
	readonly #releases = new Set<() => void>();
	#isReleased = false;

	/**
	 * Throws when the id was revoked meanwhile; what was to be kept is then released at once.
	 * The answer ends the hold without releasing anything.
	 */
	keep(release: () => void): () => void {
		if (this.#isReleased) {
			release();
			this.checkUsable();
		}
		this.#releases.add(release);
		return () => this.#releases.delete(release);
	}

	isReleased(): boolean {
		return this.#isReleased;
	}

	checkUsable(): void {
		if (this.#isReleased) {
			throw new EngineError(LumestraErrorType.ABORTED);
		}
	}

	release(): void {
		this.#isReleased = true;
		for (const release of this.#releases) {
			this.#releases.delete(release);
			release();
		}
	}
}
