/*
 * Stands for a place or range in a PDF whose page indices are known while the page sizes still
 * have to be fetched. Questions about the locator, the publication or the covered pages are
 * answered at once; the others wait for a PdfContentLocation, which later calls share. Comparisons
 * first turn both sides into such locations. Methods that make a new place hand the work to the
 * resolved location and wrap its answer again.
 */
import type { Locator } from "../../core/locators/Locator.ts";
import { logFailureAsWarning } from "../../core/logging/logFailure.ts";
import type {
	AnyLocation,
	IContentBlockTarget,
	IContentResolver,
	IUnresolvedContentLocation,
	NavigationItemReferenceOptions,
} from "../../engine/contracts/content.ts";
import { toContentLocation } from "../../engine/toContentLocation.ts";
import type { PdfNavigationItemReferences } from "../navigation/PdfNavigation.ts";
import { PdfFormatAdapterError, PdfFormatAdapterErrorType } from "../PdfFormatAdapterError.ts";
import type { PdfReaderDocument } from "../PdfReaderDocument.ts";
import type { PdfReaderPublication } from "../PdfReaderPublication.ts";
import { PdfContentLocation } from "./PdfContentLocation.ts";
import {
	isAtPageStart,
	type PdfPagePosition,
	type PdfUnresolvedPosition,
	selectCoveredPages,
} from "./PdfPagePosition.ts";

/** Knows its pages, but not yet how large they are. */
export class PdfUnresolvedContentLocation implements IUnresolvedContentLocation {
	readonly #locator: Locator;
	readonly #readerPublication: PdfReaderPublication;
	readonly #spine: readonly PdfReaderDocument[];
	readonly #start: PdfUnresolvedPosition;
	readonly #end: PdfUnresolvedPosition | null;
	/**
	 * Null before the first resolve and again after a failed one. It is filled from the start when
	 * the caller already holds the resolved location.
	 */
	#resolution: Promise<PdfContentLocation> | null;

	constructor(
		locator: Locator,
		readerPublication: PdfReaderPublication,
		spine: readonly PdfReaderDocument[],
		start: PdfUnresolvedPosition,
		end: PdfUnresolvedPosition | null,
		resolved: PdfContentLocation | null = null,
	) {
		this.#locator = locator;
		this.#readerPublication = readerPublication;
		this.#spine = spine;
		this.#start = start;
		this.#end = end;
		this.#resolution = resolved && Promise.resolve(resolved);
	}

	async collapseToEnd(): Promise<PdfUnresolvedContentLocation> {
		// Without an end the place is already a single point, so the same instance is returned and
		// no page size is fetched.
		return this.#end ? this.#wrap((await this.resolve()).collapseToEnd()) : this;
	}

	async collapseToStart(): Promise<PdfUnresolvedContentLocation> {
		return this.#end ? this.#wrap((await this.resolve()).collapseToStart()) : this;
	}

	contains(other: AnyLocation): Promise<boolean> {
		return this.#compare(other, (a, b) => a.contains(b));
	}

