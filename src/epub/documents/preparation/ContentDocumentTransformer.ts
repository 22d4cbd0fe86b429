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
import { finishUrgentWork, finishWork, type StepwiseWork } from "../../../engine/support/BackgroundWork.ts";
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

	/**
	 * The walk is over when this returns, save for long ones that may rest; the promise waits for what the processors do
	 * after it.
	 */
	async transform(
		document: Document,
		recorder = new DomMutationRecorder(),
		mayRest = false,
	): Promise<DomMutationRecorder> {
		const root = rootOf(document);
		const walk = this.#walk(root, recorder, document);
		if (mayRest) {
			await finishUrgentWork(walk);
		} else {
			finishWork(walk);
		}
		if (root) {
			const head = headElementOf(document, root);
			await Promise.all(this.#processors.map((processor) => processor.finish?.(document, recorder, head)));
		}
		return recorder;
	}

	*#walk(root: Element | null, recorder: DomMutationRecorder, document: Document): StepwiseWork<void> {
		for (const processor of this.#processors) {
			processor.init?.(document, recorder);
		}
		if (root && this.#processors.some(({ enterElement, leaveElement }) => enterElement || leaveElement)) {
			yield* this.#visit(root, recorder, document);
		}
	}

	*#visit(root: Element, recorder: DomMutationRecorder, document: Document): StepwiseWork<void> {
		const enter = (element: Element) => {
			this.#callAll("enterElement", element, recorder, document);
			open.push({ element, next: parentOf(element) && firstChildOf(element) });
		};
		const open: { element: Element; next: ChildNode | null }[] = [];
		enter(root);
		for (let last = open[open.length - 1]; last; last = open[open.length - 1]) {
			const child = last.next;
			if (!child) {
				open.pop();
				this.#callAll("leaveElement", last.element, recorder, document);
				yield;
				continue;
			}
			// Processors may remove or replace the child that they are given.
			last.next = nextSiblingOf(child);
			if (isElement(child)) {
				enter(child);
			}
		}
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
