/*
 * Holds a block together with an anchor point and a range of characters, all fixed at construction
 * and handed out unchanged by the getters.
 */
import type { ContentBlockTargetAnchorPoint } from "../../../core/readingsystem/contentBlockEnumerations.ts";
import type { IContentBlockTarget } from "../../../engine/contracts/content.ts";
import type { EpubContentBlock } from "./EpubContentBlock.ts";

/** A block at or near a location, with the part of its text that lies there. */
export class EpubContentBlockTarget implements IContentBlockTarget {
	readonly #contentBlock: EpubContentBlock;
	readonly #anchorPoint: ContentBlockTargetAnchorPoint;
	readonly #charOffset: number;
	readonly #charLength: number;

	/**
	 * Without a range, offset and length are both 0, which can't be told from an empty range at
	 * the start of the text. Values aren't checked against the block's text, so callers have to
	 * pass fitting ones.
	 */
	constructor(
		contentBlock: EpubContentBlock,
		anchorPoint: ContentBlockTargetAnchorPoint,
		charOffset = 0,
		charLength = 0,
	) {
		this.#contentBlock = contentBlock;
		this.#anchorPoint = anchorPoint;
		this.#charOffset = charOffset;
		this.#charLength = charLength;
	}

	getAnchorPoint(): ContentBlockTargetAnchorPoint {
		return this.#anchorPoint;
	}

	getCharLength(): number {
		return this.#charLength;
	}

	getCharOffset(): number {
		return this.#charOffset;
	}

	getContentBlock(): EpubContentBlock {
		return this.#contentBlock;
	}
}
