import { findAll, findAllInDocument, removeAttribute } from "../../../../../core/dom/documentMembers.ts";
import type { StepwiseWork } from "../../../../../engine/support/BackgroundWork.ts";
import type { PaintedContent } from "../../../stylesheets/stylesheetPluginTypes.ts";
import type { IDocumentProcessor } from "../../ContentDocumentTransformer.ts";
import { chapterLimits } from "../chapterLimits.ts";
import { findBySelector } from "../findBySelector.ts";
import { limitDrawings } from "./limitDrawings.ts";
import { weighShape } from "./ShapeCounter.ts";

/** Before anything changes, while the styles of drawings still stand in them. */
export class DrawingLimitProcessor implements IDocumentProcessor {
	#painted: PaintedContent = { elements: 0, lines: 0, sources: null };
	#filters: readonly Element[] = [];

	*init(document: Document): StepwiseWork<void> {
		this.#painted = (yield* limitDrawings(document)).painted;
		this.#filters = findAllInDocument(document, "filter");
	}

	getPainted(): PaintedContent {
		return this.#painted;
	}

	/** The selectors are those of stylesheets that apply filters. Browsers ignore filters that they don't find. */
	limitFilters(document: Document, selectors: readonly string[]): void {
		const weights = this.#filters.map((filter) =>
			findAll(filter, "*").reduce((sum, step) => sum + weighShape(step), 0),
		);
		if (weights.length === 0) {
			return;
		}
		const count = selectors.reduce((sum, selector) => sum + findBySelector(document, selector).length, 0);
		if (count * Math.max(...weights) > chapterLimits.paintedThroughReferences) {
			for (const filter of this.#filters) {
				removeAttribute(filter, "id");
			}
		}
	}
}
