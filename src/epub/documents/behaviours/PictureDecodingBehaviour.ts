import { findAll } from "../../../core/dom/documentMembers.ts";
import { logFailure } from "../../../core/logging/logFailure.ts";
import { BackgroundWork } from "../../../engine/support/BackgroundWork.ts";
import type { IProcessedDocument } from "../preparation/IProcessedDocument.ts";
import type { IElementBehaviour } from "./ElementBehaviourRegistry.ts";

/**
 * Has the pictures of a page decoded while it waits beside the one on show. Browsers decode what they draw, and the turn to a
 * page of a comic would begin late.
 */
export class PictureDecodingBehaviour implements IElementBehaviour {
	readonly #root: Element;
	readonly #document: IProcessedDocument;
	#isWaiting = true;

	constructor(root: Element, document: IProcessedDocument) {
		this.#root = root;
		this.#document = document;
	}

	attach(): void {
		this.#decodePictures().catch(logFailure);
	}

	show(): void {
		this.#isWaiting = false;
	}

	detach(): void {
		this.#isWaiting = false;
	}

	async #decodePictures(): Promise<void> {
		const engine = this.#document.getReaderDocument().getReaderPublication().getReadingSystemEngine();
		const work = new BackgroundWork(engine);
		for (const picture of findAll(this.#root, "img, image")) {
			await work.rest();
			if (!this.#isWaiting) {
				return;
			}
			// What can't be decoded stays empty on the page as well.
			await (picture as HTMLImageElement).decode().catch(() => {});
		}
	}
}
