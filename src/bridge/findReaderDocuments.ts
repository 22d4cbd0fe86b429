import { Logger } from "../core/logging/Logger.ts";
import type { IReaderDocument, IReaderPublication } from "../engine/contracts/publication.ts";
import { NativeSdkError } from "./bridgeErrors.ts";
import { isRecord, readNumber } from "./payloadFields.ts";

/** The documents that the host names by publication and place in the spine. Those that are gone are left out. */
export function findReaderDocuments(
	references: readonly unknown[],
	readerPublications: ReadonlyMap<number, IReaderPublication>,
	messageType?: string,
): IReaderDocument[] {
	const readerDocuments: IReaderDocument[] = [];
	const spines = new Map<number, readonly IReaderDocument[]>();
	for (const reference of references.filter(isRecord)) {
		const publicationId = readNumber(reference, "publicationId");
		// Each call makes a new list, which adds up over the pages of a long PDF.
		const spine = spines.get(publicationId) ?? readerPublications.get(publicationId)?.getSpine();
		if (!spine) {
			const message = `${messageType ? `${messageType}: ` : ""}Got publicationId: ${publicationId}.`;
			Logger.logError(new NativeSdkError("READER_PUBLICATION_NOT_FOUND", message));
			continue;
		}
		spines.set(publicationId, spine);
		const readerDocument = spine[readNumber(reference, "readerDocumentIndex")];
		if (readerDocument) {
			readerDocuments.push(readerDocument);
		}
	}
	return readerDocuments;
}
