import { InternalError } from "../core/errors/InternalError.ts";
import { Logger } from "../core/logging/Logger.ts";
import type { PdfDocumentProxy, PdfPageProxy } from "./library/pdfLibraryTypes.ts";

interface PageEntry {
	readonly page: Promise<PdfPageProxy>;
	users: number;
}

/** Shares the library's page objects, and frees what a page holds when its last user lets go. */
export class PdfPageProxyManager {
	readonly #document: PdfDocumentProxy;
	readonly #entries = new Map<number, PageEntry>();

	constructor(document: PdfDocumentProxy) {
		this.#document = document;
	}

	/** Whoever gets the page must release it. */
	acquire(pageNumber: number): Promise<PdfPageProxy> {
		const used = this.#entries.get(pageNumber);
		if (used) {
			used.users++;
			return used.page;
		}
		const entry: PageEntry = { page: this.#fetchPage(pageNumber), users: 1 };
		this.#entries.set(pageNumber, entry);
		return entry.page;
	}

	release(page: PdfPageProxy): void {
		const entry = this.#entries.get(page.pageNumber);
		if (!entry) {
			Logger.logWarning(
				new InternalError(`release() called for page proxy ${page.pageNumber}, which is not in use`),
			);
			return;
		}
		entry.users--;
		if (entry.users === 0) {
			this.#entries.delete(page.pageNumber);
			page.cleanup();
		}
	}

	async usePage<T>(pageNumber: number, task: (page: PdfPageProxy) => T | Promise<T>): Promise<T> {
		const page = await this.acquire(pageNumber);
		try {
			return await task(page);
		} finally {
			this.release(page);
		}
	}

	async #fetchPage(pageNumber: number): Promise<PdfPageProxy> {
		try {
			// The library throws at once when the document is gone.
			return await this.#document.getPage(pageNumber);
		} catch (error) {
			Logger.logError(error);
			this.#entries.delete(pageNumber);
			throw error;
		}
	}
}
