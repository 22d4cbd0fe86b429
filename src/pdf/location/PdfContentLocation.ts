/*
 * Represents a place in a PDF as one or two page positions, together with a locator for the same
 * place. The constructor brings the two into agreement, and locations made by collapsing or by
 * spanning a range pass through it again by way of #derive. Comparisons read the positions, while
 * lines and JSON come from the locator. An instance doesn't change after construction, so methods
 * that yield a location return either the same object or a new one.
 */
import { Locator } from "../../core/locators/Locator.ts";
import { clamp } from "../../core/util/clamp.ts";
import type {
	IContentBlockTarget,
	IContentLocation,
	IContentResolver,
	NavigationItemReferenceOptions,
} from "../../engine/contracts/content.ts";
import { findNavigationItemReferences } from "../navigation/findNavigationItemReferences.ts";
import type { PdfNavigationItemReferences } from "../navigation/PdfNavigation.ts";
import { PdfFormatAdapterError, PdfFormatAdapterErrorType } from "../PdfFormatAdapterError.ts";
import type { PdfRect } from "../PdfFragmentSelector.ts";
import type { PdfReaderDocument } from "../PdfReaderDocument.ts";
import type { PdfReaderPublication } from "../PdfReaderPublication.ts";
import { comparePdfPagePositions, type PdfPagePosition, selectCoveredPages } from "./PdfPagePosition.ts";
import { getTextLines } from "./textLines.ts";

/**
 * Can be shared by all locations, since it holds no state and answers with empty text whatever it
 * is asked.
 */
const emptyContentResolver: IContentResolver = {
	getTextContent: () => "",
	getTextContentAfter: () => "",
	getTextContentBefore: () => "",
};

/** A point, or a range whose end is exclusive. */
export class PdfContentLocation implements IContentLocation {
	/**
	 * Not always the one given to the constructor: it is replaced when a position had to be moved.
	 */
	readonly #locator: Locator;
	readonly #readerPublication: PdfReaderPublication;
	readonly #spine: readonly PdfReaderDocument[];
	readonly #start: PdfPagePosition;
	/**
	 * Null marks a point. A range whose end equals its start is still a range, and equals() tells
	 * it from a point.
	 */
	readonly #end: PdfPagePosition | null;

