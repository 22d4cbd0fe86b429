import { logFailure } from "../../core/logging/logFailure.ts";
import type { ReaderViewPageProgressionDirection } from "../../core/readingsystem/viewEnumerations.ts";
import type { IReaderDocument, IReaderPublication } from "../contracts/publication.ts";
import { InternalReaderViewEvent } from "../events/internalReaderViewEvents.ts";
import type { ReaderViewModel } from "./ReaderViewModel.ts";
import {
	checkReaderDocuments,
	fetchPreferredPageAspectRatio,
	findPageProgressionDirection,
	keepRenderableDocuments,
} from "./readerDocumentList.ts";

/** The documents of a view, and what their publication says about its pages. */
export class ViewDocuments {
	readonly #model: ReaderViewModel;
	#readerDocuments: readonly IReaderDocument[] = [];
	#readerPublications: readonly IReaderPublication[] = [];
	/** The publication's own; null when it has none, undefined until it has answered. */
	#pageAspectRatio: number | null | undefined;
	#pageProgressionDirection: ReaderViewPageProgressionDirection | null | undefined;
	/** No renderer needed it yet, so the publication wasn't asked, and the default stands in. */
	#isPageAspectRatioMissing = false;

	constructor(model: ReaderViewModel) {
		this.#model = model;
	}

	getReaderDocuments(): readonly IReaderDocument[] {
		return this.#readerDocuments;
	}

	getReaderPublications(): readonly IReaderPublication[] {
		return this.#readerPublications;
	}

	/** Null until it is known. */
	getPageAspectRatio(): number | null {
		const { defaultPageAspectRatio } = this.#model.getOptions();
		const own = this.#pageAspectRatio;
		return this.#getForcedPageAspectRatio() ?? (own === undefined ? null : (own ?? defaultPageAspectRatio));
	}

	/** The pages are laid out again when it has come. */
	fetchMissingPageAspectRatio(): void {
		if (this.#isPageAspectRatioMissing && this.#needsPageAspectRatio()) {
			this.#layOutByPreferredAspectRatio(this.#readerDocuments).catch(logFailure);
		}
	}

	getPageProgressionDirection(): ReaderViewPageProgressionDirection | null {
		const { defaultPageProgressionDirection, forcePageProgressionDirection } = this.#model.getOptions();
		const own = this.#pageProgressionDirection;
		return (
			forcePageProgressionDirection || (own === undefined ? null : (own ?? defaultPageProgressionDirection))
		);
	}

	set(given: readonly IReaderDocument[]): void {
		const model = this.#model;
		const readerDocuments = keepRenderableDocuments(given);
		checkReaderDocuments(readerDocuments, model.getEngine());
		const previous = this.#readerDocuments;
		// A PDF has a document for each page: searching the list for each would take pages squared.
		const kept = new Set(readerDocuments);
		const startsAfresh =
			this.#pageAspectRatio === undefined ||
			readerDocuments.length === 0 ||
			previous.some((readerDocument) => !kept.has(readerDocument));
		this.#readerDocuments = readerDocuments;
		this.#readerPublications = readerDocuments.slice(0, 1).map((first) => first.getReaderPublication());
		if (startsAfresh) {
			this.#pageAspectRatio = undefined;
			this.#isPageAspectRatioMissing = false;
			this.#pageProgressionDirection = undefined;
			model.startAfresh(previous.length > 0);
		}
		if (this.#readerDocuments !== readerDocuments) {
			// A listener has set others.
			return;
		}
		model.giveReaderDocumentsToNavigation();
		this.#pageProgressionDirection = findPageProgressionDirection(this.#readerPublications);
		model.emit(new InternalReaderViewEvent("readerViewDocumentsChanged"));
		// An empty list has no preference that a later one could inherit.
		if (readerDocuments.length > 0) {
			this.#layOut(readerDocuments).catch(logFailure);
		}
	}

	/** For a view that is gone. */
	forget(): void {
		this.#readerDocuments = [];
		this.#readerPublications = [];
		this.#pageAspectRatio = undefined;
		this.#isPageAspectRatioMissing = false;
	}

	#needsPageAspectRatio(): boolean {
		return this.#getForcedPageAspectRatio() === null && this.#model.getRenderers().usesPageAspectRatio();
	}

	/** No page can have a ratio of 0 or less. */
	#getForcedPageAspectRatio(): number | null {
		const { forcePageAspectRatio } = this.#model.getOptions();
		return forcePageAspectRatio !== null && forcePageAspectRatio > 0 ? forcePageAspectRatio : null;
	}

	async #layOut(readerDocuments: readonly IReaderDocument[]): Promise<void> {
		if (this.#pageAspectRatio !== undefined) {
			this.#model.selectRenderer(true);
		} else if (this.#needsPageAspectRatio()) {
			await this.#layOutByPreferredAspectRatio(readerDocuments);
		} else {
			// The whole cover would have to come first, only to tell its proportions.
			this.#pageAspectRatio = null;
			this.#isPageAspectRatioMissing = true;
			this.#model.selectRenderer(true);
		}
	}

	async #layOutByPreferredAspectRatio(readerDocuments: readonly IReaderDocument[]): Promise<void> {
		const preferred = await fetchPreferredPageAspectRatio(this.#readerPublications);
		const isWanted = this.#pageAspectRatio === undefined || this.#isPageAspectRatioMissing;
		if (this.#readerDocuments === readerDocuments && isWanted) {
			this.#pageAspectRatio = preferred;
			this.#isPageAspectRatioMissing = false;
			this.#model.selectRenderer(true);
		}
	}
}
