/*
 * Turns whatever a navigation was asked to show into one content location.
 * createContentLocationResolver() picks a resolver by the kind of target, and resolve() runs that
 * subclass's find() and feeds the outcome into a promise made in the constructor. cancel() rejects
 * the same promise, so whichever comes first, result, failure or cancellation, is what the caller
 * gets. Targets that can't be found or lie outside the view's documents mostly end in
 * RENDERABLE_DOCUMENT_PAGE_NOT_FOUND.
 */
import { LumestraErrorType } from "../../../core/errors/LumestraError.ts";
import type { IContentLocation, IUnresolvedContentLocation } from "../../contracts/content.ts";
import type { IReaderDocument, IReaderPublication, LocatorInput } from "../../contracts/publication.ts";
import { EngineError, EngineErrorType } from "../../EngineError.ts";
import { ReadingSystemUtils } from "../../ReadingSystemUtils.ts";

/** What a view can be asked to show. */
export type NavigationTarget =
	LocatorInput | IContentLocation | IUnresolvedContentLocation | ContentLocationResolver;

/** Finds the place of one navigation among the documents of its view. */
export abstract class ContentLocationResolver {
	/**
	 * Shared by all callers of resolve(). It settles once, so a resolver serves a single
	 * navigation: a second resolve() runs find() again but can't change an outcome already
	 * reached.
	 */
	readonly #promise: Promise<IContentLocation>;
	/**
	 * The Promise executor runs synchronously, so this and #reject are set before the constructor
	 * returns.
	 */
	#resolve!: (location: IContentLocation) => void;
	#reject!: (error: unknown) => void;
	#canceled = false;

	constructor() {
		this.#promise = new Promise((resolve, reject) => {
			this.#resolve = resolve;
			this.#reject = reject;
		});
		// A resolver may be cancelled before anybody waits for it.
		this.#promise.catch(() => {});
	}

	/** Rejects with "ABORTED" once cancelled, whatever is still being looked up. */
	resolve(
		readerDocuments: readonly IReaderDocument[],
		readerPublications: readonly IReaderPublication[],
	): Promise<IContentLocation> {
		// A find() that finishes after cancel() calls into a promise that is already settled,
		// which has no effect.
		this.find(readerDocuments, readerPublications).then(this.#resolve, this.#reject);
		return this.#promise;
	}

	/**
	 * Doesn't stop a lookup under way, only its effect. After the promise has settled the
	 * rejection is ignored too, yet isCanceled() still turns true.
	 */
	cancel(): void {
		this.#canceled = true;
		this.#reject(new EngineError(LumestraErrorType.ABORTED));
	}

	/** For embedders. */
	isCanceled(): boolean {
		return this.#canceled;
	}

	protected abstract find(
		readerDocuments: readonly IReaderDocument[],
		readerPublications: readonly IReaderPublication[],
	): Promise<IContentLocation>;
}

export class LocatorResolver extends ContentLocationResolver {
	readonly #locator: LocatorInput;

	constructor(locator: LocatorInput) {
		super();
		this.#locator = locator;
	}

	protected override async find(
		readerDocuments: readonly IReaderDocument[],
		readerPublications: readonly IReaderPublication[],
	): Promise<IContentLocation> {
		// The first publication to deliver a location wins and the failures of others are ignored:
		// if two of three reject, the third one's answer counts. Only when all reject, or the list
		// is empty, does the catch turn that into a not-found error.
		const location = await Promise.any(
			readerPublications.map((publication) => publication.fetchUnresolvedContentLocation(this.#locator)),
		).catch(() => {
			throw notFoundError(`LocatorResolver: No ContentLocation matching: ${locatorText(this.#locator)}`);
		});
		// Checked before resolve(), so no further lookup is spent on a document that this view
		// doesn't show.
		if (!isInView(location, readerDocuments)) {
			throw notFoundError(`LocatorResolver: ${documentText(location)}`);
		}
		return location.resolve();
	}
}

export class ReaderPublicationContentLocationResolver extends ContentLocationResolver {
	readonly #location: IContentLocation | IUnresolvedContentLocation;

	constructor(location: IContentLocation | IUnresolvedContentLocation) {
		super();
		this.#location = location;
	}

	protected override async find(readerDocuments: readonly IReaderDocument[]): Promise<IContentLocation> {
		const location = this.#location;
		if (!isInView(location, readerDocuments)) {
			throw notFoundError(
				"ReaderPublicationContentLocationResolver: ReaderDocument not part of ReaderView. " +
					`Locator: ${documentText(location)}`,
			);
		}
		// Only unresolved locations have a resolve() method; a location without one is already
		// final and is handed back as it is.
		return "resolve" in location ? location.resolve() : location;
	}
}

export class StartContentLocationResolver extends ContentLocationResolver {
	protected override async find([first]: readonly IReaderDocument[]): Promise<IContentLocation> {
		if (!first) {
			throw notFoundError("StartContentLocationResolver: no ReaderDocument");
		}
		return first.getContentLocation();
	}
}

/**
 * Leads to the end of one given document. It ignores the view's document list, so nothing here
 * checks that the document belongs to the view.
 */
export class DocumentEndResolver extends ContentLocationResolver {
	readonly #readerDocument: IReaderDocument;

	constructor(readerDocument: IReaderDocument) {
		super();
		this.#readerDocument = readerDocument;
	}

	/** Of a document that can't be had, only the beginning is known, and all its pages are one notice. */
	protected override find(): Promise<IContentLocation> {
		// The second handler covers only a failed fetch; an error thrown by collapseToEnd() would
		// still reject.
		return this.#readerDocument.fetchContentLocationForEntireDocument().then(
			(location) => location.collapseToEnd(),
			() => this.#readerDocument.getContentLocation(),
		);
	}
}

/**
 * Null means that there is no target to look up. A ready-made resolver is returned itself, not
 * wrapped, so cancelling the result cancels the caller's object. Whatever is neither kind of
 * content location is taken for a locator.
 */
export function createContentLocationResolver(
	target: NavigationTarget | null | undefined,
): ContentLocationResolver | null {
	if (target === null || target === undefined) {
		return null;
	}
	if (target instanceof ContentLocationResolver) {
		return target;
	}
	return ReadingSystemUtils.isContentLocation(target) ||
		ReadingSystemUtils.isUnresolvedContentLocation(target)
		? new ReaderPublicationContentLocationResolver(target)
		: new LocatorResolver(target);
}

type Place = Pick<IContentLocation, "getReaderDocuments">;

function isInView(location: Place, readerDocuments: readonly IReaderDocument[]): boolean {
	// Only the first document decides, compared by identity. A location without documents is never
	// in view.
	const [first] = location.getReaderDocuments();
	return first !== undefined && readerDocuments.includes(first);
}

function documentText(location: Place): string {
	return String(location.getReaderDocuments()[0]?.getLocator());
}

/** Hosts also send locators as plain records. */
function locatorText(locator: LocatorInput): string {
	const text = String(locator);
	return text === "[object Object]" ? JSON.stringify(locator) : text;
}

function notFoundError(message: string): EngineError {
	return new EngineError(EngineErrorType.RENDERABLE_DOCUMENT_PAGE_NOT_FOUND, message);
}
