import { waitAtMost } from "../../core/tasks/waitAtMost.ts";
import type { IContentLocation } from "../contracts/content.ts";
import { BackgroundWork } from "../support/BackgroundWork.ts";
import type { ReaderViewAnnotation } from "./ReaderViewAnnotation.ts";

export interface AnnotationLookUp {
	readonly annotation: ReaderViewAnnotation;
	run(): Promise<void>;
}

/** The page of a closed book may never answer, and the marks of the next one must not wait for it. */
const patienceMs = 500;

/** Of lines that the upper edge of a scrolled view cuts, marks are seen too. */
const aboveView = 20;

/** Finds the places of few annotations at once. Thousands take turns with the page, and those in view come first. */
export class AnnotationLookUps {
	readonly #getVisibleRange: () => IContentLocation | null;
	readonly #work = new BackgroundWork();
	#waiting: AnnotationLookUp[] = [];
	#isRunning = false;

	constructor(getVisibleRange: () => IContentLocation | null) {
		this.#getVisibleRange = getVisibleRange;
	}

	add(lookUp: AnnotationLookUp): void {
		const rest = this.#isRunning ? undefined : this.#work.rest();
		if (!this.#isRunning && !rest) {
			void lookUp.run();
			return;
		}
		this.#waiting.push(lookUp);
		if (rest) {
			this.#isRunning = true;
			void rest.then(() => this.#runWaiting());
		}
	}

	async #runWaiting(): Promise<void> {
		while (this.#waiting.length > 0) {
			const waiting = this.#waiting;
			this.#waiting = [];
			const first = Math.max((await this.#findView(waiting)) - aboveView, 0);
			for (const lookUp of [...waiting.slice(first), ...waiting.slice(0, first)]) {
				const rest = this.#work.rest();
				if (rest) {
					await rest;
				}
				void lookUp.run();
			}
		}
		this.#isRunning = false;
	}

	/** Apps mostly name their marks in the book's order, so halving leads to those in view. It takes out what it tries. */
	async #findView(waiting: AnnotationLookUp[]): Promise<number> {
		let start = 0;
		let end = waiting.length;
		while (start < end) {
			const middle = (start + end) >> 1;
			const [lookUp] = waiting.splice(middle, 1);
			end--;
			await waitAtMost(patienceMs, lookUp?.run());
			if (lookUp && isBefore(lookUp.annotation, this.#getVisibleRange())) {
				start = middle;
			} else {
				end = middle;
			}
		}
		return start;
	}
}

function isBefore(annotation: ReaderViewAnnotation, range: IContentLocation | null): boolean {
	const location = annotation.getContentLocation();
	if (!range || location) {
		return Boolean(range && location?.isBefore(range));
	}
	const [readerDocument] = annotation.getUnresolvedLocation()?.getReaderDocuments() ?? [];
	const [visibleDocument] = range.getReaderDocuments();
	return Boolean(
		readerDocument && visibleDocument && readerDocument.getIndexInSpine() < visibleDocument.getIndexInSpine(),
	);
}
