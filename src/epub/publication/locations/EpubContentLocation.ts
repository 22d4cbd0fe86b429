/*
 * Places a point or a range by its documents and DOM positions, and answers questions of order
 * from these alone. Comparisons go through one check, that both sides are of this class and of the
 * same publication, and then hand spans to the functions of locationOrder. New locations come from
 * collapsing one or joining two, with the locator made by the publication's factory and the
 * positions worked out beside it. After construction nothing but the locator field changes, and
 * that only from a function to its result.
 */
import type { Locator } from "../../../core/locators/Locator.ts";
import type { ContentBlockTargetFetchMode } from "../../../core/readingsystem/contentBlockEnumerations.ts";
import type {
	IContentLocation,
	IContentResolver,
	NavigationItemReferenceOptions,
} from "../../../engine/contracts/content.ts";
import type {
	EpubContentLocationPositions,
	IEpubContentLocation,
	IEpubReaderDocument,
} from "../../contracts.ts";
import { compareDomPositions } from "../../documents/dom/domPositions.ts";
import {
	EpubFormatAdapterError,
	EpubFormatAdapterErrorType,
} from "../../documents/EpubFormatAdapterError.ts";
import type { EpubContentBlockTarget } from "../blocks/EpubContentBlockTarget.ts";
import { fetchContentBlockTargets } from "../blocks/fetchContentBlockTargets.ts";
import type { EpubReaderPublication } from "../EpubReaderPublication.ts";
import type { EpubNavigationItemReferences } from "../navigation/EpubPublicationNavigation.ts";
import { fetchNavigationItemReferences } from "../navigation/fetchNavigationItemReferences.ts";
import { EpubContentResolver } from "./EpubContentResolver.ts";
import {
	areSpansEqual,
	doesSpanContain,
	doSpansIntersect,
	isSpanAfter,
	isSpanBefore,
	type LocationSpan,
} from "./locationOrder.ts";
import { createDomRangeForReaderDocument } from "./locationsInDocument.ts";

/** A point or a range in the documents of one EPUB, with the locator that names it outside the page. */
export class EpubContentLocation implements IEpubContentLocation {
	/**
	 * A function until the first getLocator(), then the locator it returned.
	 */
	#locator: Locator | (() => Locator);
	readonly #readerDocuments: readonly [IEpubReaderDocument, ...IEpubReaderDocument[]];
	readonly #readerPublication: EpubReaderPublication;
	/**
	 * The start belongs to the first document and the end to the last; a point has no end.
	 */
	readonly #positions: EpubContentLocationPositions;

	/**
	 * Takes the documents that the location spans, in spine order. A locator that costs time can be given as a
	 * function: most locations are only compared.
	 */
	constructor(
		locator: Locator | (() => Locator),
		readerDocuments: readonly IEpubReaderDocument[],
		readerPublication: EpubReaderPublication,
		positions: EpubContentLocationPositions,
	) {
		// Taking the list apart shows the type checker that it isn't empty, and makes a copy that
		// later changes to the caller's array don't reach.
		const [first, ...others] = readerDocuments;
		if (!first) {
			throw new EpubFormatAdapterError(EpubFormatAdapterErrorType.INVALID_READER_DOCUMENT);
		}
		this.#locator = locator;
		this.#readerDocuments = [first, ...others];
		this.#readerPublication = readerPublication;
		this.#positions = positions;
	}

	getLocator(): Locator {
		// The function is replaced by its result, so later calls give the same Locator object
		// without computing it again.
		if (typeof this.#locator === "function") {
			this.#locator = this.#locator();
		}
		return this.#locator;
	}

	getPositions(): EpubContentLocationPositions {
		return this.#positions;
	}

	getReaderDocuments(): readonly [IEpubReaderDocument, ...IEpubReaderDocument[]] {
		return this.#readerDocuments;
	}

	getReaderPublication(): EpubReaderPublication {
		return this.#readerPublication;
	}

	isRange(): boolean {
		return this.#positions.end !== undefined;
	}

	toJSON(): unknown {
		return this.getLocator().toJSON();
	}

	collapseToStart(): EpubContentLocation {
		const locator = this.#readerPublication
			.getLocatorFactory()
			.collapseRangeLocatorToStart(this.getLocator());
		// The start lies in the first document, so the others are dropped. A point must not keep
		// documents it doesn't reach, since the last one counts in comparisons.
		return new EpubContentLocation(locator, [this.#readerDocuments[0]], this.#readerPublication, {
			start: this.#positions.start,
			sideBiasBefore: false,
		});
	}

	collapseToEnd(): EpubContentLocation {
		const locator = this.#readerPublication.getLocatorFactory().collapseRangeLocatorToEnd(this.getLocator());
		// A point has no end, so its start is used. For a range this is the exclusive end, which
		// contains() of that range counts as outside.
		return new EpubContentLocation(locator, [this.#getLastDocument()], this.#readerPublication, {
			start: this.#positions.end ?? this.#positions.start,
			sideBiasBefore: false,
		});
	}

