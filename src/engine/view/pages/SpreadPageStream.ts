import { getOrCreate } from "../../../core/collections/getOrCreate.ts";
import type { PageSpreadSlot } from "../../../core/publication/enumerations.ts";
import { ReaderViewPageProgressionDirection } from "../../../core/readingsystem/viewEnumerations.ts";
import type { IContentLocation } from "../../contracts/content.ts";
import type { IReaderDocument } from "../../contracts/publication.ts";
import { EngineError, EngineErrorType } from "../../EngineError.ts";
import type { IReaderViewModel } from "../readerViewModelTypes.ts";
import type { IRenderableDocumentPage } from "../renderableTypes.ts";
import type { IRenderer } from "../rendererTypes.ts";
import type { CustomContentPage } from "./CustomContentPage.ts";
import { PageStream, type PageStreamContents } from "./PageStream.ts";
import { SpreadSlotPage, unwrapSpreadSlotPage } from "./SpreadSlotPage.ts";
import {
	assignSpreadSlots,
	getBlankSlotBetween,
	getFirstSide,
	getFirstSlotBefore,
	getSlotAfter,
	getSlotOfPage,
	type TakenSlot,
} from "./spreadSlotAssignment.ts";

interface BlankPage {
	page: CustomContentPage;
	/** Index of the document before the blank page, which stands between two documents. */
	previousDocument: number;
	/** Whether it fills the spread of the page before it, else that of the page after it. */
	followsPage: boolean;
	referenceCount: number;
}

/**
 * Pages for renderers that show two side by side. Their slots alternate: where two documents don't fit together,
 * a blank page stands between them. A document keeps its slots for the stream's life, so that turning back shows
 * the same spreads again.
 */
export class SpreadPageStream extends PageStream {
	readonly #direction: ReaderViewPageProgressionDirection;
	/** What the documents ask for, or follows from them; null where it depends on page counts. */
	readonly #assignedSlots: readonly (TakenSlot | null)[];
	readonly #firstSlots = new Map<number, TakenSlot>();
	/** The view compares pages by identity. */
	readonly #slotPages = new WeakMap<IRenderableDocumentPage, SpreadSlotPage>();
	readonly #blankPages = new Map<number, BlankPage>();
	readonly #formerPlace: { readerDocument: IReaderDocument; spreadSlot: PageSpreadSlot } | null;

