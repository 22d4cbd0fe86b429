/*
 * Measures the length of a document by walking the tree under its content root, adding up text
 * characters and a weight for each media element. Undisplayed elements aren't entered. The
 * character estimator uses the result both to choose its calibration document and to scale the
 * page counts.
 */
import { childNodesOf, isElement, isText, localNameOf } from "../../../core/dom/documentMembers.ts";
import { contentRootOf } from "../../documents/dom/domPositions.ts";
import { undisplayedElements } from "../../documents/dom/undisplayedElements.ts";

/** How many characters of text an element takes the place of. */
export interface MediaWeights {
	imageElementWeight: number;
	videoElementWeight: number;
	audioElementWeight: number;
	iframeElementWeight: number;
}

/** At least 1, so that a document always has a length. */
export function countVisibleCharacters(document: Document, weights: MediaWeights): number {
	const contentRoot = contentRootOf(document);
	return Math.max(contentRoot ? countChildren(contentRoot, weights) : 0, 1);
}

function countChildren(parent: Element, weights: MediaWeights): number {
	let count = 0;
	for (const node of childNodesOf(parent)) {
		if (isText(node)) {
			count += countCharacters(node.data);
		} else if (isElement(node)) {
			const name = localNameOf(node);
			count += getMediaWeight(name, weights);
			// An svg is covered by its image weight, so text inside the drawing isn't added on
			// top.
			if (name !== "svg" && !undisplayedElements.has(name)) {
				count += countChildren(node, weights);
			}
		}
	}
	return count;
}

export function getMediaWeight(name: string, weights: MediaWeights): number {
	switch (name) {
		case "img":
		case "svg":
		case "picture":
			return weights.imageElementWeight;
		case "video":
			return weights.videoElementWeight;
		case "audio":
			return weights.audioElementWeight;
		case "iframe":
			return weights.iframeElementWeight;
		default:
			return 0;
	}
}

/** Without spaces and line breaks; a surrogate pair is one character. */
function countCharacters(text: string): number {
	let count = 0;
	for (let index = 0; index < text.length; index++) {
		const code = text.charCodeAt(index);
		// Codes up to 0x0d include tabs and line breaks. Of a surrogate pair the high half is
		// skipped and the low half counted, so "a b" gives 2 and a single emoji stored as a pair
		// gives 1.
		if (code > 0x0d && code !== 0x20 && (code < 0xd800 || code > 0xdbff)) {
			count++;
		}
	}
	return count;
}
