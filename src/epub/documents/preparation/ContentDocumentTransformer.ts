import {
	firstChildOf,
	firstElementChildOf,
	headOf,
	isElement,
	localNameOf,
	nextSiblingOf,
	parentOf,
	rootOf,
} from "../../../core/dom/documentMembers.ts";
import { Logger } from "../../../core/logging/Logger.ts";
import { DomMutationRecorder } from "../dom/DomMutationRecorder.ts";

/** Changes one aspect of a document. Every operation may be missing; an object serves one document. */
export interface IDocumentProcessor {
	init?(document: Document, recorder: DomMutationRecorder): void;
	enterElement?(element: Element, localName: string, recorder: DomMutationRecorder, document: Document): void;
	/** Also called for elements that were removed when they were entered. */
	leaveElement?(element: Element, localName: string, recorder: DomMutationRecorder, document: Document): void;
	finish?(document: Document, recorder: DomMutationRecorder, head: Element): Promise<void>;
}

/** Leads a list of processors through a document, all in one walk. */
export class ContentDocumentTransformer {
	readonly #processors: IDocumentProcessor[] = [];

	addProcessors(processors: readonly IDocumentProcessor[]): void {
		this.#processors.push(...processors);
	}

	/** The walk is over when this returns; the promise waits for what the processors do after it. */
	async transform(document: Document, recorder = new DomMutationRecorder()): Promise<DomMutationRecorder> {
		const root = rootOf(document);
		for (const processor of this.#processors) {
			processor.init?.(document, recorder);
		}
		if (root && this.#processors.some(({ enterElement, leaveElement }) => enterElement || leaveElement)) {
			this.#visit(root, recorder, document);
		}
		if (root) {
			const head = headElementOf(document, root);
			await Promise.all(this.#processors.map((processor) => processor.finish?.(document, recorder, head)));
		}
		return recorder;
	}

	#visit(element: Element, recorder: DomMutationRecorder, document: Document): void {
		this.#callAll("enterElement", element, recorder, document);
		if (parentOf(element)) {
			// Processors may remove or replace the child that they are given.
			let next: ChildNode | null;
			for (let child = firstChildOf(element); child; child = next) {
				next = nextSiblingOf(child);
				if (isElement(child)) {
					this.#visit(child, recorder, document);
				}
			}
		}
		this.#callAll("leaveElement", element, recorder, document);
	}

	#callAll(
		operation: "enterElement" | "leaveElement",
		element: Element,
		recorder: DomMutationRecorder,
		document: Document,
	): void {
		const localName = localNameOf(element);
		for (const processor of this.#processors) {
			try {
				processor[operation]?.(element, localName, recorder, document);
			} catch (error) {
				Logger.logWarning(error);
			}
		}
	}
}

/** Where head content goes: the root itself in documents without a head. */
export function headElementOf(document: Document, root: Element): Element {
	const first = firstElementChildOf(root);
	return headOf(document) ?? (first && localNameOf(first) === "head" ? first : root);
}
