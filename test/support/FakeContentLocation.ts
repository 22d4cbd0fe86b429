/*
 * Models places in a publication as plain numbers, so that comparing, containing and ordering
 * locations is arithmetic. A place is the index of its document times `documentLength` plus the
 * page within it, and pages may be fractional. Locators carry the same place as a source URL with
 * a page selector, and `fromLocator` and `getLocator` convert between the two forms. The
 * unresolved variant wraps a finished location and answers its comparisons through promises, after
 * turning locators into locations.
 */
import { FragmentSelector } from "../../src/core/locators/FragmentSelector.ts";
import type { IFragmentSelectorParser, ISelector } from "../../src/core/locators/ISelector.ts";
import { Locator } from "../../src/core/locators/Locator.ts";
import type {
	AnyLocation,
	IContentLocation,
	IContentResolver,
	IUnresolvedContentLocation,
} from "../../src/engine/contracts/content.ts";
import type { IReaderDocument } from "../../src/engine/contracts/publication.ts";
import { NavigationItemReferences } from "../../src/engine/navigationReferences.ts";
import type { FakeReaderPublication } from "./FakeReaderPublication.ts";

/** Documents have fewer pages than this, so one number orders all places of a publication. */
const documentLength = 1000;

/** A fragment such as "page=2.5" or "page=2,4": pages are counted from 0, the end is exclusive. */
class PageSelector extends FragmentSelector {
	readonly start: number;
	readonly end: number;

	constructor(start: number, end: number) {
		super();
		this.start = start;
		this.end = end;
	}

	collapseToEnd = (): ISelector => new PageSelector(this.end, this.end);
	collapseToStart = (): ISelector => new PageSelector(this.start, this.start);
	/**
	 * Runs from the start of this selector to the end of the other: "page=1,2" and "page=4,6" give
	 * "page=1,6".
	 */
	createRangeSelectorTo = (other: ISelector): ISelector | null =>
		other instanceof PageSelector ? new PageSelector(this.start, other.end) : null;
	getFragmentSpecificationIri = (): string => "https://book.test/pages";
	getRefinementSelectors = (): readonly ISelector[] => [];
	getValue = (): string => `page=${this.start}${this.isRangeSelector() ? `,${this.end}` : ""}`;
	isRangeSelector = (): boolean => this.end !== this.start;
}

export const pageFragmentParser: IFragmentSelectorParser = {
	canParseFragment: (fragment) => fragment.startsWith("page="),
	getFragmentSpecificationIri: () => "https://book.test/pages",
	parseFragment(fragment) {
		// "page=2,4" gives 2 and 4. "page=2" has no second part, so the end falls back to the
		// start and the selector is a point.
		const [start = 0, end = start] = fragment.slice("page=".length).split(",").map(Number);
		return new PageSelector(start, end);
	},
};

/** A place given by document and page. Its text reads "1:2.5", or "1:0-1:3" for a range. */
export class FakeContentLocation implements IContentLocation {
	readonly publication: FakeReaderPublication;
	readonly start: number;
	readonly end: number;

	/**
	 * Takes places that already include the offset of their document. Code outside the class goes
	 * through `create` or `fromLocator`, which add it.
	 */
	private constructor(publication: FakeReaderPublication, start: number, end: number) {
		this.publication = publication;
		this.start = start;
		this.end = end;
	}

	static create(
		readerDocument: IReaderDocument,
		startPage: number,
		endPage = startPage,
	): FakeContentLocation {
		// Page 2.5 of the document with index 1 becomes 1002.5.
		const offset = readerDocument.getIndexInSpine() * documentLength;
		const publication = readerDocument.getReaderPublication() as FakeReaderPublication;
		return new FakeContentLocation(publication, offset + startPage, offset + endPage);
	}

	/**
	 * Finds the document by its source URL and fails if the spine has none. Only the first
	 * selector counts; without a page selector there, the location is the start of the document.
	 */
	static fromLocator(publication: FakeReaderPublication, locator: Locator): FakeContentLocation {
		const document = publication
			.getSpine()
			.find((candidate) => candidate.getLocator().getSourceUrl() === locator.getSourceUrl());
		if (!document) {
			throw new Error(`No document for ${locator}`);
		}
		const [selector] = locator.getSelectors();
		return selector instanceof PageSelector
			? FakeContentLocation.create(document, selector.start, selector.end)
			: FakeContentLocation.create(document, 0);
	}

