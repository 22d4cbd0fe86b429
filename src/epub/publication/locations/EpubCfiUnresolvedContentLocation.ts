/*
 * Stands in for a location of which only the locator, the documents and the publication are at
 * hand. Questions about its place go through resolve(), which follows the CFI, keeps the promise
 * and shares it among callers. Operations that make a new location wrap the resolved result in
 * this class again, with the promise already fulfilled, so that no CFI is followed a second time.
 * Comparisons resolve both sides and turn a failure into false, while the other operations pass
 * the error on.
 */
import type {
	EpubCfiResolver,
	IEpubCfiIndirectionTarget,
} from "../../../containers/epubcfi/EpubCfiResolver.ts";
import { InternalError } from "../../../core/errors/InternalError.ts";
import type { Locator } from "../../../core/locators/Locator.ts";
import { logFailure } from "../../../core/logging/logFailure.ts";
import type { ContentBlockTargetFetchMode } from "../../../core/readingsystem/contentBlockEnumerations.ts";
import type {
	AnyLocation,
	IContentBlockTarget,
	IContentLocation,
	IContentResolver,
	IUnresolvedContentLocation,
	NavigationItemReferenceOptions,
} from "../../../engine/contracts/content.ts";
import { toContentLocation } from "../../../engine/toContentLocation.ts";
import type { IEpubReaderDocument } from "../../contracts.ts";
import {
	EpubFormatAdapterError,
	EpubFormatAdapterErrorType,
} from "../../documents/EpubFormatAdapterError.ts";
import type { EpubReaderPublication } from "../EpubReaderPublication.ts";
import type { EpubNavigationItemReferences } from "../navigation/EpubPublicationNavigation.ts";
import { EpubContentLocation } from "./EpubContentLocation.ts";
import { resolveCfiLocation } from "./resolveCfiLocation.ts";

/** How far the CFI was followed. */
export interface CfiResolution {
	readonly resolver: EpubCfiResolver;
	nextIndirection: IEpubCfiIndirectionTarget | null;
}

/** A location made from a CFI. Its documents are parsed when somebody wants to know more than its locator. */
export class EpubCfiUnresolvedContentLocation implements IUnresolvedContentLocation {
	readonly #locator: Locator;
	readonly #readerDocuments: readonly IEpubReaderDocument[];
	readonly #readerPublication: EpubReaderPublication;
	/**
	 * Null in a location that was wrapped around a resolved one, and after resolving has
	 * succeeded.
	 */
	#cfi: CfiResolution | null;
	/**
	 * Null before the first resolve() and again after a failed one.
	 */
	#resolution: Promise<EpubContentLocation> | null;

	/**
	 * Needs either a CFI or a resolution: with both null, resolve() can only fail.
	 */
	constructor(
		locator: Locator,
		readerDocuments: readonly IEpubReaderDocument[],
		readerPublication: EpubReaderPublication,
		cfi: CfiResolution | null,
		resolution: Promise<EpubContentLocation> | null = null,
	) {
		this.#locator = locator;
		this.#readerDocuments = readerDocuments;
		this.#readerPublication = readerPublication;
		this.#cfi = cfi;
		this.#resolution = resolution;
	}

	getLocator(): Locator {
		return this.#locator;
	}

	getReaderDocuments(): readonly IEpubReaderDocument[] {
		return this.#readerDocuments;
	}

	getReaderPublication(): EpubReaderPublication {
		return this.#readerPublication;
	}

	toJSON(): unknown {
		return this.#locator.toJSON();
	}

