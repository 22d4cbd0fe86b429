import type { StepwiseWork } from "../../../../../engine/support/BackgroundWork.ts";
import type { IDocumentProcessor } from "../../ContentDocumentTransformer.ts";
import { limitDrawings } from "./limitDrawings.ts";

/** Before anything changes, while the styles of drawings still stand in them. */
export class DrawingLimitProcessor implements IDocumentProcessor {
	*init(document: Document): StepwiseWork<void> {
		yield* limitDrawings(document);
	}
}
