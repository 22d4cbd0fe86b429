import { LumestraError, LumestraErrorType } from "../../../core/errors/LumestraError.ts";
import { Logger } from "../../../core/logging/Logger.ts";
import { logFailure } from "../../../core/logging/logFailure.ts";
import { RenderableState } from "../../../core/readingsystem/viewEnumerations.ts";
import type { IContentLocation } from "../../contracts/content.ts";
import type { IReaderDocument } from "../../contracts/publication.ts";
import { EngineError } from "../../EngineError.ts";
import { BackgroundWork } from "../../support/BackgroundWork.ts";
import type {
	IRenderableDocumentContext,
	IRenderableDocumentPage,
	IRenderableDocumentPageIterator,
} from "../renderableTypes.ts";

export interface PageStreamDocumentEntryParts {
	context: IRenderableDocumentContext;
	/** Shown for a document without any content. */
	createEmptyPage(): IRenderableDocumentPage;
	/** Takes the place of the page that failed and of all after it. */
	createErrorPage(pageIndex: number, startLocation: IContentLocation): IRenderableDocumentPage;
	/** Position in the page stream. */
	index: number;
	/** Whether the document is cut into pages, or is one page as a whole. */
	paginated: boolean;
	readerDocument: IReaderDocument;
}

interface LoadedPage {
	page: IRenderableDocumentPage;
	referenceCount: number;
}

/** The pages of one document in use. They are made on demand and shared by all who ask for them. */
export class PageStreamDocumentEntry {
	readonly index: number;
	readonly #parts: PageStreamDocumentEntryParts;
	readonly #pages: LoadedPage[] = [];
	/** Never rejects: a failure becomes an error page. */
	readonly #opening: Promise<void>;
	#iterator: IRenderableDocumentPageIterator | null = null;
	#complete = false;
	/** The last page is an error page. */
	#failed = false;
	#released = false;
	#useCount = 0;

	/** What the loads that wait still need. One pull serves them all. */
	readonly #wishes = new Set<() => boolean>();
	#pull: Promise<void> | null = null;
	readonly #work = new BackgroundWork();

