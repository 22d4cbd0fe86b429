/**
 * Carries one search match, with the text around it, from the code that finds it to the code that
 * serializes it. The constructor takes the fields over by reference, and toJSON() asks the
 * location and the blocks for their own plain form. The two small interfaces demand just the
 * method that toJSON() calls, so the class is not tied to a concrete location or block type.
 */
interface WithJson {
	toJSON(): unknown;
}

interface WithSerializableData {
	toSerializableData(): unknown;
}

export interface SearchResultItemFields<Location, Block> {
	contentLocation: Location;
	/** Only when the query asked for them. */
	contentBlocks?: readonly Block[] | undefined;
	matchingText: string;
	textBefore: string;
	textAfter: string;
	readerDocumentIndexInSpine: number;
}

/** One match of a search, with its context. */
export class SearchResultItem<Location extends WithJson, Block extends WithSerializableData> {
	readonly contentLocation: Location;
	readonly contentBlocks: readonly Block[] | undefined;
	readonly matchingText: string;
	readonly textBefore: string;
	readonly textAfter: string;
	readonly readerDocumentIndexInSpine: number;

	constructor(fields: SearchResultItemFields<Location, Block>) {
		this.contentLocation = fields.contentLocation;
		this.contentBlocks = fields.contentBlocks;
		this.matchingText = fields.matchingText;
		this.textBefore = fields.textBefore;
		this.textAfter = fields.textAfter;
		this.readerDocumentIndexInSpine = fields.readerDocumentIndexInSpine;
	}

	toJSON(): Record<string, unknown> {
		// The location goes out under the key `locator`. Spreading undefined adds nothing, so
		// without blocks the key `contentBlocks` is absent, while an empty list is truthy and
		// gives `contentBlocks: []`.
		return {
			locator: this.contentLocation.toJSON(),
			...(this.contentBlocks && {
				contentBlocks: this.contentBlocks.map((block) => block.toSerializableData()),
			}),
			matchingText: this.matchingText,
			textBefore: this.textBefore,
			textAfter: this.textAfter,
			readerDocumentIndexInSpine: this.readerDocumentIndexInSpine,
		};
	}
}
