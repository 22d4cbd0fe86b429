/*
 * Turns URLs, texts and annotation records into locators, and derives collapsed and range locators
 * from existing ones. Parsing picks a path by the input's type; URLs, texts and records all end in
 * one step that separates the URL from its hash and asks the selector factory what the fragment
 * means. The inner steps throw, and only the public parse method turns that into a logged result.
 * The selector factory is the only state held.
 */
import { Logger } from "../logging/Logger.ts";
import { URL } from "../url/URL.ts";
import { URLUtils } from "../url/URLUtils.ts";
import { UnknownFragmentSelector } from "./FragmentSelector.ts";
import type { ISelector } from "./ISelector.ts";
import { Locator } from "./Locator.ts";
import { LocatorError, LocatorErrorType } from "./LocatorError.ts";
import type { SelectorFactory } from "./SelectorFactory.ts";

/**
 * Exactly one of the two fields is null, so testing one settles the other.
 */
export type LocatorResult = { locator: Locator; error: null } | { locator: null; error: LocatorError };

/** Makes locators, with the selectors of one publication format. */
export class LocatorFactory {
	readonly #selectorFactory: SelectorFactory;

	constructor(selectorFactory: SelectorFactory) {
		this.#selectorFactory = selectorFactory;
	}

	collapseRangeLocatorToEnd(locator: Locator): Locator {
		return new Locator(
			locator.getSourceUrl(),
			locator.getSelectors().map((selector) => selector.collapseToEnd()),
		);
	}

	collapseRangeLocatorToStart(locator: Locator): Locator {
		return new Locator(
			locator.getSourceUrl(),
			locator.getSelectors().map((selector) => selector.collapseToStart()),
		);
	}

	/** The caller decides what a failure means: it is not logged. */
	createRangeLocator(start: Locator, end: Locator): LocatorResult {
		// The URLs are compared as texts, so two spellings of one address count as different
		// resources.
		if (start.getSourceUrl() !== end.getSourceUrl()) {
			return failure(LocatorErrorType.INVALID_URL, "startLocator and endLocator have different sourceUrls.");
		}
		// The list is empty only when one of the locators has no selectors, for instance because
		// it names a whole resource.
		const selectors = this.#selectorFactory.createRangeSelectors(start.getSelectors(), end.getSelectors());
		return selectors.length
			? { locator: new Locator(start.getSourceUrl(), selectors), error: null }
			: failure(LocatorErrorType.UNABLE_TO_CREATE_RANGE_SELECTORS, "Unable to create rangeSelectors");
	}

	/** For embedders. */
	getSelectorFactory(): SelectorFactory {
		return this.#selectorFactory;
	}

	/**
	 * Takes a locator, a URL, a text, or a record: a locator's JSON form or a target of a web annotation.
	 * Never throws; a failure is logged and returned.
	 */
	parse(input: unknown, baseUrl?: URL | string | null): LocatorResult {
		try {
			return { locator: this.#parse(input, baseUrl), error: null };
		} catch (cause) {
			// A LocatorError keeps its own code. Anything else, such as the URIError from a
			// malformed percent-escape in a record's selector, becomes INVALID_LOCATOR_DATA with
			// the cause as its message.
			const error =
				cause instanceof LocatorError
					? cause
					: new LocatorError(LocatorErrorType.INVALID_LOCATOR_DATA, String(cause));
			Logger.logError(error);
			return { locator: null, error };
		}
	}

	/** For a place outside the publication: its fragment is kept as it is where no parser reads it. */
	parseLink(url: URL | string): Locator | null {
		const { locator } = this.parse(url);
		// Taken from the given text, because the locator's source URL no longer has it. "a#b#c"
		// gives "b#c"; a lone "#" at the end gives nothing, and the locator then stays without
		// selectors.
		const fragment = /#(.+)/s.exec(String(url))?.[1];
		return locator && fragment && locator.getSelectors().length === 0
			? new Locator(locator.getSourceUrl(), [new UnknownFragmentSelector(fragment, "", [])])
			: locator;
	}

	#parse(input: unknown, baseUrl: URL | string | null | undefined): Locator {
		// The same object comes back, not a copy, and baseUrl plays no part.
		if (input instanceof Locator) {
			return input;
		}
		if (input instanceof URL) {
			return this.#createFromUrl(input, []);
		}
		if (typeof input === "string") {
			// The guard spans the fragment as well: a malformed escape behind the "#" is also
			// reported as INVALID_URL, with the input as message.
			return orFail(LocatorErrorType.INVALID_URL, input, () =>
				this.#createFromUrl(new URL(input, baseUrl || undefined), []),
			);
		}
		// Null and arrays have the type "object" too; they are kept out here and end in the error
		// below.
		if (typeof input === "object" && input !== null && !Array.isArray(input)) {
			return this.#createFromRecord(input as Record<string, unknown>, baseUrl);
		}
		throw new LocatorError(
			LocatorErrorType.INVALID_LOCATOR_DATA,
			`Must be an object or string. Got: ${typeof input}`,
		);
	}

