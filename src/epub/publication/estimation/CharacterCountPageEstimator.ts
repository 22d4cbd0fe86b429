/*
 * Estimates pages as a document's weighted character count divided by the characters that fit on a
 * page. The first request counts the reflowable documents and keeps the promise for later ones;
 * the calibration then lays out one document per rendering session. After each wait a request
 * checks for destruction or a canceled context and ends with ABORTED.
 */
import { logFailure } from "../../../core/logging/logFailure.ts";
import { mergeOptions } from "../../../core/options/mergeOptions.ts";
import type { IRenderableDocumentContext } from "../../../engine/view/renderableTypes.ts";
import type { EpubReaderDocument } from "../documents/EpubReaderDocument.ts";
import { countVisibleCharacters, type MediaWeights } from "./countVisibleCharacters.ts";
import {
	type IPageCountEstimator,
	measureAmountPerPage,
	SessionCalibration,
	throwIfUnwanted,
} from "./pageCountEstimation.ts";

/**
 * Characters wanted in the calibration document. Shortfalls count double: 16,000 scores 8,000 and
 * loses to 27,000 with 7,000.
 */
const targetCount = 20_000;
const preferredMinimum = 10_000;
const defaultWeights: MediaWeights = {
	imageElementWeight: 50,
	videoElementWeight: 50,
	audioElementWeight: 50,
	iframeElementWeight: 50,
};

/** Reads every document once: closer than the file sizes, and slower. */
export class CharacterCountPageEstimator implements IPageCountEstimator {
	readonly #weights: MediaWeights;
	/**
	 * The caller's own array, not a copy. It is read at the first estimate and has to be complete
	 * by then.
	 */
	readonly #readerDocuments: readonly EpubReaderDocument[];
	readonly #calibration = new SessionCalibration();
	#counts: Promise<ReadonlyMap<EpubReaderDocument, number>> | null = null;
	#destroyed = false;

	/** The list may be filled later. */
	constructor(weights: Partial<MediaWeights> | undefined, readerDocuments: readonly EpubReaderDocument[]) {
		this.#weights = mergeOptions(weights, defaultWeights);
		this.#readerDocuments = readerDocuments;
	}

	async getEstimatedNumberOfPages(
		readerDocument: EpubReaderDocument,
		context: IRenderableDocumentContext,
	): Promise<number> {
		throwIfUnwanted(this.#destroyed);
		this.#counts ??= this.#countDocuments();
		const counts = await this.#counts;
		throwIfUnwanted(this.#destroyed, context);
		const charactersPerPage = await this.#calibration.fetchAmountPerPage(context, () =>
			measureAmountPerPage(counts, targetCount, preferredMinimum, context),
		);
		throwIfUnwanted(this.#destroyed, context);
		// 30,000 characters at 1,500 a page give 20 pages. A document without a count, such as a
		// fixed one, is taken as one character.
		return (counts.get(readerDocument) ?? 1) / charactersPerPage;
	}

	destroy(): void {
		this.#destroyed = true;
		this.#counts = null;
	}

	/** One after the other, so that the reader's own chapter need not wait for all. */
	async #countDocuments(): Promise<ReadonlyMap<EpubReaderDocument, number>> {
		const counts = new Map<EpubReaderDocument, number>();
		for (const readerDocument of this.#readerDocuments) {
			if (readerDocument.isReflowable()) {
				// After destroy() the loop runs on but loads no further documents.
				counts.set(readerDocument, this.#destroyed ? 1 : await this.#count(readerDocument));
			}
		}
		return counts;
	}

	async #count(readerDocument: EpubReaderDocument): Promise<number> {
		try {
			return countVisibleCharacters(await readerDocument.fetchDomDocument(), this.#weights);
		} catch (error) {
			logFailure(error);
			// One unreadable document must not fail the count of the whole book.
			return 1;
		}
	}
}
