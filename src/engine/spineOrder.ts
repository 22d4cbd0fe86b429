import type { IReaderDocument } from "./contracts/publication.ts";
import { EngineError, EngineErrorType } from "./EngineError.ts";

/** An error for documents that don't follow each other as in their publication's spine. */
export function getSpineOrderError(readerDocuments: readonly IReaderDocument[]): EngineError | null {
	let lastIndex = Number.NEGATIVE_INFINITY;
	for (const readerDocument of readerDocuments) {
		const index = readerDocument.getIndexInSpine();
		if (index <= lastIndex) {
			return new EngineError(
				EngineErrorType.INVALID_READER_DOCUMENT_LIST,
				"Invalid ReaderDocument order. ReaderDocument list must follow the same order as the publication spine.",
			);
		}
		lastIndex = index;
	}
	return null;
}