	async createRangeTo(endLocation: AnyLocation): Promise<PdfUnresolvedContentLocation> {
		// A failure on either side rejects here, unlike in the comparisons, which answer false.
		const [start, end] = await Promise.all([this.resolve(), this.#toContentLocation(endLocation)]);
		return this.#wrap(start.createRangeTo(end));
	}

	equals(other: AnyLocation): Promise<boolean> {
		return this.#compare(other, (a, b) => a.equals(b));
	}

	async fetchContentBlockTargets(): Promise<IContentBlockTarget[]> {
		return (await this.resolve()).fetchContentBlockTargets();
	}

	async fetchContentResolver(): Promise<IContentResolver> {
		return (await this.resolve()).fetchContentResolver();
	}

	async fetchNavigationItemReferences(
		options: NavigationItemReferenceOptions,
	): Promise<PdfNavigationItemReferences> {
		return (await this.resolve()).fetchNavigationItemReferences(options);
	}

	getLocator(): Locator {
		return this.#locator;
	}

	getReaderDocuments(): readonly PdfReaderDocument[] {
		// Works on the unresolved positions, so it can answer synchronously, before any page size
		// is known.
		return selectCoveredPages(this.#spine, this.#start, this.#end);
	}

	getReaderPublication(): PdfReaderPublication {
		return this.#readerPublication;
	}

	intersects(other: AnyLocation): Promise<boolean> {
		return this.#compare(other, (a, b) => a.intersects(b));
	}

	isAfter(other: AnyLocation): Promise<boolean> {
		return this.#compare(other, (a, b) => a.isAfter(b));
	}

	isBefore(other: AnyLocation): Promise<boolean> {
		return this.#compare(other, (a, b) => a.isBefore(b));
	}

	async isRange(): Promise<boolean> {
		return (await this.resolve()).isRange();
	}

	/** The same promise on every call, until it fails. */
	resolve(): Promise<PdfContentLocation> {
		// The promise is stored before it settles, so calls made in the meantime share one fetch.
		// A failure empties the field before it is passed on, so the next call tries again instead
		// of getting the old error.
		this.#resolution ??= this.#resolve().catch((error) => {
			this.#resolution = null;
			throw error;
		});
		return this.#resolution;
	}

	toJSON(): unknown {
		return this.#locator.toJSON();
	}

	async #resolve(): Promise<PdfContentLocation> {
		// A start without a point means the top left corner of its page. A start page outside the
		// spine rejects here, before the end is looked at.
		const start: PdfPagePosition = {
			pageIndex: this.#start.pageIndex,
			pageSize: await this.#fetchPageSize(this.#start.pageIndex),
			point: this.#start.point ?? { x: 0, y: 0 },
		};
		if (!this.#end) {
			return this.#createLocation(this.#locator, start, null);
		}
		// An end inside an existing page is kept as it is, together with the given locator. An end
		// that has no point, stands at the start of a page or lies behind the last page is moved
		// back below.
		if (this.#end.point && !isAtPageStart(this.#end) && this.#end.pageIndex < this.#spine.length) {
			const { pageIndex, point } = this.#end;
			const pageSize = await this.#fetchPageSize(pageIndex);
			return this.#createLocation(this.#locator, start, { pageIndex, pageSize, point });
		}
		// A range up to the start of a page ends with the page before.
		const pageIndex = Math.min(this.#end.pageIndex, this.#spine.length) - 1;
		// In a spine of 10 pages an end index of 10 gives 9, the last page, and an end at the top
		// of index 3 gives 2. If the start is on index 3 as well, end stays null and the result is
		// a single place.
		let end: PdfPagePosition | null = null;
		// Before the first page, or before the start, there is nothing to cover.
		if (pageIndex >= start.pageIndex) {
			const pageSize = await this.#fetchPageSize(pageIndex);
			// The bottom right corner, so that the page before is covered completely.
			end = { pageIndex, pageSize, point: { x: pageSize.width, y: pageSize.height } };
		}
		// The end was rewritten, so the locator is built anew from the two positions. It can
		// differ from the one that getLocator of this instance returns.
		const locator = this.#readerPublication.getLocatorBuilder().createPositionLocator(start, end);
		return this.#createLocation(locator, start, end);
	}

	async #fetchPageSize(pageIndex: number) {
		const readerDocument = this.#spine[pageIndex];
		// The message counts pages from 1: index 12 is reported as page 13.
		if (!readerDocument) {
			throw new PdfFormatAdapterError(
				PdfFormatAdapterErrorType.INVALID_LOCATOR,
				`Page number out of range: ${pageIndex + 1}`,
			);
		}
		return readerDocument.fetchPageSize();
	}

	#createLocation(locator: Locator, start: PdfPagePosition, end: PdfPagePosition | null): PdfContentLocation {
		return new PdfContentLocation(locator, this.#readerPublication, this.#spine, start, end);
	}

	#wrap(location: PdfContentLocation): PdfUnresolvedContentLocation {
		// Passing the resolved location along lets the new instance answer resolve without
		// fetching page sizes again.
		return new PdfUnresolvedContentLocation(
			location.getLocator(),
			this.#readerPublication,
			this.#spine,
			location.getStart(),
			location.getEnd(),
			location,
		);
	}

	/** What can't be compared is not equal, not inside, and neither before nor after. */
	async #compare(
		other: AnyLocation,
		compare: (a: PdfContentLocation, b: PdfContentLocation) => boolean,
	): Promise<boolean> {
		// An error from either side, or from the comparison itself, is logged and answered with
		// false. So false can also mean that the question had no answer.
		try {
			return compare(...(await Promise.all([this.resolve(), this.#toContentLocation(other)])));
		} catch (error) {
			logFailureAsWarning(error);
			return false;
		}
	}

	async #toContentLocation(other: AnyLocation): Promise<PdfContentLocation> {
		const location = await toContentLocation(other, this.#readerPublication);
		// A location of another class has no PDF positions to compare with. The comparisons turn
		// this error into false, while createRangeTo rejects with it.
		if (!(location instanceof PdfContentLocation)) {
			throw new PdfFormatAdapterError(
				PdfFormatAdapterErrorType.INVALID_LOCATION,
				"Expected a PdfContentLocation instance",
			);
		}
		return location;
	}
}
