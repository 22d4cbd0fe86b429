/*
 * Tells the engine which publications are EPUBs and wraps them in the reader's own class.
 */
import { EpubPublication } from "../../containers/epub/EpubPublication.ts";
import { InternalError } from "../../core/errors/InternalError.ts";
import { PublicationType } from "../../core/publication/enumerations.ts";
import type { IPublication } from "../../core/publication/IPublication.ts";
import { restAfterLongWork } from "../../core/tasks/restAfterLongWork.ts";
import type { IFormatAdapter } from "../../engine/contracts/publication.ts";
import type { ReadingSystemEngine } from "../../engine/ReadingSystemEngine.ts";
import { EpubReaderPublication } from "./EpubReaderPublication.ts";

/** Lets the engine read EPUBs. */
export class EpubFormatAdapter implements IFormatAdapter {
	isPublicationSupported(publication: IPublication): boolean {
		return publication.getType() === PublicationType.EPUB;
	}

	async createReaderPublication(
		publication: IPublication,
		engine: ReadingSystemEngine,
		options?: object | null,
	): Promise<EpubReaderPublication> {
		// `isPublicationSupported` goes by the type alone, but the reader publication needs this
		// very class. As the method is async, callers get a rejection.
		if (!(publication instanceof EpubPublication)) {
			throw new InternalError("An EPUB must be opened as an EpubPublication");
		}
		// The constructor makes the reader documents of the whole spine in one go, so the time is
		// taken before it.
		const start = performance.now();
		const readerPublication = new EpubReaderPublication(publication, engine, options);
		await restAfterLongWork(start);
		return readerPublication;
	}
}
