import type { Locator } from "../../core/locators/Locator.ts";
import {
	ContentBlockClass,
	TextContentBlockType,
} from "../../core/readingsystem/contentBlockEnumerations.ts";
import type { ContentBlockDataOptions, IContentBlock } from "../../engine/contracts/content.ts";
import type { PdfTextItem } from "../library/pdfLibraryTypes.ts";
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
	readonly #isVertical: boolean;
	readonly #page: PageBox;

	constructor(tree: PdfContentBlockTree, id: number, item: PdfTextItem, isVertical: boolean, page: PageBox) {
		this.#tree = tree;
		this.#id = id;
		this.#item = item;
		this.#isVertical = isVertical;
		this.#page = page;
	}

	contains(): boolean {
		return false;
	}

	equals(other: IContentBlock): boolean {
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
		return getTextOffsetAt(this.#getPlace(), this.#item.str, this.#isRightToLeft(), point);
	}

	getId(): number {
		return this.#id;
	}

	getLanguage(): string | null {
		const publication = this.#tree.getReaderDocument().getReaderPublication().getSourcePublication();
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

	isBefore(other: IContentBlock): boolean {
		return other instanceof PdfTextContentBlock && this.#id < other.#id;
	}

	isLeaf(): boolean {
		return true;
	}

	toSerializableData(options?: ContentBlockDataOptions): Record<string, unknown> {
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

	#getPlace(): TextItemPlace {
		return getTextItemPlace(this.#item, this.#isVertical, this.#page);
	}

	#isRightToLeft(): boolean {
		return this.#item.dir === "rtl";
	}
}
