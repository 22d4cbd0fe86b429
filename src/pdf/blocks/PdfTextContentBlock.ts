/*
 * Presents one text item of a PDF page as a leaf content block, with its text, its neighbours and
 * its place on the page. The place is worked out from item, style and page box when first needed,
 * then kept. Rectangles and character offsets are both derived from that place by the text range
 * helpers, and locations and locators are built from the rectangles. Siblings, page number and
 * publication come from the tree that the block is given.
 */
import type { Locator } from "../../core/locators/Locator.ts";
import {
	ContentBlockClass,
	TextContentBlockType,
} from "../../core/readingsystem/contentBlockEnumerations.ts";
import type { ContentBlockDataOptions, IContentBlock } from "../../engine/contracts/content.ts";
import type { PdfTextItem, PdfTextStyle } from "../library/pdfLibraryTypes.ts";
import type { PdfContentLocation } from "../location/PdfContentLocation.ts";
import type { PdfPoint } from "../location/PdfPagePosition.ts";
import type { PdfEdges, PdfRect } from "../PdfFragmentSelector.ts";
import type { PageBox } from "../page/pageGeometry.ts";
import type { PdfContentBlockTree } from "./PdfContentBlockTree.ts";
import { getTextItemPlace, type TextItemPlace } from "./textItemPlace.ts";
import { getTextOffsetAt, getTextRangeEdges } from "./textRange.ts";

/** A run of text in one font. */
export class PdfTextContentBlock implements IContentBlock {
	readonly #tree: PdfContentBlockTree;
	readonly #id: number;
	readonly #item: PdfTextItem;
	readonly #style: PdfTextStyle;
	readonly #page: PageBox;
	/**
	 * Null until first asked for and never reset, so item, style and page must not change
	 * afterwards.
	 */
	#place: TextItemPlace | null = null;

	constructor(tree: PdfContentBlockTree, id: number, item: PdfTextItem, style: PdfTextStyle, page: PageBox) {
		this.#tree = tree;
		this.#id = id;
		this.#item = item;
		this.#style = style;
		this.#page = page;
	}

	contains(): boolean {
		return false;
	}

	equals(other: IContentBlock): boolean {
		// Compares ids alone, not trees, so the answer has a meaning only between blocks of one
		// tree.
		return other instanceof PdfTextContentBlock && other.#id === this.#id;
	}

	getAttributes(): readonly [] {
		return [];
	}

	getBlockClass(): ContentBlockClass {
		return ContentBlockClass.TEXT;
	}

	getBlockType(): string {
		return TextContentBlockType.TEXT;
	}

	getChildren(): readonly IContentBlock[] {
		return [];
	}

	getContentBlockTree(): PdfContentBlockTree {
		return this.#tree;
	}

	getContentLocation(startOffset?: number, length?: number): PdfContentLocation {
		return this.#tree.createHighlightLocation([this.getRect(startOffset, length)]);
	}

	getEdges(): PdfEdges {
		return this.#getPlace().edges;
	}

	/** The character at a point of the text. */
	getCharOffsetAt(point: PdfPoint): number {
		// Gives 0 for a text without measurable length, and the text's length for a point at its
		// end.
		return getTextOffsetAt(this.#getPlace(), this.#item.str, this.#isRightToLeft(), point);
	}

	getId(): number {
		return this.#id;
	}

	getLanguage(): string | null {
		const publication = this.#tree.getReaderDocument().getReaderPublication().getSourcePublication();
		// The first language of the whole publication stands for this text; null if none is
		// listed.
		return publication.getMetadata().getLanguages()[0]?.content.value ?? null;
	}

	getLocator(startOffset?: number, length?: number): Locator {
		return this.#tree
			.getReaderDocument()
			.getReaderPublication()
			.getLocatorBuilder()
			.createHighlightLocator(this.#tree.getPageNumber(), this.getRect(startOffset, length));
	}

	getMarks(): readonly [] {
		return [];
	}

	getNextSibling(): PdfTextContentBlock | null {
		// Steps by id, so unlike the reading order it doesn't pass over items with an empty
		// string.
		return this.#tree.getContentBlockById(this.#id + 1);
	}

	getParent(): null {
		return null;
	}

	getPreviousSibling(): PdfTextContentBlock | null {
		return this.#tree.getContentBlockById(this.#id - 1);
	}

	/** Of all its text, or of some characters. */
	getRect(startOffset?: number, length?: number): PdfRect {
		const { left, top, right, bottom } = getTextRangeEdges(
			this.#getPlace(),
			this.#item.str,
			this.#isRightToLeft(),
			startOffset,
			length,
		);
		// Edges 100 to 180 across become x 100 and width 80.
		return { x: left, y: top, width: right - left, height: bottom - top };
	}

	getResourceHrefs(): null {
		return null;
	}

	getTextContent(): string {
		return this.#item.str;
	}

	isAfter(other: IContentBlock): boolean {
		return other instanceof PdfTextContentBlock && this.#id > other.#id;
	}

	/**
	 * Whether a reader sees a gap between the two, which is at least half as wide as a line is high. Parts of a page
	 * that are drawn by themselves, such as its header, come without a line's end before and behind them.
	 */
	isApartFrom(other: PdfTextContentBlock): boolean {
		const here = this.getEdges();
		const there = other.getEdges();
		// Negative where the two overlap in this direction, so only a real gap can exceed the
		// limit below.
		const across = Math.max(here.left - there.right, there.left - here.right);
		const down = Math.max(here.top - there.bottom, there.top - here.bottom);
		// The larger font decides: with sizes 12 and 10 the limit is 6, so a gap of 7 sets them
		// apart and one of exactly 6 doesn't.
		return Math.max(across, down) > Math.max(this.#getFontSize(), other.#getFontSize()) / 2;
	}

	isBefore(other: IContentBlock): boolean {
		return other instanceof PdfTextContentBlock && this.#id < other.#id;
	}

	isLeaf(): boolean {
		return true;
	}

	toSerializableData(options?: ContentBlockDataOptions): Record<string, unknown> {
		// The locator stays null unless the options ask for it.
		return {
			locator: options?.createLocators ? this.getLocator().toJSON() : null,
			attributes: [],
			children: [],
			blockClass: this.getBlockClass(),
			blockType: this.getBlockType(),
			id: this.#id,
			marks: [],
			resourceHrefs: [],
			textContent: this.#item.str,
		};
	}

	#getFontSize(): number {
		const [a = 0, b = 0] = this.#item.transform;
		// The length of the vector holds for turned text too: (0, 12) gives 12, just as (12, 0)
		// does.
		return Math.hypot(a, b);
	}

	#getPlace(): TextItemPlace {
		this.#place ??= getTextItemPlace(this.#item, this.#style, this.#page);
		return this.#place;
	}

	#isRightToLeft(): boolean {
		// Any other direction counts as left to right.
		return this.#item.dir === "rtl";
	}
}
