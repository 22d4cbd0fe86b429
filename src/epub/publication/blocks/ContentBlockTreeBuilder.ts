/*
 * Turns a document into a flat list of block headers in document order, linked into a tree by
 * parent ids and lists of children. One depth-first walk carries a path of child indexes; text
 * gathers in a pending run, and block boundaries end that run, which becomes a header if it has
 * visible text. Containers still being walked lie on a stack, and the top one becomes the parent
 * of new headers. Headers gather in the instance, so each document needs a builder of its own.
 */
import {
	attributesOf,
	firstChildOf,
	getAttribute,
	isElement,
	isText,
	localNameOf,
	nextSiblingOf,
	rootOf,
} from "../../../core/dom/documentMembers.ts";
import { ContentBlockClass } from "../../../core/readingsystem/contentBlockEnumerations.ts";
import { isNonBlankText } from "../../../core/text/whitespace.ts";
import { inlineElements } from "../../documents/dom/inlineElements.ts";
import { undisplayedElements } from "../../documents/dom/undisplayedElements.ts";
import { namedAnchors } from "../resources/parseChapter.ts";
import { blockElements, isSemanticAttribute, noTypeIndex } from "./blockElements.ts";
import { type ContentBlockHeader, maximumPathLength } from "./contentBlockHeaders.ts";
import type { NodePath } from "./nodePaths.ts";

/** Text that may still go on. */
interface TextRun {
	readonly typeIndex: number;
	readonly pathStart: NodePath;
	/** Of the last text so far. */
	endPath: NodePath;
	isVisible: boolean;
}

/** Divides one parsed document into blocks. */
export class ContentBlockTreeBuilder {
	readonly #headers: ContentBlockHeader[] = [];
	/** The innermost comes last. */
	readonly #openContainers: ContentBlockHeader[] = [];
	#run: TextRun | null = null;

	/** In document order. */
	build(document: Document): ContentBlockHeader[] {
		const root = rootOf(document);
		if (root) {
			this.#visitChildren(root, []);
			this.#endRun();
		}
		return this.#headers;
	}

	/** The path is changed on the way, and the same again at the end. */
	#visitChildren(parent: Element, path: number[]): void {
		// Children at this depth would get paths longer than `maximumPathLength`, so whatever lies
		// below is left out.
		if (path.length >= maximumPathLength) {
			return;
		}
		let index = 0;
		for (let child = firstChildOf(parent); child; child = nextSiblingOf(child)) {
			// Comments and other skipped nodes are counted too: an index is the place among all
			// child nodes.
			path.push(index++);
			if (isText(child)) {
				this.#addText(child.data, path);
			} else if (isElement(child)) {
				this.#visitElement(child, path);
			}
			path.pop();
		}
	}

	#visitElement(element: Element, path: number[]): void {
		const name = localNameOf(element);
		const { blockClass, typeIndex = noTypeIndex } = blockElements.get(name) ?? {};
		if (undisplayedElements.has(name)) {
			this.#endRun();
		} else if (blockClass === ContentBlockClass.TEXT) {
			this.#endRun();
			// The type lasts until something inside ends this run; text that follows starts a new
			// one with `noTypeIndex`.
			this.#run = createRun(path, typeIndex);
			this.#visitChildren(element, path);
			this.#endRun();
		} else if (blockClass === ContentBlockClass.MEDIA) {
			this.#endRun();
			this.#addHeader(blockClass, typeIndex, path);
		} else if (blockClass === ContentBlockClass.CONTAINER || this.#isContainer(element)) {
			this.#visitContainer(element, path, typeIndex);
		} else if (inlineElements.has(name)) {
			// A new run starts at the inline element, not at its text: for a text at [1, 0, 0]
			// inside an inline element at [1, 0], `pathStart` is [1, 0] and `endPath` becomes [1,
			// 0, 0].
			this.#run ??= createRun(path);
			this.#visitChildren(element, path);
		} else {
			this.#endRun();
			this.#visitChildren(element, path);
			this.#endRun();
		}
	}

	/** An empty container is left out, unless something may refer to it. */
	#visitContainer(element: Element, path: number[], typeIndex: number): void {
		this.#endRun();
		const container = this.#addHeader(ContentBlockClass.CONTAINER, typeIndex, path);
		this.#openContainers.push(container);
		this.#visitChildren(element, path);
		// Has to come before the pop, so that the last text inside still becomes a child of this
		// container.
		this.#endRun();
		this.#openContainers.pop();
		if (container.children.length === 0 && getAttribute(element, "id") === null) {
			// Without children the container is the last header and the last child of its parent,
			// so both pops take exactly this one. The next header reuses its id, which keeps ids
			// equal to indexes in the list.
			this.#headers.pop();
			this.#getInnermostContainer()?.children.pop();
		}
	}

	/** Inside a heading or paragraph an id alone only marks a place. */
	#isContainer(element: Element): boolean {
		const isInTypedRun = this.#run !== null && this.#run.typeIndex !== noTypeIndex;
		return Array.from(attributesOf(element)).some(
			({ name }) =>
				isSemanticAttribute(name) || (name === "id" && !isInTypedRun && !namedAnchors.has(element)),
		);
	}

	#addText(text: string, path: NodePath): void {
		if (text) {
			this.#run ??= createRun(path);
			// Copied, since the walk goes on changing the path. Blank text moves the end as well.
			this.#run.endPath = [...path];
			this.#run.isVisible ||= isNonBlankText(text);
		}
	}

	/** Blanks alone make no block. */
	#endRun(): void {
		const run = this.#run;
		this.#run = null;
		if (run?.isVisible) {
			this.#addHeader(ContentBlockClass.TEXT, run.typeIndex, run.pathStart, run.endPath);
		}
	}

	#addHeader(
		blockClass: ContentBlockClass,
		typeIndex: number,
		pathStart: NodePath,
		endPath: NodePath = [],
	): ContentBlockHeader {
		const parent = this.#getInnermostContainer();
		const header: ContentBlockHeader = {
			id: this.#headers.length,
			parentId: parent?.id ?? -1,
			blockClass,
			typeIndex,
			pathStart: [...pathStart],
			endPath,
			children: [],
		};
		this.#headers.push(header);
		parent?.children.push(header);
		return header;
	}

	#getInnermostContainer(): ContentBlockHeader | undefined {
		return this.#openContainers[this.#openContainers.length - 1];
	}
}

function createRun(path: NodePath, typeIndex = noTypeIndex): TextRun {
	return { typeIndex, pathStart: [...path], endPath: [], isVisible: false };
}
