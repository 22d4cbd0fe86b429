/*
 * Provides a fragment selector and its parser, with rules simple enough to follow in the tests of
 * locators. The parser accepts a fragment by its prefix and hands over the whole text, and the
 * selector derives ranges by editing that text.
 */
import { FragmentSelector } from "../../../src/core/locators/FragmentSelector.ts";
import type {
	IFragmentSelectorParser,
	ISelector,
	ISelectorFactory,
} from "../../../src/core/locators/ISelector.ts";

/** Keeps the fragments that begin with its prefix; "prefix:1-3" stands for a range. */
export class TestFragmentSelector extends FragmentSelector {
	constructor(
		private readonly value: string,
		private readonly refinements: readonly ISelector[] = [],
	) {
		super();
	}

	collapseToStart(): ISelector {
		// Cuts from the first hyphen on: "test:1-3" becomes "test:1".
		return this.isRangeSelector() ? new TestFragmentSelector(this.value.replace(/-.*/, "")) : this;
	}

	collapseToEnd(): ISelector {
		// Cuts from the colon to the last hyphen: "test:1-3" becomes "test:3".
		return this.isRangeSelector() ? new TestFragmentSelector(this.value.replace(/:.*-/, ":")) : this;
	}

	createRangeSelectorTo(other: ISelector): ISelector | null {
		// "joinable:1" to "test:3" gives "joinable:1-3". Other prefixes yield null, which makes
		// the factory build a general RangeSelector instead.
		const end = /:(\w+)$/.exec(other.collapseToEnd().toString());
		const start = this.collapseToStart().toString();
		return start.startsWith("joinable:") && end ? new TestFragmentSelector(`${start}-${end[1]}`) : null;
	}

	getFragmentSpecificationIri(): string {
		return "urn:test";
	}

	getRefinementSelectors(): readonly ISelector[] {
		return this.refinements;
	}

	getValue(): string {
		return this.value;
	}

	isRangeSelector(): boolean {
		return this.value.includes("-");
	}
}

export class TestFragmentParser implements IFragmentSelectorParser {
	/**
	 * A separate iri lets two parsers accept the same values, yet answer for different
	 * specifications.
	 */
	constructor(
		private readonly prefix: string,
		private readonly iri = `urn:${prefix}`,
	) {}

	canParseFragment(fragment: string): boolean {
		return fragment.startsWith(this.prefix);
	}

	getFragmentSpecificationIri(): string {
		return this.iri;
	}

	parseFragment(fragment: string, _: ISelectorFactory, refinements: readonly ISelector[]): ISelector {
		return new TestFragmentSelector(fragment, refinements);
	}
}
