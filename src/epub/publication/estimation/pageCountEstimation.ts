import { LumestraErrorType } from "../../../core/errors/LumestraError.ts";
import type { IRenderableDocumentContext } from "../../../engine/view/renderableTypes.ts";
import {
	EpubFormatAdapterError,
	EpubFormatAdapterErrorType,
} from "../../documents/EpubFormatAdapterError.ts";
import type { EpubReaderDocument } from "../documents/EpubReaderDocument.ts";

/** Guesses how many pages a document will have, without cutting them. */
export interface IPageCountEstimator {
	/** Not rounded. */
	getEstimatedNumberOfPages(
		readerDocument: EpubReaderDocument,
		context: IRenderableDocumentContext,
	): Promise<number>;
	destroy(): void;
}

/** Page sizes differ between rendering sessions, so each measures anew how much fits on a page. */
export class SessionCalibration {
	#sessionId: number | null = null;
	#amountPerPage: Promise<number> = Promise.resolve(1);

	/** A failure, too, is kept for its session. */
	fetchAmountPerPage(context: IRenderableDocumentContext, calibrate: () => Promise<number>): Promise<number> {
		const sessionId = context.getRenderingSessionId();
		if (this.#sessionId !== sessionId) {
			this.#sessionId = sessionId;
			this.#amountPerPage = calibrate();
		}
		return this.#amountPerPage;
	}
}

/** Takes the document nearest to the target, rather a longer than a shorter one. */
export function chooseCalibrationDocument<Document>(
	sizes: ReadonlyMap<Document, number>,
	target: number,
	preferredMinimum: number,
): Document {
	const minimums = [preferredMinimum, target / 4, target / 8, target / 16, target / 32, 1];
	for (const minimum of minimums) {
		let best: { document: Document; score: number } | null = null;
		for (const [document, size] of sizes) {
			const score = Math.abs(target - size) * (size < target ? 2 : 1);
			if (size >= minimum && (!best || score < best.score)) {
				best = { document, score };
			}
		}
		if (best) {
			return best.document;
		}
	}
	throw new EpubFormatAdapterError(
		EpubFormatAdapterErrorType.PAGE_ESTIMATION_ERROR,
		"No reflowable documents in publication",
	);
}

/**
 * How much of the sizes fits on a page, as one document tells that is laid out but not cut. Pages on show can't tell: their
 * chapter is laid out only as far as it was read.
 */
export async function measureAmountPerPage(
	sizes: ReadonlyMap<EpubReaderDocument, number>,
	target: number,
	preferredMinimum: number,
	context: IRenderableDocumentContext,
): Promise<number> {
	const readerDocument = chooseCalibrationDocument(sizes, target, preferredMinimum);
	const iterator = await readerDocument.createRenderableDocumentPageIterator(context);
	try {
		await iterator.prepareEstimate();
		return (sizes.get(readerDocument) ?? 1) / iterator.getEstimatedNumberOfPages();
	} finally {
		iterator.destroy();
	}
}

export function throwIfUnwanted(isDestroyed: boolean, context?: IRenderableDocumentContext): void {
	if (isDestroyed || context?.isCanceled()) {
		throw new EpubFormatAdapterError(LumestraErrorType.ABORTED);
	}
}
