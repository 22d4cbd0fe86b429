/*
 * Assigns annotations to reader documents and, where possible, to an exact content location, and
 * reports the outcome through two callbacks. An annotation enters through place(), which parks it
 * as pending, registers a ready location or asks for a look-up of its locator. A registered but
 * unresolved location is resolved at once if one of its documents is loaded, and otherwise when
 * handleLoadedDocument() names one. When the publications change, displaced and pending
 * annotations go through place() again. Awaited results are only used if they still fit the state
 * found afterwards.
 */
import { getOrCreate } from "../../core/collections/getOrCreate.ts";
import { logFailure } from "../../core/logging/logFailure.ts";
import type { AnyLocation, IContentLocation, IUnresolvedContentLocation } from "../contracts/content.ts";
import type { IReaderDocument, IReaderPublication, LocatorInput } from "../contracts/publication.ts";
import { ReadingSystemUtils } from "../ReadingSystemUtils.ts";
import { AnnotationLookUps } from "./AnnotationLookUps.ts";
import type { ReaderViewAnnotation } from "./ReaderViewAnnotation.ts";

/**
 * What the owner supplies. onPlaced runs after the location was set on the annotation, onDisplaced
 * after it was forgotten.
 */
export interface AnnotationPlacementParts {
	getVisibleRange(): IContentLocation | null;
	isReaderDocumentLoaded(readerDocument: IReaderDocument): boolean;
	/** The annotation has an exact location now. */
	onPlaced(annotation: ReaderViewAnnotation): void;
	/** The publication that it was placed in is gone. */
	onDisplaced(annotation: ReaderViewAnnotation): void;
}

/**
 * Knows where the annotations of a layer belong in what the view shows. The exact place of a locator is only looked
 * up once its document is loaded, for that takes the parsed document.
 */
export class AnnotationPlacement {
	readonly #parts: AnnotationPlacementParts;
	#publications: readonly IReaderPublication[] = [];
	/** Those without a place in the first publication. */
	readonly #pending = new Set<ReaderViewAnnotation>();
	/**
	 * The inverse of #documents, so #register and remove() must change both together.
	 */
	readonly #byDocument = new Map<IReaderDocument, Set<ReaderViewAnnotation>>();
	readonly #documents = new Map<ReaderViewAnnotation, readonly IReaderDocument[]>();
	readonly #lookUps: AnnotationLookUps;

	constructor(parts: AnnotationPlacementParts) {
		this.#parts = parts;
		this.#lookUps = new AnnotationLookUps(() => parts.getVisibleRange());
	}

	getAnnotations(readerDocument: IReaderDocument): Iterable<ReaderViewAnnotation> {
		return this.#byDocument.get(readerDocument) ?? [];
	}

	/**
	 * Only the first publication counts here: with publications A and B, a location in B becomes
	 * pending. An exact location in A reaches onPlaced before this returns, while a locator needs
	 * an asynchronous look-up.
	 */
	place(annotation: ReaderViewAnnotation, location: AnyLocation | LocatorInput): void {
		const [publication] = this.#publications;
		const isLocation =
			ReadingSystemUtils.isContentLocation(location) ||
			ReadingSystemUtils.isUnresolvedContentLocation(location);
		if (!publication || (isLocation && location.getReaderPublication() !== publication)) {
			this.#pending.add(annotation);
		} else if (isLocation) {
			void this.#register(annotation, location);
		} else {
			this.#lookUps.add({ annotation, run: () => this.#locate(annotation, location, publication) });
		}
	}

	/**
	 * Ends the bookkeeping only. A look-up under way isn't stopped; it finds out afterwards that
	 * the annotation was destroyed or has another location.
	 */
	remove(annotation: ReaderViewAnnotation): void {
		this.#pending.delete(annotation);
		for (const readerDocument of this.#documents.get(annotation) ?? []) {
			const annotations = this.#byDocument.get(readerDocument);
			annotations?.delete(annotation);
			if (annotations?.size === 0) {
				// An empty set would keep the document referenced as a key of the map.
				this.#byDocument.delete(readerDocument);
			}
		}
		this.#documents.delete(annotation);
	}

