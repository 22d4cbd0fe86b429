/*
 * Turns the host's list of spine indexes into documents, keeping its order and any duplicates. An
 * empty list gives an empty result.
 */
import type { IReaderDocument, IReaderPublication } from "../engine/contracts/publication.ts";
import { NativeSdkError } from "./bridgeErrors.ts";
import { readList } from "./payloadFields.ts";

/** The documents that the host names by their places in the spine. */
export function readReaderDocuments(
	publication: Pick<IReaderPublication, "getSpine">,
	payload: object,
): IReaderDocument[] {
	const spine = publication.getSpine();
	return readList(payload, "readerDocumentIndexes").map((index) => {
		const readerDocument = spine[index as number];
		// One bad index fails the whole request, unlike findReaderDocuments, which skips documents
		// it can't find.
		if (!readerDocument) {
			throw new NativeSdkError(
				"INVALID_READER_DOCUMENT_INDEX",
				`Expected index between 0 and ${spine.length}. Got: ${index}`,
			);
		}
		return readerDocument;
	});
}
