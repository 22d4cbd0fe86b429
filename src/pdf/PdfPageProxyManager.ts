/*
 * Hands out the page objects of one PDF document and counts their users by page number, so that
 * users of the same page share one request. usePage wraps acquire and release around a task.
 * Waiting for the library goes through #untilClosed, which close() breaks off with an ABORTED
 * error.
 */
import { InternalError } from "../core/errors/InternalError.ts";
import { LumestraErrorType } from "../core/errors/LumestraError.ts";
import { Logger } from "../core/logging/Logger.ts";
import { logFailure } from "../core/logging/logFailure.ts";
import type { PdfDocumentProxy, PdfPageProxy } from "./library/pdfLibraryTypes.ts";
import { PdfFormatAdapterError } from "./PdfFormatAdapterError.ts";

interface PageEntry {
	readonly page: Promise<PdfPageProxy>;
	users: number;
}

/** Shares the library's page objects, and frees what a page holds when its last user lets go. */
export class PdfPageProxyManager {
	readonly #document: PdfDocumentProxy;
	readonly #entries = new Map<number, PageEntry>();
	/** Of what waits for the library. */
	readonly #aborts = new Set<() => void>();
	#isClosed = false;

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
		// Stored while the request is still pending, so that a second caller joins it. A failed
		// request can't remove its entry before this line, because the catch in #fetchPage runs
		// after an await.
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
		// Outside the try, because after a failed acquire the entry is already gone and there is
		// nothing to release.
		const page = await this.acquire(pageNumber);
		try {
			return await this.#untilClosed(() => task(page));
		} finally {
			this.release(page);
		}
	}

	/** For a document that is closed: what was asked of it then, the library never answers. */
	close(): void {
		this.#isClosed = true;
		for (const abort of this.#aborts) {
			abort();
		}
	}

	async #untilClosed<T>(ask: () => T | Promise<T>): Promise<T> {
		if (this.#isClosed) {
			throw new PdfFormatAdapterError(LumestraErrorType.ABORTED);
		}
		let abort = () => {};
		const closing = new Promise<never>((_, reject) => {
			abort = () => reject(new PdfFormatAdapterError(LumestraErrorType.ABORTED));
		});
		this.#aborts.add(abort);
		try {
			// A task overtaken by close() is not stopped; its late result or error is dropped.
			return await Promise.race([ask(), closing]);
		} finally {
			this.#aborts.delete(abort);
		}
	}

	async #fetchPage(pageNumber: number): Promise<PdfPageProxy> {
		try {
			return await this.#untilClosed(() => this.#document.getPage(pageNumber));
		} catch (error) {
			logFailure(error);
			// The next acquire then asks the library again instead of getting the old failure.
			// Those who shared this request get the error and have nothing to release.
			this.#entries.delete(pageNumber);
			throw error;
		}
	}
}
