import {
	childNodesOf,
	createFragment,
	firstChildOf,
	isElement,
	isHtmlElement,
	isText,
	localNameOf,
	ownerDocumentOf,
	setAttribute,
} from "../../../core/dom/documentMembers.ts";
import { moveChildren } from "../../../core/dom/moveChildren.ts";
import { setImportant } from "../../documents/layout/elementStyles.ts";
import { deferredAttribute, hiddenValue } from "../../documents/longChapters/deferredElements.ts";
import { flowDisplayOf } from "../../documents/longChapters/indivisibleElements.ts";
import { isTooLongForOneLayout } from "../../documents/longChapters/measureElements.ts";
import { hasInk } from "../reflow/dom/visibility.ts";

/** Elements whose content can come bit by bit. */
const divisibleElements = new Set([
	..."article aside blockquote body center div dl li main object ol p pre section ul".split(" "),
	..."a abbr b bdi bdo cite code em font i q s small span strong sub sup u".split(" "),
]);

const tableParts = /^t(?:able|body|foot|head)$/;

interface DeferredElement {
	readonly kind: "element";
	readonly node: Element;
	/** What belongs into the element; null when it is there already. */
	readonly content: DocumentFragment | null;
	/** Of the text that comes with it. */
	readonly length: number;
}

interface DeferredText {
	readonly kind: "text";
	readonly node: Text;
	/** What the text goes on with. */
	readonly content: string;
	readonly length: number;
}

export type DeferredBlock = DeferredElement | DeferredText;

/** Goes through content as far as there is room for its text, and empties whatever comes behind. */
export class BlockDeferral {
	/** In document order. */
	readonly blocks: DeferredBlock[] = [];
	/** Of all elements that it may come to. */
	readonly #lengths: ReadonlyMap<Node, number>;
	#room: number;
	readonly #longest: number;
	readonly #presentElements: ReadonlySet<Element> | null;

	/**
	 * Blocks up to the longest length aren't divided. In a document that is still to be written some elements have to
	 * be present, and texts can't be divided: nobody would find an empty one again.
	 */
	constructor(
		lengths: ReadonlyMap<Node, number>,
		room: number,
		longest: number,
		presentElements: ReadonlySet<Element> | null = null,
	) {
		this.#lengths = lengths;
		this.#room = room;
		this.#longest = longest;
		this.#presentElements = presentElements;
	}

	visit(element: Element): void {
		const length = this.#lengths.get(element) ?? 0;
		if (this.#room <= 0) {
			this.#defer(element, length);
		} else if (length <= Math.max(this.#room, this.#longest)) {
			this.#room -= length;
		} else if (this.#isDivisible(element, length)) {
			this.#deferBehind(element);
		} else if (this.#presentElements && !this.#presentElements.has(element)) {
			this.#room = 0;
			this.#defer(element, length);
		} else {
			this.#room -= length;
		}
	}

	#deferBehind(container: Element): void {
		if (tableParts.test(localNameOf(container)) && isHtmlElement(container)) {
			// Or else the whole table would be laid out once more to make it so.
			setImportant(container, { display: flowDisplayOf(container) });
		}
		const areBlanksDeferred = !this.#presentElements && keepsBlanks(container);
		for (const child of Array.from(childNodesOf(container))) {
			if (isElement(child)) {
				this.visit(child);
			} else if (isText(child) && (hasInk(child) || (areBlanksDeferred && this.#room <= 0))) {
				this.#visitText(child);
			}
		}
	}

	#visitText(text: Text): void {
		const { data } = text;
		if (this.#room > 0 && data.length <= Math.max(this.#room, this.#longest)) {
			this.#room -= data.length;
			return;
		}
		const end = this.#room > 0 ? this.#longest : 0;
		text.data = data.slice(0, end);
		this.blocks.push({ kind: "text", node: text, content: data.slice(end), length: data.length - end });
		this.#room = 0;
	}

	#defer(element: Element, length: number): void {
		if (!this.#presentElements?.has(element)) {
			const content = firstChildOf(element) ? takeContent(element) : null;
			this.blocks.push({ kind: "element", node: element, content, length });
			setAttribute(element, deferredAttribute, hiddenValue);
			return;
		}
		setAttribute(element, deferredAttribute, "");
		const isDivisible = this.#isDivisible(element, length);
		this.blocks.push({ kind: "element", node: element, content: null, length: isDivisible ? 0 : length });
		if (isDivisible) {
			this.#deferBehind(element);
		}
	}

	#isDivisible(element: Element, length: number): boolean {
		const isAllowed = divisibleElements.has(localNameOf(element)) || isTooLongForOneLayout(element, length);
		if (!isAllowed || !this.#presentElements) {
			return isAllowed;
		}
		const areBlanksKept = !this.#presentElements.has(element) && keepsBlanks(element);
		return !Array.from(childNodesOf(element)).some(
			(child) => isText(child) && (areBlanksKept || hasInk(child)),
		);
	}
}

/** Line breaks and spaces between hidden elements are laid out there, thousands for each page of a long listing. */
function keepsBlanks(element: Element): boolean {
	return Element.prototype.closest.call(element, "pre") !== null;
}

function takeContent(element: Element): DocumentFragment {
	const content = createFragment(ownerDocumentOf(element));
	moveChildren(element, content);
	return content;
}
