import type { IContentBlock, IContentBlockTree, IContentLocation, ITextLayout } from "./contracts/content.ts";
import type { IReaderDocument } from "./contracts/publication.ts";

/**
 * For documents without text that could be divided into blocks.
 * For embedders of the engine: the reader page doesn't use it.
 */
export class EmptyContentBlockTree implements IContentBlockTree {
	readonly #readerDocument: IReaderDocument;

	constructor(readerDocument: IReaderDocument) {
		this.#readerDocument = readerDocument;
	}

	/** Without texts, all places in the document are its start. */
	createTextLocation(): IContentLocation {
		return this.#readerDocument.getContentLocation();
	}

	destroy(): void {}

	async fetchTextLayout(): Promise<ITextLayout> {
		return { describe: () => ({ asides: [], isContinuation: false }) };
	}

	getContentBlockById(): null {
		return null;
	}

	getContentBlocks(): readonly IContentBlock[] {
		return [];
	}

	getReaderDocument(): IReaderDocument {
		return this.#readerDocument;
	}

	toSerializableData(): unknown[] {
		return [];
	}
}
