/*
 * Checks and questions about the documents and publications that a view is given. One function
 * filters out documents that can't be rendered, another throws when the rest don't belong
 * together, and two more derive a reading direction and a page aspect ratio from the publications.
 * Those two return null when there is no usable answer, which leaves the choice of a default to
 * the caller.
 */
import { Logger } from "../../core/logging/Logger.ts";
import { logFailureAsWarning } from "../../core/logging/logFailure.ts";
import { PageProgressionDirection } from "../../core/publication/enumerations.ts";
import type { ReaderViewPageProgressionDirection } from "../../core/readingsystem/viewEnumerations.ts";
import type { IReaderDocument, IReaderPublication } from "../contracts/publication.ts";
import { EngineError, EngineErrorType } from "../EngineError.ts";
import type { ReadingSystemEngine } from "../ReadingSystemEngine.ts";
import { getSpineOrderError } from "../spineOrder.ts";

/** Leaves out, and logs, the documents that can't be shown. */
export function keepRenderableDocuments(readerDocuments: readonly IReaderDocument[]): IReaderDocument[] {
	// Keeps the given order and returns a new array, which is empty when nothing can be rendered.
	return readerDocuments.filter((readerDocument) => {
		const isRenderable = readerDocument.isRenderable();
		if (!isRenderable) {
			Logger.logError(
				new EngineError(EngineErrorType.READER_DOCUMENT_NOT_RENDERABLE),
				"ReaderDocument not added to ReaderView because the document is not renderable. " +
					`Index in spine:${readerDocument.getIndexInSpine()}`,
			);
		}
		return isRenderable;
	});
}

/** A view shows documents of one publication of its own engine, in spine order. */
export function checkReaderDocuments(
	readerDocuments: readonly IReaderDocument[],
	engine: ReadingSystemEngine,
): void {
	const publications = readerDocuments.map((readerDocument) => readerDocument.getReaderPublication());
	// Engines are compared by identity. An empty list passes this check and the next one.
	if (publications.some((publication) => publication.getReadingSystemEngine() !== engine)) {
		throw new EngineError(
			EngineErrorType.INVALID_VIEW_OPERATION,
			"Cannot load readerDocuments from another ReadingSystemEngine instance",
		);
	}
	// Comparing each publication with the first is enough to prove that they are all the same
	// object.
	if (publications.some((publication) => publication !== publications[0])) {
		throw new EngineError(
			EngineErrorType.READER_DOCUMENT_LOAD_ERROR,
			"It's currently not possible to load reader documents from multiple publication sources.",
		);
	}
	// The helper returns the error instead of throwing it, so it has to be thrown here.
	const orderError = getSpineOrderError(readerDocuments);
	if (orderError) {
		throw orderError;
	}
}

/** Null for publications that disagree, or have no opinion. */
export function findPageProgressionDirection(
	readerPublications: readonly IReaderPublication[],
): ReaderViewPageProgressionDirection | null {
	// A set merges equal answers: two LTR books leave one entry, while LTR and RTL leave two.
	const directions = new Set<ReaderViewPageProgressionDirection>();
	for (const publication of readerPublications) {
		const direction = publication.getSourcePublication().getPageProgressionDirection();
		if (direction !== PageProgressionDirection.AUTO) {
			directions.add(direction);
		}
	}
	// A second entry means disagreement and a missing first one means that all were AUTO; both
	// give null.
	const [first, second] = directions;
	return first && !second ? first : null;
}

/** The mean of what the publications prefer; null when none has a preference. */
export async function fetchPreferredPageAspectRatio(
	readerPublications: readonly IReaderPublication[],
): Promise<number | null> {
	const answers = await Promise.all(
		readerPublications.map(async (publication) => {
			// Each failure is caught on its own, since a single rejection would make Promise.all
			// reject and lose the other answers.
			try {
				return await publication.fetchPreferredPageAspectRatio();
			} catch (error) {
				logFailureAsWarning(error);
				return null;
			}
		}),
	);
	// A book may state a page without width or height.
	const ratios = answers.filter((ratio): ratio is number => Number.isFinite(ratio) && ratio !== 0);
	// Null, NaN, infinite and zero ratios are gone by now, so they don't count in the divisor
	// either: 0.5, null and 0.7 give 1.2 / 2 = 0.6. The length check avoids dividing by zero.
	return ratios.length > 0 ? ratios.reduce((sum, ratio) => sum + ratio, 0) / ratios.length : null;
}
