import { findAll } from "../../../../core/dom/documentMembers.ts";
import { Logger } from "../../../../core/logging/Logger.ts";
import { isNonBlankText } from "../../../../core/text/whitespace.ts";
import { forRootElement } from "../../behaviours/behaviourFactories.ts";
import type {
	IElementBehaviour,
	IElementBehaviourFactory,
} from "../../behaviours/ElementBehaviourRegistry.ts";
import { EpubFormatAdapterError, EpubFormatAdapterErrorType } from "../../EpubFormatAdapterError.ts";
import type { IProcessedDocument } from "../../preparation/IProcessedDocument.ts";
import { computedStyleOf, readPixels, setImportant, tolerance, viewOf } from "../elementStyles.ts";
import { measureOverhang, shrinkLastBox } from "./shrinkLastBox.ts";

/** A page is not scaled by less: nobody would see it, and text gets blurred. */
const noticeableScale = 0.99;
const maxMediaShrinkage = 0.75;
/** In pixels. The boxes of lines are rounded, and letters reach a little lower. */
const inkBelowLine = 1;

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
		let overhang = measureOverhang(this.#root);
		if (overhang > tolerance) {
			if (this.#shrinkAmount > 0) {
				this.#shrinkMedia();
				overhang = measureOverhang(this.#root);
			}
			if (overhang > tolerance && shrinkLastBox(this.#root, overhang)) {
				return;
			}
		} else if (this.#shrinkAmount > 0) {
			overhang = this.#shrinkAmount;
		} else {
			const { marginTop, marginBottom } = computedStyleOf(this.#root);
			const margins = readPixels(marginBottom) + readPixels(marginTop);
			setImportant(this.#root, { "box-sizing": "border-box", height: `calc(100% - ${margins}px)` });
		}
		if (overhang > 0 || (overhang > -inkBelowLine && this.#hasText())) {
			this.#fit(overhang, availableHeight / (availableHeight + overhang));
		}
	}

	#hasText(): boolean {
		return isNonBlankText(this.#root.lastElementChild?.textContent ?? "");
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

	#fit(overhang: number, factor: number): void {
		if (factor >= noticeableScale) {
			// The ends of the last letters reach into the margin below.
			const frame = viewOf(this.#root).frameElement as HTMLElement | null;
			frame?.style.setProperty(
				"height",
				`${viewOf(this.#root).innerHeight + Math.ceil(overhang + inkBelowLine)}px`,
			);
			return;
		}
		setImportant(this.#root, { transform: `scale(${factor})`, "transform-origin": "50% 0" });
		const path = this.#document.getContentUrl().pathname;
		const type = EpubFormatAdapterErrorType.CONTENT_DOCUMENT_VERTICAL_OVERFLOW_MITIGATED;
		const message = `Document scale factor set to "${factor}" in "${path}"`;
		Logger.logInfo(new EpubFormatAdapterError(type, message));
	}
}
