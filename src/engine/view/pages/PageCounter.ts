/*
 * Finds out how many pages each document has, either by an estimate or by skipping through a page
 * iterator. All documents start at once, and each that can be paginated gets a context of its own,
 * which is cancelled as soon as its number is known. Full counts wait in a queue and run in steps
 * through BackgroundWork, while estimates bypass both. A document that fails counts as one page,
 * so that it doesn't spoil the numbers of the others.
 */
import { LumestraError, LumestraErrorType } from "../../../core/errors/LumestraError.ts";
import { Logger } from "../../../core/logging/Logger.ts";
import { logFailure } from "../../../core/logging/logFailure.ts";
import { BrowserDetector } from "../../../core/platform/BrowserDetector.ts";
import { ContentDocumentFlowMode } from "../../../core/publication/enumerations.ts";
import { AsyncTaskQueue } from "../../../core/tasks/AsyncTaskQueue.ts";
import type { IReaderDocument } from "../../contracts/publication.ts";
import { EngineError } from "../../EngineError.ts";
import type { ReadingSystemEngine } from "../../ReadingSystemEngine.ts";
import { BackgroundWork, type StepwiseWork } from "../../support/BackgroundWork.ts";
import type { IRenderableDocumentContext, IRenderableDocumentPageIterator } from "../renderableTypes.ts";
import type { IRenderer } from "../rendererTypes.ts";

/** Counts the pages of documents in the background, for as long as the reader waits for nothing. */
export class PageCounter {
	readonly #createContext: (readerDocument: IReaderDocument) => IRenderableDocumentContext;
	readonly #flowModes: readonly ContentDocumentFlowMode[];
	readonly #documentQueue = new AsyncTaskQueue(getMaxDocumentsAtATime());
	readonly #openContexts = new Set<IRenderableDocumentContext>();
	readonly #work: BackgroundWork;
	#stopped = false;

	#rejectAll: (error: unknown) => void = () => {};
	/**
	 * The executor runs at once and writes #rejectAll, so that field has to be declared before
	 * this one.
	 */
	readonly #whenStopped = new Promise<never>((_, reject) => {
		this.#rejectAll = reject;
	});

	constructor(
		engine: ReadingSystemEngine,
		renderer: IRenderer,
		createContext: (readerDocument: IReaderDocument) => IRenderableDocumentContext,
	) {
		this.#work = new BackgroundWork(engine);
		this.#flowModes = renderer.getSupportedFlowModes();
		this.#createContext = createContext;
		// Nobody may be waiting when stop() rejects this promise, and without a handler that would
		// be reported as an unhandled rejection.
		this.#whenStopped.catch(() => {});
	}

	/** One number for each document. The progress stays below 1. */
	async fetchNumberOfPages(
		readerDocuments: readonly IReaderDocument[],
		estimate: boolean,
		onProgress: (progress: number) => void,
	): Promise<number[]> {
		let settled = 0;
		const counts = readerDocuments.map(async (readerDocument) => {
			if (!this.#flowModes.includes(ContentDocumentFlowMode.PAGINATED) || !readerDocument.isReflowable()) {
				return 1;
			}
			const count = await this.#countOrEstimate(readerDocument, estimate);
			settled++;
			// With three documents to count, this reports 1/3 and 2/3; the end is told by the
			// returned promise alone.
			if (settled < readerDocuments.length && !this.#stopped) {
				onProgress(settled / readerDocuments.length);
			}
			return count;
		});
		// A stopped count turns into 1 in #countOrEstimate, so without the race the caller would
		// take such ones for real numbers.
		return Promise.race([Promise.all(counts), this.#whenStopped]);
	}

	/** For good. */
	stop(): void {
		if (this.#stopped) {
			return;
		}
		this.#stopped = true;
		const error = new EngineError(LumestraErrorType.ABORTED);
		this.#documentQueue.destroy(error);
		for (const context of this.#openContexts) {
			context.cancel();
		}
		this.#rejectAll(error);
	}

	async #countOrEstimate(readerDocument: IReaderDocument, estimate: boolean): Promise<number> {
		const context = this.#createContext(readerDocument);
		this.#openContexts.add(context);
		try {
			// The await keeps the context open until the number is there; a bare return would run
			// the finally block at once and cancel it.
			return await (estimate
				? readerDocument.fetchEstimatedNumberOfPages(context)
				: this.#documentQueue.scheduleTask(() => this.#countPages(readerDocument, context)));
		} catch (error) {
			if (!LumestraError.isLumestraAbortedError(error)) {
				Logger.logWarning("The pages of a document could not be counted.", error);
			}
			return 1;
		} finally {
			this.#openContexts.delete(context);
			context.cancel();
		}
	}

	async #countPages(readerDocument: IReaderDocument, context: IRenderableDocumentContext): Promise<number> {
		await this.#work.rest();
		this.#throwIfStopped();
		const iterator = await readerDocument.createRenderableDocumentPageIterator(context);
		try {
			// Opening takes time, so a stop may have come meanwhile. Inside the try, the iterator
			// is still destroyed.
			this.#throwIfStopped();
			return await this.#work.run(this.#skipPages(iterator));
		} finally {
			iterator.destroy();
		}
	}

	/** What was counted before a failure is better than nothing. */
	*#skipPages(iterator: IRenderableDocumentPageIterator): StepwiseWork<number> {
		let count = 0;
		try {
			while (iterator.hasNext()) {
				yield;
				// Other code may have run during the yield. The error ends in the catch below, and
				// the partial count goes nowhere, as the race in fetchNumberOfPages is already
				// decided.
				this.#throwIfStopped();
				// False means that the page isn't ready: the loop yields and asks again without
				// counting. Iterators without prepareNext go straight on.
				if (iterator.prepareNext?.() !== false) {
					iterator.skipNext();
					count++;
				}
			}
		} catch (error) {
			logFailure(error);
		}
		return count;
	}

	#throwIfStopped(): void {
		if (this.#stopped) {
			throw new EngineError(LumestraErrorType.ABORTED);
		}
	}
}

/** Memory is short on the devices that still run iOS 9, and every counted document is laid out as a whole. */
function getMaxDocumentsAtATime(): number {
	return BrowserDetector.getIosMajorVersion() === 9 ? 1 : 2;
}
