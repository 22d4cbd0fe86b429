import type {
	IFragmentSelectorParser,
	ISelector,
	ISelectorData,
	ISelectorDataParser,
	ISelectorFactory,
} from "./ISelector.ts";
import { RangeSelector } from "./RangeSelector.ts";
import { FragmentSelectorDataParser, SelectorStringFragmentParser } from "./selectorParsers.ts";
import { isSelectorData } from "./selectorString.ts";

/** Makes selectors with the parsers of one publication format. */
export class SelectorFactory implements ISelectorFactory {
	readonly #fragmentParsers: readonly IFragmentSelectorParser[];
	readonly #selectorDataParsers: readonly ISelectorDataParser[];

	/** A parser may read fragments, selector records, or both. */
	constructor(parsers: readonly (IFragmentSelectorParser | ISelectorDataParser)[]) {
		this.#fragmentParsers = [
			new SelectorStringFragmentParser(),
			...parsers.filter((parser): parser is IFragmentSelectorParser => "canParseFragment" in parser),
		];
		this.#selectorDataParsers = [
			...parsers.filter((parser): parser is ISelectorDataParser => "canParseSelectorData" in parser),
			new FragmentSelectorDataParser(),
		];
	}

	/** Null when no parser reads the fragment. Fails on malformed percent-escapes. */
	createFromFragment(fragment: string, refinementSelectors: readonly ISelector[] = []): ISelector | null {
		const text = fragment.startsWith("#") ? fragment.slice(1) : fragment;
		return firstResult(
			this.#fragmentParsers,
			(parser) => parser.canParseFragment(text) && parser.parseFragment(text, this, refinementSelectors),
		);
	}

	/** Takes one record or a list of them, and leaves out whatever describes no selector. */
	createFromSelectorData(selectorData: unknown): ISelector[] {
		return (Array.isArray(selectorData) ? selectorData : [selectorData])
			.map((record) => this.#createFromRecord(record))
			.filter((selector): selector is ISelector => selector !== null);
	}

	/** One range for each start selector, to the first end selector that fits it. */
	createRangeSelectors(
		startSelectors: readonly ISelector[],
		endSelectors: readonly ISelector[],
	): ISelector[] {
		return startSelectors.flatMap((start) => {
			const range = firstResult(
				endSelectors,
				(end) =>
					start.createRangeSelectorTo(end) ??
					(start.getType() === end.getType() && new RangeSelector(start, end)),
			);
			return range ? [range] : endSelectors.map((end) => new RangeSelector(start, end));
		});
	}

	getFragmentSelectorParsers(): readonly IFragmentSelectorParser[] {
		return this.#fragmentParsers;
	}

	/** For embedders. */
	getSelectorDataParsers(): readonly ISelectorDataParser[] {
		return this.#selectorDataParsers;
	}

	#createFromRecord(record: unknown): ISelector | null {
		if (!isSelectorData(record)) {
			return null;
		}
		const selectorData: ISelectorData = record;
		return firstResult(
			this.#selectorDataParsers,
			(parser) => parser.canParseSelectorData(selectorData) && parser.parseSelectorData(selectorData, this),
		);
	}
}

function firstResult<T>(
	candidates: readonly T[],
	attempt: (candidate: T) => ISelector | null | false,
): ISelector | null {
	for (const candidate of candidates) {
		const result = attempt(candidate);
		if (result) {
			return result;
		}
	}
	return null;
}