	#endWaiting: () => void = () => {};
	readonly #whenReleased = new Promise<void>((resolve) => {
		this.#endWaiting = resolve;
	});

	constructor(parts: PageStreamDocumentEntryParts) {
		this.index = parts.index;
		this.#parts = parts;
		this.#opening = this.#open();
	}

	/** The last page stands in for those beyond the end. */
	loadPage(pageIndex: number): Promise<IRenderableDocumentPage> {
		return this.#load(async () => {
			await this.#pullUntil(() => this.#pages.length > pageIndex);
			return pageIndex;
		});
	}

	loadLastPage(): Promise<IRenderableDocumentPage> {
		return this.loadPage(Number.POSITIVE_INFINITY);
	}

	loadPageByContentLocation(location: IContentLocation): Promise<IRenderableDocumentPage> {
		return this.#load(async () => {
			// The iterator would cut all pages up to the location in one go, so they are pulled here first.
			await this.#pullUntil(() => {
				const lastPage = this.#pages[this.#pages.length - 1]?.page;
				return lastPage !== undefined && !isPageBefore(lastPage, location);
			});
			const pageIndex = this.#findPageIndex(location);
			await this.#pullUntil(() => this.#pages.length > pageIndex);
			return pageIndex;
		});
	}

	unloadPage(page: IRenderableDocumentPage): void {
		const loaded = this.#pages[page.getPageIndex()];
		if (!loaded || loaded.referenceCount === 0) {
			return;
		}
		loaded.referenceCount--;
		this.#useCount--;
		if (loaded.referenceCount === 0) {
			// Renderers reuse their page elements and count on finding them empty.
			loaded.page.remove();
		}
	}

	hasPage(page: IRenderableDocumentPage): boolean {
		return page.getState() !== RenderableState.DESTROYED && page.getPageIndex() < this.#pages.length;
	}

	isLastPage(page: IRenderableDocumentPage): boolean {
		return this.#complete && page.getPageIndex() === this.#pages.length - 1;
	}

	isInUse(): boolean {
		return this.#useCount > 0;
	}

	isReleased(): boolean {
		return this.#released;
	}

	/** Null while there may be more pages than were made so far. */
	getNumberOfPages(): number | null {
		return this.#complete ? this.#pages.length : null;
	}

	getPagesInUse(): IRenderableDocumentPage[] {
		return this.#pages.filter((loaded) => loaded.referenceCount > 0).map((loaded) => loaded.page);
	}

	release(): void {
		if (this.#released) {
			return;
		}
		this.#released = true;
		this.#parts.context.cancel();
		for (const { page } of this.#pages) {
			page.destroy();
		}
		this.#iterator?.destroy();
		this.#iterator = null;
		this.#endWaiting();
	}

	async #open(): Promise<void> {
		const { context, paginated, readerDocument } = this.#parts;
		try {
			if (paginated) {
				const iterator = await readerDocument.createRenderableDocumentPageIterator(context);
				if (this.#released) {
					iterator.destroy();
				} else {
					this.#iterator = iterator;
				}
			} else {
				const page = await readerDocument.createRenderableDocument(context);
				if (this.#released) {
					page.destroy();
				} else {
					this.#addPage(page);
					this.#complete = true;
				}
			}
		} catch (error) {
			this.#endWithFailure(error);
		}
	}

	async #load(findPageIndex: () => Promise<number>): Promise<IRenderableDocumentPage> {
		this.#useCount++;
		try {
			const pageIndex = await findPageIndex();
			const loaded = this.#pages[Math.min(pageIndex, this.#pages.length - 1)];
			if (!loaded || this.#released) {
				throw new EngineError(LumestraErrorType.ABORTED);
			}
			loaded.referenceCount++;
			return loaded.page;
		} catch (error) {
			this.#useCount--;
			throw error;
		}
	}

	#findPageIndex(location: IContentLocation): number {
		const lastIndex = this.#pages.length - 1;
		if (this.#complete && lastIndex === 0) {
			// The only page may stand for an empty document, in which the iterator finds no place.
			return 0;
		}
		const lastPage = this.#pages[lastIndex]?.page;
		if (this.#failed && lastPage && !lastPage.getStartContentLocation().isAfter(location)) {
			// The iterator would try to cut what it failed on, and fail again.
			return lastIndex;
		}
		return this.#iterator?.getPageIteratorContentLocation(location).getStartPageIndex() ?? 0;
	}

	async #pullUntil(isSatisfied: () => boolean): Promise<void> {
		this.#wishes.add(isSatisfied);
		try {
			// A document may never answer once its context was cancelled.
			await Promise.race([this.#opening, this.#whenReleased]);
			while (!this.#released && !this.#complete && !isSatisfied()) {
				this.#pull ??= this.#pullPages().finally(() => {
					this.#pull = null;
				});
				await this.#pull;
			}
		} finally {
			this.#wishes.delete(isSatisfied);
		}
	}

	async #pullPages(): Promise<void> {
		const view = this.#parts.context.getReaderView();
		while (this.#isPageWanted()) {
			const rest = this.#work.rest(view.isVisibleContentRendering());
			if (rest) {
				await rest;
				continue;
			}
			try {
				this.#pullPage();
			} catch (error) {
				this.#endWithFailure(error);
			}
		}
	}

	#isPageWanted(): boolean {
		return !this.#released && !this.#complete && [...this.#wishes].some((isSatisfied) => !isSatisfied());
	}

	#pullPage(): void {
		if (this.#iterator?.prepareNext?.() === false) {
			return;
		}
		const page = this.#iterator?.next();
		if (page) {
			this.#addPage(page);
		}
		if (!page || !this.#iterator?.hasNext()) {
			if (this.#pages.length === 0) {
				this.#addPage(this.#parts.createEmptyPage());
			}
			this.#complete = true;
		}
	}

	#addPage(page: IRenderableDocumentPage): void {
		this.#pages.push({ page, referenceCount: 0 });
	}

	#endWithFailure(error: unknown): void {
		if (this.#released) {
			logFailure(error);
		} else if (LumestraError.isLumestraAbortedError(error)) {
			// The next request begins anew.
			this.release();
		} else {
			Logger.logError(error);
			const lastPage = this.#pages[this.#pages.length - 1]?.page;
			const startLocation =
				lastPage?.getRangeContentLocation().collapseToEnd() ??
				this.#parts.readerDocument.getContentLocation();
			this.#addPage(this.#parts.createErrorPage(this.#pages.length, startLocation));
			this.#complete = true;
			this.#failed = true;
		}
	}
}

function isPageBefore(page: IRenderableDocumentPage, location: IContentLocation): boolean {
	try {
		return page.getRangeContentLocation().isBefore(location);
	} catch {
		// A location of another kind: the iterator is asked next and tells the one who passed it.
		return false;
	}
}
