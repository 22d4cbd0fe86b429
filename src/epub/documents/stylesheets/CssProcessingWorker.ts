import { createObjectUrl, revokeObjectUrl } from "../../../core/platform/objectUrls.ts";
import script from "../worker/main.ts?script";

/** The running stylesheet worker with the object URL that it was started from. */
export class CssProcessingWorker {
	readonly worker: Worker;
	readonly #scriptUrl = createObjectUrl(new Blob([script], { type: "text/javascript" }));

	constructor() {
		try {
			this.worker = new Worker(this.#scriptUrl);
		} catch (error) {
			revokeObjectUrl(this.#scriptUrl);
			throw error;
		}
	}

	terminate(): void {
		this.worker.terminate();
		revokeObjectUrl(this.#scriptUrl);
	}
}
