import {
	firstElementChildOf,
	localNameOf,
	nextElementSiblingOf,
	ownerDocumentOf,
} from "../../../core/dom/documentMembers.ts";
import { Logger } from "../../../core/logging/Logger.ts";
import type { StepwiseWork } from "../../../engine/support/BackgroundWork.ts";

/** Work on one element. It yields wherever it turns from measuring to writing, or back. */
export type Rounds<Result = void> = Generator<void, Result>;

/** Mends one thing in the layout of a shown document. */
export interface ILayoutFixer {
	init?(document: Document): void;
	enterElement?(element: Element): Rounds;
	/** The elements inside are done. */
	leaveElement?(element: Element): Rounds;
}

/** Line breaks have no box that could be too wide. */
const boxless = /^w?br$/;
const elementsBetweenRests = 500;
/** Whatever was changed has to be laid out in one go. */
const mendedAtOnce = 300;

/**
 * Leads the fixers into the elements and out again. Those on one level take their steps together: the browser then lays
 * the document out once for all of them, not once for each.
 */
export function* runInRounds(
	elements: readonly Element[],
	fixers: readonly ILayoutFixer[],
	isSkipped: (element: Element) => boolean = () => false,
): StepwiseWork<void> {
	const document = elements[0] && ownerDocumentOf(elements[0]);
	if (!document) {
		return;
	}
	for (const fixer of fixers) {
		fixer.init?.(document);
	}
	const levels = collectLevels(elements, isSkipped);
	for (const level of levels) {
		for (const fixer of fixers) {
			yield* takeStepsTogether(level.flatMap((element) => fixer.enterElement?.(element) ?? []));
		}
	}
	for (const level of levels.reverse()) {
		for (const fixer of fixers) {
			yield* takeStepsTogether(level.flatMap((element) => fixer.leaveElement?.(element) ?? []));
		}
	}
}

function collectLevels(elements: readonly Element[], isSkipped: (element: Element) => boolean): Element[][] {
	const levels: Element[][] = [];
	let level = elements.filter((element) => !isSkipped(element));
	while (level.length > 0) {
		levels.push(level);
		const next: Element[] = [];
		for (const element of level) {
			// Lists of children, texts among them, take WebKit most of a second for tens of thousands of words.
			for (let child = firstElementChildOf(element); child; child = nextElementSiblingOf(child)) {
				if (!boxless.test(localNameOf(child)) && !isSkipped(child)) {
					next.push(child);
				}
			}
		}
		level = next;
	}
	return levels;
}

function* takeStepsTogether(works: readonly Rounds[]): StepwiseWork<void> {
	// Most have nothing to mend, and end with the first step.
	const mending = yield* takeStepOfEach(works);
	for (let start = 0; start < mending.length; start += mendedAtOnce) {
		let unfinished = mending.slice(start, start + mendedAtOnce);
		while (unfinished.length > 0) {
			unfinished = yield* takeStepOfEach(unfinished);
		}
	}
}

/** Answers those that have more to do. */
function* takeStepOfEach(works: readonly Rounds[]): StepwiseWork<Rounds[]> {
	const left: Rounds[] = [];
	for (const [index, work] of works.entries()) {
		// Each round can cost a layout.
		if (index % elementsBetweenRests === 0) {
			yield;
		}
		if (takeStep(work)) {
			left.push(work);
		}
	}
	return left;
}

/** Answers whether there is more to do. */
function takeStep(work: Rounds): boolean {
	try {
		return !work.next().done;
	} catch (error) {
		Logger.logWarning(error);
		return false;
	}
}
