import {
	attributesOf,
	countAll,
	dropAttribute,
	findAll,
	findAllInDocument,
	getAttribute,
	hasAttribute,
	setAttribute,
} from "../../../../../core/dom/documentMembers.ts";
import { Logger } from "../../../../../core/logging/Logger.ts";
import { isWebKit } from "../../../../../core/platform/isWebKit.ts";
import type { StepwiseWork } from "../../../../../engine/support/BackgroundWork.ts";
import { chapterLimits } from "../chapterLimits.ts";
import { DrawingCounter } from "./DrawingCounter.ts";
import { findDrawing } from "./findDrawing.ts";
import { fragmentOf } from "./fragmentOf.ts";
import { limitCopies } from "./limitCopies.ts";
import { limitGradients } from "./limitGradients.ts";
import { limitLines } from "./limitLines.ts";
import { measureDrawnText } from "./measureDrawnText.ts";
import { limitPaintSources, putPaintSourcesLast } from "./paintSources.ts";

/** As many are laid out in the time that a piece of text takes. */
const lettersInElement = 40;
/** Along a line, or stretched. */
const fittedText = "textPath, [textLength]";
const costOfFittedLetter = 5;
/** Browsers measure the line under a text piece by piece, and curves have many. */
const costOfCurve = 10;
const curve = /[acqst]/i;
const hidden = "display:none!important";

export interface LimitedDrawings {
	isChanged: boolean;
}

/** Takes out of drawings what would keep a browser busy for long, and leaves the rest. */
export function* limitDrawings(document: Document): StepwiseWork<LimitedDrawings> {
	if (findAllInDocument(document, "svg").length === 0) {
		return { isChanged: false };
	}
	const hasLostSources = limitPaintSources(document);
	const hasLostCopies = limitCopies(document);
	const counter = new DrawingCounter(document);
	const lines = yield* limitLines(document, counter);
	const texts = findAllInDocument(document, "text, tspan, textPath");
	const changes = [
		lines.isChanged,
		limitGradients(document),
		yield* limitTexts(document),
		limitCostOf(texts, counter, /^(?:x|y|dx|dy|rotate)$/, chapterLimits.placedLetters, countOthers),
		limitCostOf(texts, counter, /^href$/, chapterLimits.linesUnderText, createLineReader(document)),
	];
	const isPlainer = changes.includes(true);
	if (isPlainer) {
		Logger.logWarning(
			"Drawings would take too long: some lines, dashes, filters, gradients or texts were taken out",
		);
	}
	const isReordered = isWebKit() && putPaintSourcesLast(document);
	return { isChanged: hasLostSources || hasLostCopies || isPlainer || isReordered };
}

/** Hides texts that follow on so many others: a browser places all letters of a drawing at once. */
function* limitTexts(document: Document): StepwiseWork<boolean> {
	const lengths = new Map<Element, number>();
	let isChanged = false;
	for (const text of findAllInDocument(document, "text")) {
		yield;
		const drawing = findDrawing(text);
		const isFitted = hasAttribute(text, "textLength") || findAll(text, fittedText).length > 0;
		const length =
			(lengths.get(drawing) ?? 0) +
			measureDrawnText(text) * (isFitted ? costOfFittedLetter : 1) +
			(countAll(text, "*") + 1) * lettersInElement;
		lengths.set(drawing, length);
		if (length > chapterLimits.textInDrawing && getAttribute(text, "style") !== hidden) {
			setAttribute(text, "style", hidden);
			isChanged = true;
		}
	}
	return isChanged;
}

/** Drops attributes with those names once all before them have cost as much as they may, with their copies. */
function limitCostOf(
	elements: readonly Element[],
	counter: DrawingCounter,
	names: RegExp,
	limit: number,
	measure: (value: string) => number,
): boolean {
	let room = limit;
	let isChanged = false;
	for (const element of elements) {
		for (const attribute of Array.from(attributesOf(element))) {
			const cost = names.test(attribute.localName)
				? measure(attribute.value) * counter.count(element).times
				: 0;
			if (cost <= room) {
				room -= cost;
			} else {
				dropAttribute(element, attribute);
				isChanged = true;
			}
		}
	}
	return isChanged;
}

/** The first number of a list places the whole text. */
function countOthers(numbers: string): number {
	return numbers.trim().split(/[\s,]+/).length - 1;
}

function createLineReader(document: Document): (reference: string) => number {
	let lengths: Map<string, number> | null = null;
	return (reference) => {
		lengths ??= new Map(
			findAllInDocument(document, "path[id]").map((path) => {
				const line = getAttribute(path, "d") ?? "";
				return [getAttribute(path, "id") ?? "", line.length * (curve.test(line) ? costOfCurve : 1)];
			}),
		);
		return lengths.get(fragmentOf(reference)) ?? 0;
	};
}