	/** Positions outside their page are moved to its edge, and get a locator of their own. */
	constructor(
		locator: Locator,
		readerPublication: PdfReaderPublication,
		spine: readonly PdfReaderDocument[],
		start: PdfPagePosition,
		end: PdfPagePosition | null,
	) {
		// One position off its page is enough to rewrite the locator, which would otherwise still
		// name the old place. On a page 600 wide, a start at x 620 moves to 600, and the new
		// locator is written from there. It has a single selector, so separate lines are not kept.
		const isOutside = isOffPage(start) || (end !== null && isOffPage(end));
		this.#start = isOutside ? clampToPage(start) : start;
		this.#end = isOutside && end ? clampToPage(end) : end;
		this.#locator = isOutside
			? readerPublication.getLocatorBuilder().createPositionLocator(this.#start, this.#end)
			: locator;
		this.#readerPublication = readerPublication;
		this.#spine = spine;
	}

	getStart(): PdfPagePosition {
		return this.#start;
	}

	/** Null for a point. */
	getEnd(): PdfPagePosition | null {
		return this.#end;
	}

	/** Of a text on several lines, in their order; empty for other places. */
	getLines(): readonly PdfRect[] {
		// Taken from the selectors, because two positions don't tell where the lines between them
		// begin and end.
		return this.#end ? getTextLines(this.#locator.getSelectors()) : [];
	}

	collapseToEnd(): PdfContentLocation {
		// A point is returned as it is, so the result may be this very object.
		return this.#end
			? this.#collapse(this.#end, this.#getLocatorFactory().collapseRangeLocatorToEnd(this.#locator))
			: this;
	}

	collapseToStart(): PdfContentLocation {
		return this.#end
			? this.#collapse(this.#start, this.#getLocatorFactory().collapseRangeLocatorToStart(this.#locator))
			: this;
	}

	contains(other: IContentLocation): boolean {
		if (!this.#isComparableTo(other)) {
			return false;
		}
		const startOrder = comparePdfPagePositions(this.#start, other.#start);
		if (!this.#end) {
			// A point contains nothing but a point at the same position.
			return !other.#end && startOrder === 0;
		}
		const endOrder = comparePdfPagePositions(this.#end, other.#end ?? other.#start);
		// Another range may end where this one does, but a point there is already outside. With
		// equal x, a range from y 100 to 200 contains the range from 150 to 200 and the point at
		// 100, but not the point at 200.
		return startOrder <= 0 && (other.#end ? endOrder >= 0 : endOrder > 0);
	}

	createRangeTo(endLocation: IContentLocation): PdfContentLocation {
		if (!(endLocation instanceof PdfContentLocation)) {
			throw new PdfFormatAdapterError(
				PdfFormatAdapterErrorType.INVALID_LOCATION,
				"Expected a PdfContentLocation instance",
			);
		}
		if (endLocation.#readerPublication !== this.#readerPublication) {
			throw new PdfFormatAdapterError(
				PdfFormatAdapterErrorType.INVALID_LOCATION,
				"endLocation uses a different ReaderPublication instance",
			);
		}
		// Comes before collapsing, so that a range spanned to its equal stays whole and keeps its
		// locator with its lines.
		if (this.equals(endLocation)) {
			return this;
		}
		// The result reaches from the start of this location to the end of the other, whichever of
		// them are ranges.
		const start = this.collapseToStart();
		const end = endLocation.collapseToEnd();
		const order = comparePdfPagePositions(start.#start, end.#start);
		if (order > 0) {
			const [startSelector] = this.#locator.getSelectors();
			const [endSelector] = endLocation.#locator.getSelectors();
			throw new PdfFormatAdapterError(
				PdfFormatAdapterErrorType.INCOMPATIBLE_END_LOCATION,
				`endLocation is before startLocation, selector for startLocation: ${startSelector} endLocation: ${endSelector}`,
			);
		}
		// The other location ends exactly where this one starts. A point is returned, since a
		// range with an exclusive end would cover nothing.
		if (order === 0) {
			return start;
		}
		// A missing locator comes with the reason in `error`, which is passed on to the caller.
		const { locator, error } = this.#getLocatorFactory().createRangeLocator(start.#locator, end.#locator);
		if (!locator) {
			throw error;
		}
		return this.#derive(locator, start.#start, end.#start);
	}

	equals(other: IContentLocation): boolean {
		// For two points the last comparison is null against null, hence true. For a point and a
		// range it is false, even where both start at the same position.
		return (
			this.#isComparableTo(other) &&
			comparePdfPagePositions(this.#start, other.#start) === 0 &&
			(this.#end && other.#end
				? comparePdfPagePositions(this.#end, other.#end) === 0
				: this.#end === other.#end)
		);
	}

	/** The text at the start of the location, or the next one on its page. */
	async fetchContentBlockTargets(): Promise<IContentBlockTarget[]> {
		// A page index without an entry in the spine leads to an empty list, not to an error.
		const tree = await this.#spine[this.#start.pageIndex]?.fetchContentBlockTree();
		const target = tree?.findTarget(this.#start.point);
		return target ? [target] : [];
	}

	async fetchContentResolver(): Promise<IContentResolver> {
		return emptyContentResolver;
	}

	async fetchNavigationItemReferences(
		options: NavigationItemReferenceOptions,
	): Promise<PdfNavigationItemReferences> {
		const firstPage = this.#start.pageIndex;
		const lastPage = this.#end?.pageIndex ?? firstPage;
		const navigation = await this.#readerPublication.fetchPublicationNavigation();
		return findNavigationItemReferences(navigation, this.#spine, firstPage, lastPage, options);
	}

	getLocator(): Locator {
		return this.#locator;
	}

	getReaderDocuments(): readonly PdfReaderDocument[] {
		// The end's page is left out when the range stops at its corner: from index 2 to the
		// corner of index 4, pages 2 and 3 are returned.
		return selectCoveredPages(this.#spine, this.#start, this.#end);
	}

	getReaderPublication(): PdfReaderPublication {
		return this.#readerPublication;
	}

	intersects(other: IContentLocation): boolean {
		// The first check can't be dropped: isAfter and isBefore both answer false for a location
		// of another publication, which would then count as an overlap.
		return this.#isComparableTo(other) && !this.isAfter(other) && !this.isBefore(other);
	}

	isAfter(other: IContentLocation): boolean {
		if (!this.#isComparableTo(other)) {
			return false;
		}
		const order = comparePdfPagePositions(this.#start, other.#end ?? other.#start);
		// A range is over at its end, so starting there is already after it. Starting at the
		// position of a point is not, as the two coincide.
		return other.#end ? order >= 0 : order > 0;
	}

	isBefore(other: IContentLocation): boolean {
		if (!this.#isComparableTo(other)) {
			return false;
		}
		const order = comparePdfPagePositions(this.#end ?? this.#start, other.#start);
		// With equal x, a range up to y 200 lies before a point at 200 and doesn't intersect it,
		// whereas a range that starts at 200 does.
		return this.#end ? order <= 0 : order < 0;
	}

	isRange(): boolean {
		return this.#end !== null;
	}

	toJSON(): unknown {
		return this.#locator.toJSON();
	}

	/** Several lines would leave as many points. */
	#collapse(position: PdfPagePosition, locator: Locator): PdfContentLocation {
		if (this.getLines().length === 0) {
			return this.#derive(locator, position);
		}
		// One selector is written from the position, but the source URL is still that of the
		// collapsed locator.
		const point = this.#readerPublication.getLocatorBuilder().createPositionLocator(position);
		return this.#derive(new Locator(locator.getSourceUrl(), point.getSelectors()), position);
	}

	#isComparableTo(other: IContentLocation): other is PdfContentLocation {
		// The publication must be the same object; equal content is not enough.
		return other instanceof PdfContentLocation && other.#readerPublication === this.#readerPublication;
	}

	#getLocatorFactory() {
		return this.#readerPublication.getLocatorFactory();
	}

	/**
	 * Without an end the result is a point.
	 */
	#derive(locator: Locator, start: PdfPagePosition, end: PdfPagePosition | null = null): PdfContentLocation {
		return new PdfContentLocation(locator, this.#readerPublication, this.#spine, start, end);
	}
}

function isOffPage({ point: { x, y }, pageSize }: PdfPagePosition): boolean {
	// The edges belong to the page, so x equal to the width is inside. Without a known size, only
	// negative coordinates count as outside.
	return x < 0 || y < 0 || (pageSize !== null && (x > pageSize.width || y > pageSize.height));
}

function clampToPage({ pageIndex, point, pageSize }: PdfPagePosition): PdfPagePosition {
	return {
		pageIndex,
		pageSize,
		point: {
			x: clamp(point.x, 0, pageSize?.width ?? point.x),
			y: clamp(point.y, 0, pageSize?.height ?? point.y),
		},
	};
}
