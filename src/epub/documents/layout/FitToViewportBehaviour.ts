import {
	boxOf,
	childElementsOf,
	clientHeightOf,
	findAll,
	firstChildOf,
	isHtmlElement,
	offsetHeightOf,
	ownerDocumentOf,
	scrollHeightOf,
} from "../../../core/dom/documentMembers.ts";
import { Logger } from "../../../core/logging/Logger.ts";
import { forRootElement } from "../behaviours/behaviourFactories.ts";
import type { IElementBehaviour, IElementBehaviourFactory } from "../behaviours/ElementBehaviourRegistry.ts";
import { contentRootOf } from "../dom/domPositions.ts";
import { EpubFormatAdapterError, EpubFormatAdapterErrorType } from "../EpubFormatAdapterError.ts";
import type { IProcessedDocument } from "../preparation/IProcessedDocument.ts";
import { computedStyleOf, readPixels, setImportant, tryImportant, viewOf } from "./elementStyles.ts";
import { measureEmptyEnd } from "./measureEmptyEnd.ts";

const tolerance = 1;
/** A page is not scaled by less: nobody would see it, and text gets blurred. */
const noticeableScale = 0.99;
const maxMediaShrinkage = 0.75;

/** For pages cut from a document. The amount in pixels is what their media still have to give up. */
export function createFitToViewportFactory(
	shrinkAmount: number,
	document: IProcessedDocument,
): IElementBehaviourFactory {
	return forRootElement((root) => new FitToViewportBehaviour(root as HTMLElement, shrinkAmount, document));
}

/** Makes a page that is still too tall fit into its frame. */
export class FitToViewportBehaviour implements IElementBehaviour {
	/** After everything else that changes heights. */
	readonly priority = -1;
	readonly #root: HTMLElement;
	readonly #shrinkAmount: number;
	readonly #document: IProcessedDocument;

	constructor(root: HTMLElement, shrinkAmount: number, document: IProcessedDocument) {
		this.#root = root;
		this.#shrinkAmount = shrinkAmount;
		this.#document = document;
	}

	attach(): void {
		const availableHeight = viewOf(this.#root).innerHeight;
		if (this.#measureHeight() - tolerance > availableHeight) {
			if (this.#shrinkAmount > 0) {
				this.#shrinkMedia();
			}
			const height = this.#measureHeight();
			if (height - tolerance > availableHeight && !this.#lowerLastBox(height - availableHeight)) {
				this.#scale(availableHeight / height);
			}
		} else if (this.#shrinkAmount > 0) {
			this.#scale(availableHeight / (this.#shrinkAmount + availableHeight));
		} else {
			const { marginTop, marginBottom } = computedStyleOf(this.#root);
			const margins = readPixels(marginBottom) + readPixels(marginTop);
			setImportant(this.#root, { "box-sizing": "border-box", height: `calc(100% - ${margins}px)` });
		}
	}

	#measureHeight(): number {
		const document = ownerDocumentOf(this.#root);
		const contentRoot = document && contentRootOf(document);
		return this.#root.scrollHeight - (contentRoot ? measureEmptyEnd(this.#root, contentRoot) : 0);
	}

	/**
	 * A title may stand in the middle of a box as high as a page that follows a text. Answers whether the box had as much
	 * room to give.
	 */
	#lowerLastBox(surplus: number): boolean {
		const document = ownerDocumentOf(this.#root);
		const { innerHeight } = viewOf(this.#root);
		const boxes = document ? findLastBoxes(contentRootOf(document), innerHeight) : [];
		const heights = boxes.map(offsetHeightOf);
		const restores = boxes.map((box, index) =>
			tryImportant(box, {
				"box-sizing": "border-box",
				height: `${(heights[index] ?? 0) - surplus}px`,
				"min-height": "0",
			}),
		);
		const hasRoom =
			this.#measureHeight() - tolerance <= innerHeight &&
			boxes.every((box) => scrollHeightOf(box) - tolerance <= clientHeightOf(box));
		if (!hasRoom) {
			for (const restore of restores) {
				restore();
			}
		}
		return hasRoom;
	}

	#shrinkMedia(): void {
		const media = findAll(this.#root, "img, video") as HTMLElement[];
		const totalHeight = media.reduce((sum, { offsetHeight }) => sum + offsetHeight, 0);
		if (totalHeight === 0) {
			return;
		}
		const shrinkage = Math.min(0.01 + this.#shrinkAmount / totalHeight, maxMediaShrinkage);
		const heights = media.map((element) => readPixels(computedStyleOf(element).height));
		for (const [index, element] of media.entries()) {
			const height = heights[index];
			if (height) {
				setImportant(element, { height: `${height * (1 - shrinkage)}px`, width: "auto" });
			}
		}
	}

	#scale(factor: number): void {
		if (factor >= noticeableScale) {
			return;
		}
		setImportant(this.#root, { transform: `scale(${factor})`, "transform-origin": "50% 0" });
		const path = this.#document.getContentUrl().pathname;
		const type = EpubFormatAdapterErrorType.CONTENT_DOCUMENT_VERTICAL_OVERFLOW_MITIGATED;
		const message = `Document scale factor set to "${factor}" in "${path}"`;
		Logger.logInfo(new EpubFormatAdapterError(type, message));
	}
}

/** Those that stick out, from the outside in. What is empty, such as a picture, has no room inside. */
function findLastBoxes(contentRoot: Element | null, bottom: number): HTMLElement[] {
	const boxes: HTMLElement[] = [];
	for (let box = contentRoot && lastElementOf(contentRoot); box; box = lastElementOf(box)) {
		if (!isHtmlElement(box) || !firstChildOf(box) || boxOf(box).bottom <= bottom) {
			break;
		}
		boxes.push(box);
	}
	return boxes;
}

function lastElementOf(parent: Element): Element | null {
	const children = childElementsOf(parent);
	return children[children.length - 1] ?? null;
}
