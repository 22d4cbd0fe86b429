/*
 * Turns fragment texts and selector records into selectors, going back to the factory for whatever
 * is nested inside. A "selector(...)" text is first read into a record and then takes the same way
 * as a record from JSON. The factory asks a parser whether it can parse before it lets it, and a
 * null result makes it try the next one.
 */
import { UnknownFragmentSelector } from "./FragmentSelector.ts";
import {
	type IFragmentSelectorParser,
	type ISelector,
	type ISelectorData,
	type ISelectorDataParser,
	type ISelectorFactory,
	SelectorType,
} from "./ISelector.ts";
import { RangeSelector } from "./RangeSelector.ts";
import { isSelectorData, readSelectorString } from "./selectorString.ts";

/** Reads selectors that were written as "selector(...)". Every factory has one. */
export class SelectorStringFragmentParser implements IFragmentSelectorParser {
	/**
	 * Both prefixes are read alike, since reading begins behind the first "(".
	 */
	canParseFragment(fragment: string): boolean {
		return fragment.startsWith("selector(") || fragment.startsWith("state(");
	}

	getFragmentSpecificationIri(): string {
		return "";
	}

	parseFragment(fragment: string, factory: ISelectorFactory): ISelector | null {
		// A record without a text "type" gives an empty list, hence null.
		return factory.createFromSelectorData(readSelectorString(fragment))[0] ?? null;
	}
}

/** Reads fragment selector records. Every factory has one; a record with a value always gives a selector. */
export class FragmentSelectorDataParser implements ISelectorDataParser {
	canParseSelectorData(selectorData: ISelectorData): boolean {
		return selectorData.type === SelectorType.FRAGMENT_SELECTOR;
	}

	parseSelectorData(selectorData: ISelectorData, factory: ISelectorFactory): ISelector | null {
		const { conformsTo, refinedBy, value } = selectorData;
		if (typeof value !== "string") {
			return null;
		}
		const refinements = factory.createFromSelectorData(refinedBy);
		const parsers = factory.getFragmentSelectorParsers();
		// The parser named by conformsTo goes first, provided it accepts the value. If there is
		// none, or it returns null, all fragment parsers are tried in order, and last the value is
		// kept unread.
		const specifiedParser = parsers.find(
			(parser) => parser.getFragmentSpecificationIri() === conformsTo && parser.canParseFragment(value),
		);
		return (
			specifiedParser?.parseFragment(value, factory, refinements) ??
			factory.createFromFragment(value, refinements) ??
			new UnknownFragmentSelector(value, typeof conformsTo === "string" ? conformsTo : "", refinements)
		);
	}
}

/** Reads range selector records, for formats whose own fragments cannot express a range. */
export class RangeSelectorDataParser implements ISelectorDataParser {
	canParseSelectorData(selectorData: ISelectorData): boolean {
		return selectorData.type === SelectorType.RANGE_SELECTOR;
	}

	parseSelectorData(selectorData: ISelectorData, factory: ISelectorFactory): ISelector | null {
		// Each side must be a single record; a list is refused here, although the factory would
		// take one.
		if (!isSelectorData(selectorData.start) || !isSelectorData(selectorData.end)) {
			return null;
		}
		const [start] = factory.createFromSelectorData(selectorData.start);
		const [end] = factory.createFromSelectorData(selectorData.end);
		// Half a range is not built: one unreadable side drops the whole.
		return start && end ? new RangeSelector(start, end) : null;
	}
}
