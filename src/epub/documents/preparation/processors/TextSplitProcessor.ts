import { childNodesOf, isText } from "../../../../core/dom/documentMembers.ts";
import { clamp } from "../../../../core/util/clamp.ts";
import type { ITextSplitOptions } from "../../../contracts.ts";
import type { DomMutationRecorder } from "../../dom/DomMutationRecorder.ts";
import { undisplayedElements } from "../../dom/undisplayedElements.ts";
import type { IDocumentProcessor } from "../ContentDocumentTransformer.ts";

export const textPieceName = "x-lumestra-text-split";
const separators = [".", "&", "!"];
const maxLookBack = 500;

/** Cuts long texts into elements, so that pages can be cut between them. */
export class TextSplitProcessor implements IDocumentProcessor {
	readonly #maxLength: number;

	constructor({ maxTextNodeLength }: ITextSplitOptions) {
		this.#maxLength = maxTextNodeLength;
	}

	leaveElement(element: Element, localName: string, recorder: DomMutationRecorder): void {
		if (!undisplayedElements.has(localName)) {
			splitTexts(element, recorder, this.#maxLength);
		}
	}
}

/** Puts the pieces of those texts directly in the element that are longer than the length into elements of their own. */
export function splitTexts(
	element: Element,
	recorder: DomMutationRecorder,
	length: number,
	pieceLength = length,
): void {
	for (const child of Array.from(childNodesOf(element))) {
		if (isText(child) && child.data.length > length) {
			recorder.splitText(child, pieceLengthsOf(child.data, pieceLength), textPieceName);
		}
	}
}

/** Pieces end after a separator where one is near enough. */
export function pieceLengthsOf(text: string, maxLength: number): number[] {
	const longest = clamp(maxLength, 1, text.length);
	const lookBack = Math.min(maxLookBack, longest - 1);
	const lengths: number[] = [];
	for (let start = 0; start < text.length; ) {
		const end = start + longest < text.length ? findEnd(text, start, start + longest, lookBack) : text.length;
		lengths.push(end - start);
		start = end;
	}
	return lengths;
}

function findEnd(text: string, start: number, latestEnd: number, lookBack: number): number {
	const searched = text.slice(latestEnd - lookBack, latestEnd);
	const end = Math.max(...separators.map((separator) => searched.lastIndexOf(separator))) + 1;
	if (end > 0) {
		return latestEnd - lookBack + end;
	}
	// A character of two code units would be lost if it were torn apart.
	const isInsideCharacter = (text.codePointAt(latestEnd - 1) ?? 0) > 0xffff;
	return !isInsideCharacter ? latestEnd : latestEnd - 1 > start ? latestEnd - 1 : latestEnd + 1;
}