	#createFromRecord(record: Record<string, unknown>, baseUrl: URL | string | null | undefined): Locator {
		const { sourceUrl, selectors, source, id, selector } = record;
		// The order of these checks decides when a record has several of the fields: first a
		// locator's own JSON form, then "source", then "id".
		if (typeof sourceUrl === "string" && Array.isArray(selectors)) {
			return orFail(LocatorErrorType.INVALID_LOCATOR_DATA, `Invalid "sourceUrl": ${sourceUrl}`, () =>
				this.#createFromUrl(new URL(sourceUrl), this.#createFromFragments(selectors)),
			);
		}
		if (typeof source === "string") {
			const url = parseUrl(source, LocatorErrorType.INVALID_LOCATOR_DATA, `Invalid "source": ${source}`);
			return this.#createFromUrl(url, this.#selectorFactory.createFromSelectorData(selector));
		}
		if (typeof id === "string") {
			const url = parseUrl(id, LocatorErrorType.INVALID_LOCATOR_DATA, `Invalid "id": ${id}`);
			// An "id" with a fragment already names the place, so the record's selector is
			// ignored. Behind a "source" with a readable fragment it would become a refinement
			// instead.
			return this.#createFromUrl(url, url.hash ? [] : this.#selectorFactory.createFromSelectorData(selector));
		}
		// Without "source" and "id" the base URL stands for the resource itself, which makes sense
		// only if a selector says where in it.
		if (!baseUrl || selector === undefined || selector === null || selector === "") {
			throw new LocatorError(LocatorErrorType.INVALID_LOCATOR_DATA, 'Missing "source" or "id"');
		}
		const url =
			typeof baseUrl === "string"
				? parseUrl(baseUrl, LocatorErrorType.INVALID_URL, `Invalid baseUrl: ${baseUrl}`)
				: baseUrl;
		return this.#createFromUrl(url, this.#selectorFactory.createFromSelectorData(selector));
	}

	/** A fragment that gives a selector takes the given ones as its refinements; any other is dropped. */
	#createFromUrl(url: URL, selectors: readonly ISelector[]): Locator {
		// The hash can be passed as it is: createFromFragment cuts off a leading "#".
		const selector = this.#selectorFactory.createFromFragment(url.hash, selectors);
		return new Locator(URLUtils.getUrlWithoutHash(url), selector ? [selector] : selectors);
	}

	#createFromFragments(fragments: readonly unknown[]): ISelector[] {
		// Entries that are not texts, or that no parser reads, are left out without failing the
		// whole locator.
		return fragments
			.map((fragment) =>
				typeof fragment === "string" ? this.#selectorFactory.createFromFragment(fragment) : null,
			)
			.filter((selector): selector is ISelector => selector !== null);
	}
}

/**
 * Guards only the making of the URL, so an error in reading selectors afterwards reaches parse
 * with its own cause.
 */
function parseUrl(text: string, errorType: LocatorErrorType, errorMessage: string): URL {
	return orFail(errorType, errorMessage, () => new URL(text));
}

/** Whatever goes wrong inside is reported as this one error. */
function orFail<T>(errorType: LocatorErrorType, errorMessage: string, action: () => T): T {
	try {
		return action();
	} catch {
		// The cause is dropped, even if it was a LocatorError with another code.
		throw new LocatorError(errorType, errorMessage);
	}
}

function failure(errorType: LocatorErrorType, errorMessage: string): LocatorResult {
	return { locator: null, error: new LocatorError(errorType, errorMessage) };
}
