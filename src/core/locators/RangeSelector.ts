/*
 * Expresses a range as a pair of selectors, whatever kinds they are. Both are collapsed on
 * construction, and the JSON and text forms are written from the collapsed pair.
 */
import { type ISelector, type ISelectorData, SelectorType } from "./ISelector.ts";
import { writeSelectorString } from "./selectorString.ts";

/** Runs from the start of one selector to the end of another. */
export class RangeSelector implements ISelector {
	readonly #start: ISelector;
	readonly #end: ISelector;

	constructor(start: ISelector, end: ISelector) {
		// Of a range given as either side only the outer edge stays: from A–B to C–D becomes A–D.
		this.#start = start.collapseToStart();
		this.#end = end.collapseToEnd();
	}

	collapseToEnd(): ISelector {
		return this.#end;
	}

	collapseToStart(): ISelector {
		return this.#start;
	}

	/**
	 * Keeps this range's start and drops its present end in favour of the other selector's end.
	 */
	createRangeSelectorTo(other: ISelector): ISelector {
		return new RangeSelector(this.#start, other);
	}

	getEndSelector(): ISelector {
		return this.#end;
	}

	getRefinementSelectors(): readonly ISelector[] {
		return [];
	}

	getStartSelector(): ISelector {
		return this.#start;
	}

	getType(): string {
		return SelectorType.RANGE_SELECTOR;
	}

	isRangeSelector(): boolean {
		return true;
	}

	toJSON(): ISelectorData {
		return { end: this.#end.toJSON(), start: this.#start.toJSON(), type: this.getType() };
	}

	toString(): string {
		return writeSelectorString(this.toJSON());
	}
}
