/*
 * Gives access to one block through its header, whose paths lead back to the nodes of the source
 * document. Text, marks, attributes and child blocks are read at the first request and then kept,
 * so the document must keep the structure the paths were made from. Questions of order, equality
 * and siblings are answered from ids alone, which grow in document order. Locations combine both:
 * character offsets go through `BlockText` to DOM positions, which the tree turns into content
 * locations.
 */
import { binarySearch } from "../../../core/collections/binarySearch.ts";
import { findAll, getAttribute, isElement, parentOf } from "../../../core/dom/documentMembers.ts";
import type { Locator } from "../../../core/locators/Locator.ts";
import {
	ContentBlockClass,
	MediaContentBlockType,
} from "../../../core/readingsystem/contentBlockEnumerations.ts";
import type {
	ContentBlockAttribute,
	ContentBlockDataOptions,
	ContentBlockMark,
	IContentBlock,
} from "../../../engine/contracts/content.ts";
import type { DomPosition } from "../../contracts.ts";
import {
	EpubFormatAdapterError,
	EpubFormatAdapterErrorType,
} from "../../documents/EpubFormatAdapterError.ts";
import type { EpubContentLocation } from "../locations/EpubContentLocation.ts";
import { BlockText } from "./BlockText.ts";
import { getBlockType } from "./blockElements.ts";
import type { ContentBlockHeader } from "./contentBlockHeaders.ts";
import { collectMarks, getKeptAttributes } from "./contentBlockMarks.ts";
import type { EpubContentBlockTree } from "./EpubContentBlockTree.ts";
import { findNode, type NodePath } from "./nodePaths.ts";

/** A block of an EPUB's document. What it knows beyond its header is read from the document when asked for. */
export class EpubContentBlock implements IContentBlock {
	readonly #tree: EpubContentBlockTree;
	readonly #header: ContentBlockHeader;
	#attributes: readonly ContentBlockAttribute[] | null = null;
	#children: readonly EpubContentBlock[] | null = null;
	/**
	 * Stays null if no language is found, and the search is then repeated at the next call.
	 */
	#language: string | null = null;
	#marks: readonly ContentBlockMark[] | null = null;
	#text: BlockText | null = null;

	constructor(tree: EpubContentBlockTree, header: ContentBlockHeader) {
		this.#tree = tree;
		this.#header = header;
	}

	contains(other: IContentBlock): boolean {
		// Climbs from the other block until a parent equals this one or there is none left. A
		// block doesn't contain itself.
		const parent = other.getParent();
		return parent !== null && (this.equals(parent) || this.contains(parent));
	}

	equals(other: IContentBlock): boolean {
		// Compares ids, not objects, so two instances made for the same header are equal. Ids are
		// counted per document.
		return other instanceof EpubContentBlock && other.getId() === this.getId();
	}

	getAttributes(): readonly ContentBlockAttribute[] {
		if (!this.#attributes) {
			// A run of text that doesn't begin with an element has no attributes.
			const node = this.#getStartNode();
			this.#attributes = isElement(node) ? getKeptAttributes(node) : [];
		}
		return this.#attributes;
	}

	getBlockClass(): ContentBlockClass {
		return this.#header.blockClass;
	}

