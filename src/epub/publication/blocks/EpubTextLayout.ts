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
import { inlineElements } from "../../documents/dom/inlineElements.ts";
import { undisplayedElements } from "../../documents/dom/undisplayedElements.ts";
import type { ContentBlockHeader } from "./contentBlockHeaders.ts";
import { findNode, walkNodes } from "./nodePaths.ts";

/** Words with readings are part of the text. */
type ElementKind = "READING" | "HIDDEN" | "WORD" | null;

/** Blocks end at these, though no gap is seen there. */
const furtherInlineElements: ReadonlySet<string> = new Set(
	"acronym big blink data del font ins kbd label nobr output rb rp strike textPath tspan tt var wbr".split(
		" ",
	),
);

/** Their text is there for programs, or for readers without the right one. */
const hiddenElements =
	"[hidden], rp, annotation, annotation-xml, canvas, datalist, defs, desc, metadata, noembed, noframes, template";

/** `Node.DOCUMENT_POSITION_FOLLOWING`. */
const followingNode = 4;

/** Finds the asides of a block while its texts are passed. */
class AsideList {
	readonly asides: TextAside[] = [];
	#offset = 0;
	/** The last one that still has no reading. */
	#word: TextStretch | null = null;

	addText(text: string, kind: ElementKind): void {
		const start = this.#offset;
		this.#offset += text.length;
		if (kind === "READING" || kind === "HIDDEN") {
			this.#add(kind, start, this.#offset);
			return;
		}
		if (kind === "WORD") {
			this.#word = { start: this.#word?.end === start ? this.#word.start : start, end: this.#offset };
		}
		for (let index = text.indexOf("\u00ad"); index >= 0; index = text.indexOf("\u00ad", index + 1)) {
			this.#add("HYPHEN", start + index, start + index + 1);
		}
	}

	#add(kind: TextAside["kind"], start: number, end: number): void {
		const last = this.asides[this.asides.length - 1];
		if (last?.kind === kind && last.end === start) {
			this.asides[this.asides.length - 1] = { ...last, end };
		} else if (start < end) {
			const word = kind === "READING" ? this.#word : null;
			this.asides.push(word ? { kind, start, end, word } : { kind, start, end });
		}
		if (kind === "READING") {
			this.#word = null;
		}
	}
}

/** How the blocks of one document read on its pages. */
export class EpubTextLayout implements ITextLayout {
	readonly #document: Document;
	readonly #headers: readonly ContentBlockHeader[];
	/** Filled with all elements inside them as these are met. */
	readonly #kinds = new Map<Element, ElementKind>();
	readonly #isPlain: boolean;

	/** Takes the elements that the document's styles don't display. */
	constructor(document: Document, headers: readonly ContentBlockHeader[], undisplayed: Iterable<Element>) {
		this.#document = document;
		this.#headers = headers;
		for (const element of findAllInDocument(document, "ruby, rt")) {
			this.#kinds.set(element, localNameOf(element) === "rt" ? "READING" : "WORD");
		}
		for (const element of [...findAllInDocument(document, hiddenElements), ...undisplayed]) {
			this.#kinds.set(element, "HIDDEN");
		}
		this.#isPlain = this.#kinds.size === 0;
	}

	describe(block: IContentBlock): BlockTextLayout {
		const header = this.#headers[block.getId()];
		if (header?.blockClass !== ContentBlockClass.TEXT) {
			return { asides: [], isContinuation: false };
		}
		const isPlain = this.#isPlain && !block.getTextContent().includes("\u00ad");
		return { asides: isPlain ? [] : this.#findAsides(header), isContinuation: this.#isContinuation(header) };
	}

	#findAsides({ endPath, pathStart }: ContentBlockHeader): TextAside[] {
		const asides = new AsideList();
		const first = findNode(this.#document, pathStart);
		const last = findNode(this.#document, endPath);
		if (first && last) {
			walkNodes(first, pathStart, last, (node) => {
				if (isText(node)) {
					asides.addText(node.data, this.#getKind(parentOf(node)));
				}
			});
		}
		return asides.asides;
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
		if (previous?.blockClass !== ContentBlockClass.TEXT) {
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

function isInline(element: Element): boolean {
	const name = localNameOf(element);
	return inlineElements.has(name) || furtherInlineElements.has(name);
}
