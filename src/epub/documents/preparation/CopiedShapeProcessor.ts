import type { IDocumentProcessor } from "./ContentDocumentTransformer.ts";
import { limitCopies } from "./limitCopies.ts";

/** Before anything changes, while the styles of drawings still stand in them. */
export class CopiedShapeProcessor implements IDocumentProcessor {
	init(document: Document): void {
		limitCopies(document);
	}
}