	getBlockType(): string {
		return getBlockType(this.#header.blockClass, this.#header.typeIndex);
	}

	getChildren(): readonly EpubContentBlock[] {
		this.#children ??= this.#tree.getBlocks(this.#header.children);
		return this.#children;
	}

	getContentBlockTree(): EpubContentBlockTree {
		return this.#tree;
	}

	getContentLocation(startOffset?: number, length?: number): EpubContentLocation {
		// Without an offset, and for media and containers, the location covers the whole block and
		// `length` is ignored.
		if (startOffset === undefined || !this.#isText()) {
			return this.#tree.createContentLocation(pointBefore(this.#header.pathStart), this.#getEnd());
		}
		const start = Math.max(startOffset, 0);
		// An offset behind the text or a length of 0 gives a mere point, with null as its end.
		const isRange = start < this.getTextContent().length && (length ?? 1) > 0;
		// Counts from the offset as given, not from the one raised to 0: 3 and 4 cover characters
		// 3 to 6, but -2 and 5 cover only 0 to 2. An end behind the text becomes the end of the
		// block.
		const end = length === undefined ? this.#getEnd() : this.findPointBehind(startOffset + length - 1);
		return this.#tree.createContentLocation(this.findPointBefore(start), isRange ? end : null);
	}

	/** Before a character of a text block; behind the block when there is none. */
	findPointBefore(characterIndex: number): DomPosition {
		return this.#getText().findCharacter(characterIndex) ?? this.#getEnd();
	}

	/** In the same text as the character, even where the next one stands in another. */
	findPointBehind(characterIndex: number): DomPosition {
		const character = this.#getText().findCharacter(characterIndex);
		// With the texts "Hel" and "lo", the point behind character 2 is offset 3 in the first
		// text, while the point before character 3 is offset 0 in the second.
		return character ? { path: character.path, offset: character.offset + 1 } : this.#getEnd();
	}

	getId(): number {
		return this.#header.id;
	}

	getLanguage(): string | null {
		this.#language ??= this.#findLanguage();
		return this.#language;
	}

	getLocator(startOffset?: number, length?: number): Locator {
		return this.getContentLocation(startOffset, length).getLocator();
	}

	getMarks(): readonly ContentBlockMark[] {
		this.#marks ??= this.#isText()
			? collectMarks(this.#getStartNode(), this.#header.pathStart, this.#getEndNode())
			: [];
		return this.#marks;
	}

	getNextSibling(): EpubContentBlock | null {
		return this.#getSibling(1);
	}

	getParent(): EpubContentBlock | null {
		return this.#tree.getContentBlockById(this.#header.parentId);
	}

	getPreviousSibling(): EpubContentBlock | null {
		return this.#getSibling(-1);
	}

	/** As the document writes them. */
	getResourceHrefs(): readonly string[] | null {
		const element = this.getBlockClass() === ContentBlockClass.MEDIA ? this.#getStartNode() : null;
		if (!element || !isElement(element)) {
			return null;
		}
		const href = getAttribute(element, "src");
		// An image has one address or an empty list; other media without `src` fall back to their
		// `source` elements, of which those without an address are skipped.
		if (href || this.getBlockType() === MediaContentBlockType.IMAGE) {
			return href ? [href] : [];
		}
		return findAll(element, "source").flatMap((source) => getAttribute(source, "src") || []);
	}

	getTextContent(): string {
		return this.#isText() ? this.#getText().content : "";
	}

	isAfter(other: IContentBlock): boolean {
		// A container has a lower id than the blocks inside it, so they count as being after it.
		return other instanceof EpubContentBlock && this.getId() > other.getId();
	}

	isBefore(other: IContentBlock): boolean {
		return other instanceof EpubContentBlock && this.getId() < other.getId();
	}

	isLeaf(): boolean {
		return this.#header.children.length === 0;
	}

	toSerializableData(options: ContentBlockDataOptions = {}): Record<string, unknown> {
		return {
			locator: options.createLocators ? this.getLocator().toJSON() : null,
			attributes: this.getAttributes(),
			blockClass: this.getBlockClass(),
			blockType: this.getBlockType(),
			children:
				options.recursive === false
					? []
					: this.getChildren().map((child) => child.toSerializableData(options)),
			marks: this.getMarks(),
			id: this.getId(),
			resourceHrefs: this.getResourceHrefs(),
			textContent: this.getTextContent(),
		};
	}

	/** Characters of the block's text before a place; see `BlockText`. */
	countCharactersBefore(path: NodePath, offset: number): number {
		return this.#isText() ? this.#getText().countCharactersBefore(path, offset) : 0;
	}

	#isText(): boolean {
		return this.#header.blockClass === ContentBlockClass.TEXT;
	}

	#getText(): BlockText {
		// Needs a text block: the headers of other classes have an empty `endPath`.
		this.#text ??= new BlockText(this.#getStartNode(), this.#header.pathStart, this.#getEndNode());
		return this.#text;
	}

	/** Behind the block. */
	#getEnd(): DomPosition {
		const { endPath, pathStart } = this.#header;
		// Media and containers have no `endPath`; they end behind the element they start with.
		return pointBehind(endPath.length > 0 ? endPath : pathStart);
	}

	#getSibling(step: -1 | 1): EpubContentBlock | null {
		const parent = this.getParent();
		const siblings = parent ? parent.getChildren() : this.#tree.getContentBlocks();
		// Siblings are sorted by id, but with gaps, as descendants take the ids between: among 3,
		// 7 and 9, block 7 is found at index 1, and step 1 leads to 9. A step past either end
		// gives null.
		const index = binarySearch(siblings.length, (i) => this.getId() - (siblings[i]?.getId() ?? 0));
		return siblings[index + step] ?? null;
	}

	#findLanguage(): string | null {
		for (let node: Node | null = this.#getStartNode(); node; node = parentOf(node)) {
			// The nearest element with a value wins, and `lang` goes before `xml:lang`. Empty
			// values are passed over, and the search goes on at the parent.
			const language = isElement(node) && (getAttribute(node, "lang") || getAttribute(node, "xml:lang"));
			if (language) {
				return language;
			}
		}
		const publication = this.#tree.getReaderDocument().getReaderPublication().getSourcePublication();
		return publication.getMetadata().getLanguages()[0]?.content.value ?? null;
	}

	#getStartNode(): Node {
		return this.#getNode("pathStart");
	}

	#getEndNode(): Node {
		return this.#getNode("endPath");
	}

	#getNode(path: "pathStart" | "endPath"): Node {
		const node = findNode(this.#tree.getSourceDocument(), this.#header[path]);
		// The path no longer fits the document. Throwing here keeps callers from working with a
		// missing node.
		if (!node) {
			const { pathname } = this.#tree.getReaderDocument().getSourceContentDocument().getContentUrl();
			throw new EpubFormatAdapterError(
				EpubFormatAdapterErrorType.INVALID_NODE_PATH,
				`contentBlockHeader.${path} id: ${this.getId()}, doc: ${pathname}`,
			);
		}
		return node;
	}
}

function pointBefore(path: NodePath): DomPosition {
	// Positions name the parent and an index among its children: [2, 1] becomes path [2] with
	// offset 1, and `pointBehind` makes that offset 2.
	return { path: path.slice(0, -1), offset: path[path.length - 1] ?? 0 };
}

function pointBehind(path: NodePath): DomPosition {
	const { path: parentPath, offset } = pointBefore(path);
	return { path: parentPath, offset: offset + 1 };
}