	contains(other: IContentLocation): boolean {
		return this.#compare(other, doesSpanContain);
	}

	equals(other: IContentLocation): boolean {
		return this.#compare(other, areSpansEqual);
	}

	intersects(other: IContentLocation): boolean {
		return this.#compare(other, doSpansIntersect);
	}

	isAfter(other: IContentLocation): boolean {
		return this.#compare(other, isSpanAfter);
	}

	isBefore(other: IContentLocation): boolean {
		return this.#compare(other, isSpanBefore);
	}

	/** From the start of this location to the end of the other. */
	createRangeTo(endLocation: IContentLocation): EpubContentLocation {
		if (!this.#isComparable(endLocation)) {
			throw new EpubFormatAdapterError(
				EpubFormatAdapterErrorType.INCOMPATIBLE_LOCATION,
				"Incompatible ContentLocation instance.",
			);
		}
		const { start } = this.#positions;
		// An end location that is a range lends its end, so that it is covered too; this
		// location's own end plays no part.
		const end = endLocation.#positions.end ?? endLocation.#positions.start;
		const firstIndex = this.#readerDocuments[0].getIndexInSpine();
		const lastIndex = endLocation.#getLastDocument().getIndexInSpine();
		// The spine decides first, and the positions only within one document. A start in document
		// 2 and an end in document 4 give -2, whatever their positions are.
		const order = firstIndex - lastIndex || compareDomPositions(start, end);
		if (order > 0) {
			throw incompatibleEnd(
				`endLocation is before startLocation, selector for startLocation: ${this.getLocator().getSelectors()[0]}` +
					` endLocation: ${endLocation.getLocator().getSelectors()[0]}`,
			);
		}
		// Start and end are one place, and a range without content is represented as a point.
		if (order === 0) {
			return this.collapseToStart();
		}
		const { locator, error } = this.#readerPublication
			.getLocatorFactory()
			.createRangeLocator(this.getLocator(), endLocation.getLocator());
		if (!locator) {
			throw incompatibleEnd(`${error.errorType}, ${error.errorMessage}`);
		}
		// The end of slice() is exclusive, hence the + 1: indexes 2 and 4 give the documents 2, 3
		// and 4.
		const readerDocuments =
			firstIndex === lastIndex
				? [this.#readerDocuments[0]]
				: this.#readerPublication.getSpine().slice(firstIndex, lastIndex + 1);
		return new EpubContentLocation(locator, readerDocuments, this.#readerPublication, {
			start,
			end,
			sideBiasBefore: false,
		});
	}

	/** For the text of the first document only. */
	async fetchContentResolver(): Promise<IContentResolver> {
		const [readerDocument] = this.#readerDocuments;
		const sourceDocument = await readerDocument.fetchDomDocument();
		// A range over several documents is cut at the end of the first. An empty document gives
		// null, from which the resolver makes empty text.
		return new EpubContentResolver(createDomRangeForReaderDocument(this, readerDocument, sourceDocument));
	}

	fetchContentBlockTargets(fetchMode: ContentBlockTargetFetchMode): Promise<EpubContentBlockTarget[]> {
		return fetchContentBlockTargets(this, fetchMode);
	}

	fetchNavigationItemReferences(
		options: NavigationItemReferenceOptions = {},
	): Promise<EpubNavigationItemReferences> {
		return fetchNavigationItemReferences(this, options);
	}

	#compare(
		other: IContentLocation,
		compare: (span: LocationSpan, otherSpan: LocationSpan) => boolean,
	): boolean {
		// Locations that can't be compared give false for each question, so false from isBefore()
		// doesn't prove the same place or a later one.
		return this.#isComparable(other) && compare(this.#getSpan(), other.#getSpan());
	}

	#isComparable(other: unknown): other is EpubContentLocation {
		// The publication is compared by identity, as positions in different books have no common
		// order.
		return other instanceof EpubContentLocation && other.#readerPublication === this.#readerPublication;
	}

	#getSpan(): LocationSpan {
		return {
			firstDocument: this.#readerDocuments[0],
			lastDocument: this.#getLastDocument(),
			start: this.#positions.start,
			end: this.#positions.end ?? null,
		};
	}

	#getLastDocument(): IEpubReaderDocument {
		return this.#readerDocuments[this.#readerDocuments.length - 1] ?? this.#readerDocuments[0];
	}
}

function incompatibleEnd(message: string): EpubFormatAdapterError {
	return new EpubFormatAdapterError(EpubFormatAdapterErrorType.INCOMPATIBLE_END_LOCATION, message);
}
