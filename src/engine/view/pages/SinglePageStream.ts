/*
 * Lines up the pages of all documents without gaps, so that the last page of one is followed by
 * the first of the next. Each move works out a document index and a page index from the given page
 * and leaves the loading to the base class. The given page must still be loaded, and moving past
 * either end is an error.
 */
import type { IContentLocation } from "../../contracts/content.ts";
import type { IReaderDocument } from "../../contracts/publication.ts";
import { EngineError, EngineErrorType } from "../../EngineError.ts";
import type { IRenderableDocumentPage } from "../renderableTypes.ts";
import { PageStream } from "./PageStream.ts";

/** Pages for renderers that show one at a time. */
export class SinglePageStream extends PageStream {
	loadFirstPage(): Promise<IRenderableDocumentPage> {
		return this.loadDocumentPage(0, 0);
	}

	async loadNextPage(page: IRenderableDocumentPage): Promise<IRenderableDocumentPage> {
		// Without this check, a page no longer loaded would look like one with more pages after
		// it, as isLastDocumentPage answers false for it.
		this.assertPageLoaded(page);
		if (this.isLastPage(page)) {
			throw new EngineError(EngineErrorType.RENDERABLE_DOCUMENT_PAGE_NOT_FOUND);
		}
		const documentIndex = this.getDocumentIndex(page);
		// In a document of five pages, index 3 leads to index 4, and index 4 to page 0 of the next
		// document.
		return this.isLastDocumentPage(page)
			? this.loadDocumentPage(documentIndex + 1, 0)
			: this.loadDocumentPage(documentIndex, page.getPageIndex() + 1);
	}

	async loadPreviousPage(page: IRenderableDocumentPage): Promise<IRenderableDocumentPage> {
		this.assertPageLoaded(page);
		if (this.isFirstPage(page)) {
			throw new EngineError(EngineErrorType.RENDERABLE_DOCUMENT_PAGE_NOT_FOUND);
		}
		const documentIndex = this.getDocumentIndex(page);
		const pageIndex = page.getPageIndex();
		// Going back over a document's start has to make all pages of the previous one, since its
		// last page isn't known before.
		return pageIndex > 0
			? this.loadDocumentPage(documentIndex, pageIndex - 1)
			: this.loadLastDocumentPage(documentIndex - 1);
	}

	loadPageByContentLocation(location: IContentLocation): Promise<IRenderableDocumentPage> {
		return this.loadDocumentPageByLocation(location);
	}

	loadPageByReaderDocumentPageIndex(
		readerDocument: IReaderDocument,
		pageIndex: number,
	): Promise<IRenderableDocumentPage> {
		// A document outside this stream gives -1, and the load is rejected.
		return this.loadDocumentPage(this.readerDocuments.indexOf(readerDocument), pageIndex);
	}

	unloadPage(page: IRenderableDocumentPage): void {
		this.unloadDocumentPage(page);
	}

	isFirstPage(page: IRenderableDocumentPage): boolean {
		return page.getPageIndex() === 0 && this.getDocumentIndex(page) === 0;
	}

	isLastPage(page: IRenderableDocumentPage): boolean {
		// Stays false until the last document has all its pages.
		return this.getDocumentIndex(page) === this.readerDocuments.length - 1 && this.isLastDocumentPage(page);
	}

	isLastPageOfReaderDocument(page: IRenderableDocumentPage): boolean {
		// No blank pages stand between documents here, so the document's own end is the whole
		// answer.
		return this.isLastDocumentPage(page);
	}

	getLoadedPages(): IRenderableDocumentPage[] {
		return this.getDocumentPagesInUse();
	}
}