	/** The former page is where the reader was when the pages were laid out anew: it keeps its side. */
	constructor(
		model: IReaderViewModel,
		renderer: IRenderer,
		contents: PageStreamContents,
		honourCenter: boolean,
		formerPage: IRenderableDocumentPage | null = null,
	) {
		super(model, renderer, contents);
		this.#formerPlace =
			formerPage instanceof SpreadSlotPage
				? { readerDocument: formerPage.getReaderDocument(), spreadSlot: formerPage.getSpreadSlot() }
				: null;
		this.#direction = model.getPageProgressionDirection() ?? ReaderViewPageProgressionDirection.LTR;
		this.#assignedSlots = assignSpreadSlots(
			this.readerDocuments.map((document) => document.getSourceContentDocument()),
			{
				direction: this.#direction,
				honourCenter,
				startSlot: model.getOptions().defaultStartPageSpreadSlot,
			},
		);
	}

	async loadFirstPage(): Promise<IRenderableDocumentPage> {
		return this.#place(await this.loadDocumentPage(0, 0));
	}

	async loadNextPage(page: IRenderableDocumentPage): Promise<IRenderableDocumentPage> {
		const blank = this.#findBlankPage(page);
		if (blank) {
			return this.#place(await this.loadDocumentPage(blank.previousDocument + 1, 0));
		}
		const documentPage = unwrapSpreadSlotPage(page);
		this.assertPageLoaded(documentPage);
		if (this.isLastPage(page)) {
			throw new EngineError(EngineErrorType.RENDERABLE_DOCUMENT_PAGE_NOT_FOUND);
		}
		const documentIndex = this.getDocumentIndex(documentPage);
		if (!this.isLastDocumentPage(documentPage)) {
			return this.#place(await this.loadDocumentPage(documentIndex, documentPage.getPageIndex() + 1));
		}
		if (this.#getBlankSlotAfter(documentIndex)) {
			return this.#loadBlankPage(documentIndex);
		}
		return this.#place(await this.loadDocumentPage(documentIndex + 1, 0));
	}

	async loadPreviousPage(page: IRenderableDocumentPage): Promise<IRenderableDocumentPage> {
		const blank = this.#findBlankPage(page);
		if (blank) {
			return this.#place(await this.loadLastDocumentPage(blank.previousDocument));
		}
		const documentPage = unwrapSpreadSlotPage(page);
		this.assertPageLoaded(documentPage);
		if (this.isFirstPage(page)) {
			throw new EngineError(EngineErrorType.RENDERABLE_DOCUMENT_PAGE_NOT_FOUND);
		}
		const documentIndex = this.getDocumentIndex(documentPage);
		if (documentPage.getPageIndex() > 0) {
			return this.#place(await this.loadDocumentPage(documentIndex, documentPage.getPageIndex() - 1));
		}
		// The pages before it are laid towards the page, which may only have been looked up.
		this.#getFirstSlot(documentIndex);
		// Only with all its pages made is it known on which side the previous document ends.
		const lastPage = await this.loadLastDocumentPage(documentIndex - 1);
		if (!this.#getBlankSlotAfter(documentIndex - 1)) {
			return this.#place(lastPage);
		}
		try {
			return await this.#loadBlankPage(documentIndex - 1);
		} finally {
			this.unloadDocumentPage(lastPage);
		}
	}

	async loadPageByContentLocation(location: IContentLocation): Promise<IRenderableDocumentPage> {
		const page = await this.loadDocumentPageByLocation(location);
		this.#keepFormerSlot(page);
		return this.#place(page);
	}

	async loadPageByReaderDocumentPageIndex(
		readerDocument: IReaderDocument,
		pageIndex: number,
	): Promise<IRenderableDocumentPage> {
		return this.#place(await this.loadDocumentPage(this.readerDocuments.indexOf(readerDocument), pageIndex));
	}

	unloadPage(page: IRenderableDocumentPage): void {
		const blank = this.#findBlankPage(page);
		if (!blank) {
			this.unloadDocumentPage(unwrapSpreadSlotPage(page));
		} else if (blank.referenceCount > 0) {
			blank.referenceCount--;
			if (blank.referenceCount === 0) {
				blank.page.remove();
			}
		}
	}

	isFirstPage(page: IRenderableDocumentPage): boolean {
		return !this.#findBlankPage(page) && page.getPageIndex() === 0 && this.getDocumentIndex(page) === 0;
	}

	isLastPage(page: IRenderableDocumentPage): boolean {
		return (
			!this.#findBlankPage(page) &&
			this.getDocumentIndex(page) === this.readerDocuments.length - 1 &&
			this.isLastDocumentPage(unwrapSpreadSlotPage(page))
		);
	}

	isLastPageOfReaderDocument(page: IRenderableDocumentPage): boolean {
		return this.#findBlankPage(page)?.followsPage ?? this.isLastDocumentPage(unwrapSpreadSlotPage(page));
	}

	getLoadedPages(): IRenderableDocumentPage[] {
		const blankPages = [...this.#blankPages.values()].filter((blank) => blank.referenceCount > 0);
		return [
			...this.getDocumentPagesInUse().map((page) => this.#place(page)),
			...blankPages.map((blank) => blank.page),
		];
	}

	override getExpectedSpreadSlot(page: IRenderableDocumentPage): PageSpreadSlot {
		const documentIndex = this.getDocumentIndex(page);
		const firstSlot = this.#firstSlots.get(documentIndex) ?? this.#findFirstSlot(documentIndex);
		return getSlotOfPage(firstSlot, page.getPageIndex(), this.#direction);
	}

	override destroy(): void {
		super.destroy();
		for (const { page } of this.#blankPages.values()) {
			page.destroy();
		}
		this.#blankPages.clear();
	}

	#place(page: IRenderableDocumentPage): SpreadSlotPage {
		const decideSlot = () =>
			getSlotOfPage(this.#getFirstSlot(this.getDocumentIndex(page)), page.getPageIndex(), this.#direction);
		return getOrCreate(this.#slotPages, page, () => new SpreadSlotPage(page, decideSlot));
	}

	#keepFormerSlot(page: IRenderableDocumentPage): void {
		const documentIndex = this.getDocumentIndex(page);
		const slot = this.#formerPlace?.spreadSlot;
		const isSameDocument = this.#formerPlace?.readerDocument === page.getReaderDocument();
		const isUndecided = !this.#firstSlots.has(documentIndex) && !this.#assignedSlots[documentIndex];
		if (isSameDocument && isUndecided && (slot === "LEFT" || slot === "RIGHT")) {
			this.#firstSlots.set(documentIndex, getSlotOfPage(slot, page.getPageIndex(), this.#direction));
		}
	}

	/** Decided once for each document, by what is known of its neighbours at that time. */
	#getFirstSlot(documentIndex: number): TakenSlot {
		return getOrCreate(this.#firstSlots, documentIndex, () => this.#findFirstSlot(documentIndex));
	}

	#findFirstSlot(documentIndex: number): TakenSlot {
		return (
			this.#assignedSlots[documentIndex] ??
			this.#getSlotAfterDocument(documentIndex - 1) ??
			this.#getSlotBeforeDocument(documentIndex + 1) ??
			getFirstSide(this.#direction)
		);
	}

	#getLastSlot(documentIndex: number): TakenSlot | null {
		const firstSlot = this.#firstSlots.get(documentIndex);
		const numberOfPages = this.getNumberOfDocumentPages(documentIndex);
		return firstSlot && numberOfPages ? getSlotOfPage(firstSlot, numberOfPages - 1, this.#direction) : null;
	}

	#getSlotAfterDocument(documentIndex: number): TakenSlot | null {
		const lastSlot = this.#getLastSlot(documentIndex);
		return lastSlot && getSlotAfter(lastSlot, this.#direction);
	}

	/** The slot from which the pages of the document before lead up to the given one without a gap. */
	#getSlotBeforeDocument(documentIndex: number): TakenSlot | null {
		const nextSlot = this.#firstSlots.get(documentIndex);
		const numberOfPages = this.getNumberOfDocumentPages(documentIndex - 1);
		return nextSlot && numberOfPages ? getFirstSlotBefore(nextSlot, numberOfPages, this.#direction) : null;
	}

	/** Asked only when all pages of the document were made. */
	#getBlankSlotAfter(documentIndex: number): "LEFT" | "RIGHT" | null {
		this.#getFirstSlot(documentIndex);
		const lastSlot = this.#getLastSlot(documentIndex);
		return lastSlot && getBlankSlotBetween(lastSlot, this.#getFirstSlot(documentIndex + 1), this.#direction);
	}

	#findBlankPage(page: IRenderableDocumentPage): BlankPage | undefined {
		return [...this.#blankPages.values()].find((blank) => blank.page === page);
	}

	async #loadBlankPage(previousDocument: number): Promise<IRenderableDocumentPage> {
		const blank = this.#blankPages.get(previousDocument) ?? (await this.#createBlankPage(previousDocument));
		blank.referenceCount++;
		return blank.page;
	}

	/** It takes its place in the publication from the page beside it, so that ranges over the spread stay valid. */
	async #createBlankPage(previousDocument: number): Promise<BlankPage> {
		const slot = this.#getBlankSlotAfter(previousDocument);
		const followsPage = slot !== getFirstSide(this.#direction);
		const neighbour = await (followsPage
			? this.loadLastDocumentPage(previousDocument)
			: this.loadDocumentPage(previousDocument + 1, 0));
		try {
			const range = neighbour.getRangeContentLocation();
			const existing = this.#blankPages.get(previousDocument);
			const blank = existing ?? {
				page: this.createBlankPage(
					neighbour.getReaderDocument(),
					neighbour.getPageIndex(),
					slot ?? getFirstSide(this.#direction),
					followsPage ? range.collapseToEnd() : range.collapseToStart(),
				),
				previousDocument,
				followsPage,
				referenceCount: 0,
			};
			this.#blankPages.set(previousDocument, blank);
			return blank;
		} finally {
			this.unloadDocumentPage(neighbour);
		}
	}
}
