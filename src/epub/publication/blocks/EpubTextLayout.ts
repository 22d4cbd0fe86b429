import {
	comparePositions,
	findAllInDocument,
	firstChildOf,
	isElement,
	isText,
	localNameOf,
	nextSiblingOf,
	parentOf,
} from "../../../core/dom/documentMembers.ts";
import { ContentBlockClass } from "../../../core/readingsystem/contentBlockEnumerations.ts";
import type {
	BlockTextLayout,
	IContentBlock,
	ITextLayout,
	TextAside,
	TextStretch,
} from "../../../engine/contracts/content.ts";
import { isInline } from "../../documents/dom/inlineElements.ts";
import { undisplayedElements } from "../../documents/dom/undisplayedElements.ts";
import { noTypeIndex } from "./blockElements.ts";
import type { ContentBlockHeader } from "./contentBlockHeaders.ts";
import type { HiddenElements } from "./DisplayStyles.ts";
import { findNode, walkNodes } from "./nodePaths.ts";

/** Words with readings are part of the text. */
type ElementKind = "READING" | "HIDDEN" | "WORD" | null;

const kindsByName: ReadonlyMap<string, ElementKind> = new Map([
	["rt", "READING"],
	// Words without readings stand in such elements, too, but seldom.
	["ruby", "WORD"],
	// What these hold is there for programs, for readers without a better one, or for its width.
	..."rp annotation annotation-xml canvas case datalist defs desc iframe metadata mphantom noembed noframes template"
		.split(" ")
		.map((name) => [name, "HIDDEN"] as const),
]);

const kindSelector = Array.from(kindsByName.keys()).join();

const softHyphen = "\u00ad";

/** `Node.DOCUMENT_POSITION_FOLLOWING`. */
const followingNode = 4;

/** How the blocks of one document read on its pages. */
export class EpubTextLayout implements ITextLayout {
	readonly #document: Document;
	readonly #headers: readonly ContentBlockHeader[];
	/** Filled with all elements inside them as these are met. */
	readonly #kinds = new Map<Element, ElementKind>();
	readonly #invisible: ReadonlySet<Element>;
	readonly #isPlain: boolean;

	/** Takes the elements that the document's styles hide. */
	constructor(
		document: Document,
		headers: readonly ContentBlockHeader[],
		{ invisible, undisplayed }: HiddenElements,
	) {
		this.#document = document;
		this.#headers = headers;
		this.#invisible = invisible;
		for (const element of findAllInDocument(document, kindSelector)) {
			this.#kinds.set(element, kindsByName.get(localNameOf(element)) ?? null);
		}
		for (const element of undisplayed) {
			this.#kinds.set(element, "HIDDEN");
		}
		this.#isPlain = this.#kinds.size + invisible.size === 0;
	}

	describe(block: IContentBlock): BlockTextLayout {
		const header = this.#headers[block.getId()];
		if (header?.blockClass !== ContentBlockClass.TEXT) {
			const isHidden = header && this.#getOwnKind(findNode(this.#document, header.pathStart)) === "HIDDEN";
			const end = block.getTextContent().length;
			return { asides: isHidden ? [{ kind: "HIDDEN", start: 0, end }] : [], isContinuation: false };
		}
		const isContinuation = this.#isContinuation(header);
		return this.#isPlain && !block.getTextContent().includes(softHyphen)
			? { asides: [], isContinuation }
			: { ...this.#readTexts(header), isContinuation };
	}

	#readTexts({ endPath, pathStart }: ContentBlockHeader) {
		const asides: TextAside[] = [];
		const wordsWithReadings: TextStretch[] = [];
		const first = findNode(this.#document, pathStart);
		const last = findNode(this.#document, endPath);
		let start = 0;
		const readText = (text: string, kind: ElementKind) => {
			const end = start + text.length;
			if (kind === "READING" || kind === "HIDDEN") {
				asides.push({ kind, start, end });
			} else {
				for (let index = text.indexOf(softHyphen); index >= 0; index = text.indexOf(softHyphen, index + 1)) {
					asides.push({ kind: "HYPHEN", start: start + index, end: start + index + 1 });
				}
			}
			if (kind === "WORD") {
				wordsWithReadings.push({ start, end });
			}
			start = end;
		};
		if (first && last) {
			walkNodes(first, pathStart, last, (node) => {
				if (isText(node) && node.data) {
					readText(node.data, this.#getOwnKind(parentOf(node)));
				}
			});
		}
		return { asides, wordsWithReadings };
	}

	/** Of what stands right in the element, or of a picture. */
	#getOwnKind(node: Node | null): ElementKind {
		return isElement(node) && this.#invisible.has(node) ? "HIDDEN" : this.#getKind(node);
	}

	/** What is hidden stays so inside a reading, and readings in what is hidden are so too. */
	#getKind(node: Node | null): ElementKind {
		if (!isElement(node)) {
			return null;
		}
		const own = this.#kinds.get(node);
		if (own === "HIDDEN" || (own === undefined && this.#isPlain)) {
			return own ?? null;
		}
		const outer = this.#getKind(parentOf(node));
		const kind = outer === "HIDDEN" ? outer : (own ?? outer);
		this.#kinds.set(node, kind);
		return kind;
	}

	/** Whether only elements inside a line lie between the block's text and the one before it. */
	#isContinuation(header: ContentBlockHeader): boolean {
		let previous = this.#headers[header.id - 1];
		while (previous?.blockClass === ContentBlockClass.CONTAINER) {
			previous = this.#headers[previous.id - 1];
		}
		// Headings and paragraphs begin a line.
		if (previous?.blockClass !== ContentBlockClass.TEXT || header.typeIndex !== noTypeIndex) {
			return false;
		}
		const end = findNode(this.#document, previous.endPath);
		const start = findNode(this.#document, header.pathStart);
		const next = end && findNextInLine(end);
		// A text before the block's start is the blank between the two.
		const isInside = next === start || (next && start && comparePositions(start, next) & followingNode);
		return Boolean(next && isInside);
	}
}

/** The next text in document order, blanks included; null when the line ends before it. */
function findNextInLine(text: Node): Node | null {
	let node = text;
	let isEntered = false;
	for (;;) {
		let next = isEntered ? firstChildOf(node) : null;
		while (!next) {
			next = nextSiblingOf(node);
			if (!next) {
				const parent = parentOf(node);
				if (!isElement(parent) || !isInline(parent)) {
					return null;
				}
				node = parent;
			}
		}
		node = next;
		isEntered = isElement(node) && !undisplayedElements.has(localNameOf(node));
		if (isText(node) && node.data) {
			return node;
		}
		if (isEntered && !isInline(node as Element)) {
			return null;
		}
	}
}