	/** Within the given document, in pages. */
	getStartIn(readerDocument: IReaderDocument): number {
		// A location that begins in an earlier document starts at 0 here. For the document with
		// index 1, 1002.5 gives 2.5 and 800 gives 0.
		return Math.max(0, this.start - readerDocument.getIndexInSpine() * documentLength);
	}

	/**
	 * These members are arrow functions in fields, so they keep their `this` when
	 * `createUnresolvedLocation` hands them on without the object.
	 */
	collapseToEnd = () => new FakeContentLocation(this.publication, this.end, this.end);
	collapseToStart = () => new FakeContentLocation(this.publication, this.start, this.start);
	contains = (other: IContentLocation) => {
		const { start, end } = other as FakeContentLocation;
		// The end is exclusive: a range from 1 to 3 contains the point 2 but not the point 3. A
		// point has no inside, so the last condition lets it contain itself.
		return this.start <= start && end <= this.end && (start < this.end || !this.isRange());
	};
	createRangeTo = (other: IContentLocation) =>
		new FakeContentLocation(this.publication, this.start, (other as FakeContentLocation).end);
	/**
	 * Compares the written places, so the publication plays no part.
	 */
	equals = (other: IContentLocation) => String(this) === String(other);
	fetchContentBlockTargets = async () => [];
	fetchContentResolver = async (): Promise<IContentResolver> => ({
		getTextContent: () => String(this),
		getTextContentAfter: () => "",
		getTextContentBefore: () => "",
	});
	fetchNavigationItemReferences = async () => new NavigationItemReferences([], [], []);
	getLocator = () => {
		const [document] = this.getReaderDocuments();
		// Both ends are counted from the document of the start. A range from 1 to 1002 becomes
		// "page=1,1002" in the first document, and `fromLocator` turns that back into the same
		// range.
		const offset = Math.floor(this.start / documentLength) * documentLength;
		return new Locator(document?.getLocator().getSourceUrl() ?? "", [
			new PageSelector(this.start - offset, this.end - offset),
		]);
	};
	getReaderDocuments = (): readonly IReaderDocument[] => {
		const first = Math.floor(this.start / documentLength);
		// A range that ends at 1000 stops just before the second document, so rounding up and
		// subtracting one leaves only the first. An end of 1001 includes the second.
		const last = this.isRange() ? Math.ceil(this.end / documentLength) - 1 : first;
		return this.publication.getSpine().slice(first, last + 1);
	};
	getReaderPublication = () => this.publication;
	intersects = (other: IContentLocation) => !this.isAfter(other) && !this.isBefore(other);
	/**
	 * Asks the other location, so that the two directions can't disagree.
	 */
	isAfter = (other: IContentLocation): boolean => other.isBefore(this);
	isBefore = (other: IContentLocation) => {
		const { start } = other as FakeContentLocation;
		// With its exclusive end, a range from 1 to 3 is before the point 3, while the point 3
		// isn't before itself.
		return this.isRange() ? this.end <= start : this.end < start;
	};
	isRange = () => this.end > this.start;
	toJSON = () => this.getLocator().toJSON();
	toString(): string {
		const write = (place: number) => `${Math.floor(place / documentLength)}:${place % documentLength}`;
		return this.isRange() ? `${write(this.start)}-${write(this.end)}` : write(this.start);
	}
}

/** Resolves to the given location. */
export function createUnresolvedLocation(location: FakeContentLocation): IUnresolvedContentLocation {
	// Whatever isn't a Locator is taken to be a FakeContentLocation, without a check.
	const read = (other: AnyLocation) =>
		other instanceof Locator
			? FakeContentLocation.fromLocator(location.publication, other)
			: (other as FakeContentLocation);
	return {
		collapseToEnd: async () => createUnresolvedLocation(location.collapseToEnd()),
		collapseToStart: async () => createUnresolvedLocation(location.collapseToStart()),
		contains: async (other) => location.contains(read(other)),
		createRangeTo: async (other) => createUnresolvedLocation(location.createRangeTo(read(other))),
		equals: async (other) => location.equals(read(other)),
		fetchContentBlockTargets: location.fetchContentBlockTargets,
		fetchContentResolver: location.fetchContentResolver,
		fetchNavigationItemReferences: location.fetchNavigationItemReferences,
		getLocator: location.getLocator,
		getReaderDocuments: location.getReaderDocuments,
		getReaderPublication: location.getReaderPublication,
		intersects: async (other) => location.intersects(read(other)),
		isAfter: async (other) => location.isAfter(read(other)),
		isBefore: async (other) => location.isBefore(read(other)),
		isRange: async () => location.isRange(),
		resolve: async () => location,
		toJSON: location.toJSON,
	};
}
