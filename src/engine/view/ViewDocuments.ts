import { logFailure } from "../../core/logging/logFailure.ts";
import type { ReaderViewPageProgressionDirection } from "../../core/readingsystem/viewEnumerations.ts";
import type { IReaderDocument, IReaderPublication } from "../contracts/publication.ts";
import { InternalReaderViewEvent } from "../events/internalReaderViewEvents.ts";
import type { ReaderViewModel } from "./ReaderViewModel.ts";
import {
	checkReaderDocuments,
	choosePageProgressionDirection,
	fetchPreferredPageAspectRatio,
	keepRenderableDocuments,
} from "./readerDocumentList.ts";

/** The documents of a view, and what their publication says about its pages. */
export class ViewDocuments {
	readonly #model: ReaderViewModel;
	#readerDocuments: readonly IReaderDocument[] = [];
	#readerPublications: readonly IReaderPublication[] = [];
	#pageAspectRatio: number | null = null;
	/** No renderer needed it yet, so the publication wasn't asked, and the default stands in. */
	#isPageAspectRatioMissing = false;
	#pageProgressionDirection: ReaderViewPageProgressionDirection | null = null;

	constructor(model: ReaderViewModel) {
		this.#model = model;
	}

	getReaderDocuments(): readonly IReaderDocument[] {
		return this.#readerDocuments;
	}

	getReaderPublications(): readonly IReaderPublication[] {
		return this.#readerPublications;
	}

	/** Null until the publication has answered. */
	getPageAspectRatio(): number | null {
		return this.#pageAspectRatio;
	}

	setPageAspectRatio(ratio: number): void {
		this.#pageAspectRatio = ratio;
		this.#isPageAspectRatioMissing = false;
	}

	/** The pages are laid out again when it has come. */
	fetchMissingPageAspectRatio(): void {
		if (this.#isPageAspectRatioMissing && this.#model.getRenderers().usesPageAspectRatio()) {
			this.#layOutByPreferredAspectRatio(this.#readerDocuments).catch(logFailure);
		}
	}

	getPageProgressionDirection(): ReaderViewPageProgressionDirection | null {
		return this.#pageProgressionDirection;
	}

	set(given: readonly IReaderDocument[]): void {
		const model = this.#model;
		const readerDocuments = keepRenderableDocuments(given);
		checkReaderDocuments(readerDocuments, model.getEngine());
		const previous = this.#readerDocuments;
		// A PDF has a document for each page: searching the list for each would take pages squared.
		const kept = new Set(readerDocuments);
		const startsAfresh =
			this.#pageAspectRatio === null ||
			readerDocuments.length === 0 ||
			previous.some((readerDocument) => !kept.has(readerDocument));
		this.#readerDocuments = readerDocuments;
		this.#readerPublications = readerDocuments.slice(0, 1).map((first) => first.getReaderPublication());
		if (startsAfresh) {
			this.#pageAspectRatio = null;
			this.#isPageAspectRatioMissing = false;
			this.#pageProgressionDirection = null;
			model.startAfresh(previous.length > 0);
		}
		if (this.#readerDocuments !== readerDocuments) {
			// A listener has set others.
			return;
		}
		model.giveReaderDocumentsToNavigation();
		const options = model.getOptions();
		this.#pageProgressionDirection = choosePageProgressionDirection(
			this.#readerPublications,
			options.defaultPageProgressionDirection,
		);
		this.#pageAspectRatio ??= options.forcePageAspectRatio;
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
		this.#pageAspectRatio = null;
		this.#isPageAspectRatioMissing = false;
	}

	async #layOut(readerDocuments: readonly IReaderDocument[]): Promise<void> {
		if (this.#pageAspectRatio !== null) {
			this.#model.selectRenderer(true);
		} else if (this.#model.getRenderers().usesPageAspectRatio()) {
			await this.#layOutByPreferredAspectRatio(readerDocuments);
		} else {
			// The whole cover would have to come first, only to tell its proportions.
			this.#pageAspectRatio = this.#model.getOptions().defaultPageAspectRatio;
			this.#isPageAspectRatioMissing = true;
			this.#model.selectRenderer(true);
		}
	}

	async #layOutByPreferredAspectRatio(readerDocuments: readonly IReaderDocument[]): Promise<void> {
		const preferred = await fetchPreferredPageAspectRatio(this.#readerPublications);
		const isWanted = this.#pageAspectRatio === null || this.#isPageAspectRatioMissing;
		if (this.#readerDocuments === readerDocuments && isWanted) {
			const { forcePageAspectRatio, defaultPageAspectRatio } = this.#model.getOptions();
			this.setPageAspectRatio(forcePageAspectRatio ?? preferred ?? defaultPageAspectRatio);
			this.#model.selectRenderer(true);
		}
	}
}
