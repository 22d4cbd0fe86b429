/*
 * Gives fragment selectors their shared JSON and text forms, and a fallback that carries a
 * fragment no parser could read. Both forms are built from what a subclass reports as value and
 * refinements. Without refinements the text is the bare value; with them it is the whole record,
 * written so that SelectorStringFragmentParser can take it up again.
 */
import { type IFragmentSelector, type ISelector, type ISelectorData, SelectorType } from "./ISelector.ts";
import { writeSelectorString } from "./selectorString.ts";

/** A position or range written as a fragment identifier of the resource's format. */
export abstract class FragmentSelector implements IFragmentSelector {
	abstract collapseToEnd(): ISelector;
	abstract collapseToStart(): ISelector;
	abstract createRangeSelectorTo(other: ISelector): ISelector | null;
	abstract getFragmentSpecificationIri(): string;
	abstract getRefinementSelectors(): readonly ISelector[];
	abstract getValue(): string;
	abstract isRangeSelector(): boolean;

	getType(): string {
		return SelectorType.FRAGMENT_SELECTOR;
	}

	toJSON(): ISelectorData {
		// One refinement is written as a plain record, several as a list; with none, spreading 0
		// adds no refinedBy field.
		const refinements = this.getRefinementSelectors().map((selector) => selector.toJSON());
		return {
			...(refinements.length && { refinedBy: refinements.length === 1 ? refinements[0] : refinements }),
			type: this.getType(),
			value: this.getValue(),
		};
	}

	toString(): string {
		return this.getRefinementSelectors().length ? writeSelectorString(this.toJSON()) : this.getValue();
	}
}

/** A fragment that no parser understands. It is kept as it came. */
export class UnknownFragmentSelector extends FragmentSelector {
	readonly #value: string;
	readonly #fragmentSpecificationIri: string;
	readonly #refinementSelectors: readonly ISelector[];

	constructor(value: string, fragmentSpecificationIri: string, refinementSelectors: readonly ISelector[]) {
		super();
		this.#value = value;
		this.#fragmentSpecificationIri = fragmentSpecificationIri;
		this.#refinementSelectors = refinementSelectors;
	}

	collapseToEnd(): ISelector {
		return this;
	}

	collapseToStart(): ISelector {
		return this;
	}

	/**
	 * Null sends SelectorFactory.createRangeSelectors on to pair the two in a RangeSelector if
	 * their types match.
	 */
	createRangeSelectorTo(): null {
		return null;
	}

	getFragmentSpecificationIri(): string {
		return this.#fragmentSpecificationIri;
	}

	getRefinementSelectors(): readonly ISelector[] {
		return this.#refinementSelectors;
	}

	getValue(): string {
		return this.#value;
	}

	isRangeSelector(): boolean {
		return false;
	}
}