	handleLoadedDocument(readerDocument: IReaderDocument): void {
		for (const annotation of this.getAnnotations(readerDocument)) {
			const location = annotation.getUnresolvedLocation();
			// Annotations with an exact place have no unresolved location and need no further
			// look-up.
			if (location) {
				this.#lookUps.add({ annotation, run: () => this.#resolve(annotation, location) });
			}
		}
	}

	setPublications(publications: readonly IReaderPublication[]): void {
		const previous = this.#publications;
		this.#publications = publications;
		if (
			publications.length === previous.length &&
			previous.every((publication) => publications.includes(publication))
		) {
			return;
		}
		for (const [annotation, [readerDocument]] of this.#documents) {
			// The first document stands for the whole location when publications are compared.
			if (readerDocument && !publications.includes(readerDocument.getReaderPublication())) {
				this.remove(annotation);
				annotation.forgetLocation();
				this.#parts.onDisplaced(annotation);
				// Must come after remove(), which also deletes the annotation from the pending
				// ones.
				this.#pending.add(annotation);
			}
		}
		// Copied and emptied first, because place() may put an annotation back, and it must then
		// stay for the next change.
		const pending = [...this.#pending];
		this.#pending.clear();
		for (const annotation of pending) {
			// A locator rather than the original location, which belongs to one publication and
			// would be turned down under another.
			this.place(annotation, annotation.getCreationLocator());
		}
	}

	/**
	 * While this waits, the annotation is neither pending nor registered, so setPublications()
	 * can't find it. Therefore a change of the first publication is noticed here, and the same
	 * locator goes through place() again. With no result, or after a failure, the annotation is
	 * pending until the publications change.
	 */
	async #locate(
		annotation: ReaderViewAnnotation,
		locator: LocatorInput,
		publication: IReaderPublication,
	): Promise<void> {
		if (annotation.isDestroyed()) {
			return;
		}
		const isWanted = () => !annotation.isDestroyed() && publication === this.#publications[0];
		let location: IUnresolvedContentLocation | null = null;
		try {
			location = await publication.fetchUnresolvedContentLocation(locator);
		} catch (error) {
			if (isWanted()) {
				logFailure(error);
			}
		}
		if (isWanted()) {
			if (location) {
				await this.#register(annotation, location);
			} else {
				this.#pending.add(annotation);
			}
		} else if (!annotation.isDestroyed()) {
			this.place(annotation, locator);
		}
	}

	/**
	 * The promise lasts until a resolution begun here has ended, so a look-up that waits for run()
	 * can compare the exact place afterwards.
	 */
	async #register(
		annotation: ReaderViewAnnotation,
		location: IContentLocation | IUnresolvedContentLocation,
	): Promise<void> {
		const readerDocuments = location.getReaderDocuments();
		this.#documents.set(annotation, readerDocuments);
		for (const readerDocument of readerDocuments) {
			getOrCreate(this.#byDocument, readerDocument, () => new Set()).add(annotation);
		}
		// Has to precede both branches: #resolve gives up at once if the annotation doesn't hold
		// this very location.
		annotation.setLocation(location);
		if (ReadingSystemUtils.isContentLocation(location)) {
			this.#parts.onPlaced(annotation);
		} else if (readerDocuments.some((readerDocument) => this.#parts.isReaderDocumentLoaded(readerDocument))) {
			await this.#resolve(annotation, location);
		}
	}

	/**
	 * The unresolved location object itself marks the request. If two runs for it overlap, the
	 * first to finish replaces it and the other result is dropped. After a failure it stays, so
	 * the next loaded document of the annotation starts another attempt.
	 */
	async #resolve(annotation: ReaderViewAnnotation, location: IUnresolvedContentLocation): Promise<void> {
		// Meanwhile it may be destroyed or placed anew, or another of its documents may be loaded.
		const isWanted = () => annotation.getUnresolvedLocation() === location;
		if (!isWanted()) {
			return;
		}
		try {
			const resolved = await location.resolve();
			if (isWanted()) {
				annotation.setLocation(resolved);
				this.#parts.onPlaced(annotation);
			}
		} catch (error) {
			if (isWanted()) {
				logFailure(error);
			}
		}
	}
}
