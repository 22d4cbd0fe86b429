/** The JSON form of a selector: any record with a text `type`. */
export interface ISelectorData {
	type: string;
	[field: string]: unknown;
}

export const SelectorType = {
	CSS_SELECTOR: "CssSelector",
	FRAGMENT_SELECTOR: "FragmentSelector",
	RANGE_SELECTOR: "RangeSelector",
	SVG_SELECTOR: "SvgSelector",
	TEXT_QUOTE_SELECTOR: "TextQuoteSelector",
	TEXT_POSITION_SELECTOR: "TextPositionSelector",
	XPATH_SELECTOR: "XPathSelector",
} as const;
export type SelectorType = (typeof SelectorType)[keyof typeof SelectorType];

/** The specifications that fragment selectors conform to, as the Web Annotation Data Model names them. */
export const FragmentSpecificationIri = {
	CSV: "http://tools.ietf.org/rfc/rfc7111",
	EPUB3: "http://www.idpf.org/epub/linking/cfi/epub-cfi.html",
	HTML: "http://tools.ietf.org/rfc/rfc3236",
	MEDIA: "http://www.w3.org/TR/media-frags/",
	PDF: "http://tools.ietf.org/rfc/rfc3778",
	PLAIN_TEXT: "http://tools.ietf.org/rfc/rfc5147",
	RDF_XML: "http://tools.ietf.org/rfc/rfc3870",
	SVG: "http://www.w3.org/TR/SVG/",
	XML: "http://tools.ietf.org/rfc/rfc3023",
} as const;
export type FragmentSpecificationIri =
	(typeof FragmentSpecificationIri)[keyof typeof FragmentSpecificationIri];

/** Names a position or a range inside one resource. */
export interface ISelector {
	collapseToEnd(): ISelector;
	collapseToStart(): ISelector;
	/** Null when this kind of selector cannot build a range to the other one. */
	createRangeSelectorTo(other: ISelector): ISelector | null;
	getRefinementSelectors(): readonly ISelector[];
	getType(): string;
	isRangeSelector(): boolean;
	toJSON(): ISelectorData;
	toString(): string;
}

export interface IFragmentSelector extends ISelector {
	/** For embedders. */
	getFragmentSpecificationIri(): string;
	/** The fragment without "#". */
	getValue(): string;
}

/** What parsers may ask of the factory that calls them. */
export interface ISelectorFactory {
	createFromFragment(fragment: string, refinementSelectors?: readonly ISelector[]): ISelector | null;
	/** Takes one record or a list of them. */
	createFromSelectorData(selectorData: unknown): ISelector[];
	getFragmentSelectorParsers(): readonly IFragmentSelectorParser[];
}

export interface IFragmentSelectorParser {
	canParseFragment(fragment: string): boolean;
	getFragmentSpecificationIri(): string;
	parseFragment(
		fragment: string,
		factory: ISelectorFactory,
		refinementSelectors: readonly ISelector[],
	): ISelector | null;
}

export interface ISelectorDataParser {
	canParseSelectorData(selectorData: ISelectorData): boolean;
	parseSelectorData(selectorData: ISelectorData, factory: ISelectorFactory): ISelector | null;
}