	/** The same promise on every call, until it fails: a mark outlives the chapter that had to be loaded again. */
	resolve(): Promise<EpubContentLocation> {
		// The promise kept is the one behind catch(), so callers that wait at the same time share
		// one attempt and see the same error. Clearing the field before rethrowing lets the next
		// call try again.
		this.#resolution ??= this.#resolve().catch((error) => {
			this.#resolution = null;
			throw error;
		});
		return this.#resolution;
	}

	async collapseToEnd(): Promise<EpubCfiUnresolvedContentLocation> {
		return wrapResolvedLocation((await this.resolve()).collapseToEnd());
	}

	async collapseToStart(): Promise<EpubCfiUnresolvedContentLocation> {
		return wrapResolvedLocation((await this.resolve()).collapseToStart());
	}

	/**
	 * Resolves both ends, and rejects when either fails or when the end lies before the start.
	 */
	async createRangeTo(endLocation: AnyLocation): Promise<EpubCfiUnresolvedContentLocation> {
		const [location, end] = await this.#resolveWith(endLocation);
		return wrapResolvedLocation(location.createRangeTo(end));
	}

	contains(other: AnyLocation): Promise<boolean> {
		return this.#compare(other, (location, resolved) => location.contains(resolved));
	}

	equals(other: AnyLocation): Promise<boolean> {
		return this.#compare(other, (location, resolved) => location.equals(resolved));
	}

	intersects(other: AnyLocation): Promise<boolean> {
		return this.#compare(other, (location, resolved) => location.intersects(resolved));
	}

	isAfter(other: AnyLocation): Promise<boolean> {
		return this.#compare(other, (location, resolved) => location.isAfter(resolved));
	}

	isBefore(other: AnyLocation): Promise<boolean> {
		return this.#compare(other, (location, resolved) => location.isBefore(resolved));
	}

	/**
	 * Rejects when resolving fails, unlike the comparisons above, which answer false.
	 */
	async isRange(): Promise<boolean> {
		return (await this.resolve()).isRange();
	}

	async fetchContentBlockTargets(fetchMode: ContentBlockTargetFetchMode): Promise<IContentBlockTarget[]> {
		const location: IContentLocation = await this.resolve();
		return location.fetchContentBlockTargets(fetchMode);
	}

	async fetchContentResolver(): Promise<IContentResolver> {
		return (await this.resolve()).fetchContentResolver();
	}

	async fetchNavigationItemReferences(
		options?: NavigationItemReferenceOptions,
	): Promise<EpubNavigationItemReferences> {
		return (await this.resolve()).fetchNavigationItemReferences(options);
	}

	async #resolve(): Promise<EpubContentLocation> {
		if (!this.#cfi) {
			throw new InternalError("EpubCfiUnresolvedContentLocation.resolver was null");
		}
		// The CFI is let go only after this await: had it been cleared earlier, a retry after a
		// failure would find null and end in the InternalError above.
		const location = await resolveCfiLocation(this, this.#cfi);
		// It holds on to parsed documents.
		this.#cfi = null;
		return location;
	}

	/** A failure is logged, and means no. */
	async #compare(
		other: AnyLocation,
		compare: (location: EpubContentLocation, other: EpubContentLocation) => boolean,
	): Promise<boolean> {
		// Covers resolving as well as comparing, so false from equals() or isBefore() can also
		// mean that one side could not be resolved.
		try {
			return compare(...(await this.#resolveWith(other)));
		} catch (error) {
			logFailure(error);
			return false;
		}
	}

	#resolveWith(other: AnyLocation): Promise<[EpubContentLocation, EpubContentLocation]> {
		// Both sides are resolved at the same time, and the first failure rejects the pair.
		return Promise.all([this.resolve(), this.#resolveOther(other)]);
	}

	async #resolveOther(other: AnyLocation): Promise<EpubContentLocation> {
		const location = await toContentLocation(other, this.#readerPublication);
		// Narrows the engine's general type: the comparisons read private fields that only
		// EpubContentLocation has.
		if (!(location instanceof EpubContentLocation)) {
			throw new EpubFormatAdapterError(
				EpubFormatAdapterErrorType.INCOMPATIBLE_LOCATION,
				"Incompatible ContentLocation instance.",
			);
		}
		return location;
	}
}

/**
 * The result needs no CFI, as its resolution is there from the start. Asking for the locator here
 * also computes one that was given as a function.
 */
function wrapResolvedLocation(location: EpubContentLocation): EpubCfiUnresolvedContentLocation {
	return new EpubCfiUnresolvedContentLocation(
		location.getLocator(),
		location.getReaderDocuments(),
		location.getReaderPublication(),
		null,
		Promise.resolve(location),
	);
}
