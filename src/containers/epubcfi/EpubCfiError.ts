import { LumestraError } from "../../core/errors/LumestraError.ts";

export const EpubCfiErrorType = {
	/** The path before a range cannot be extended any more. */
	RANGE_PATHS_ALREADY_SET: "RANGE_PATHS_ALREADY_SET",
	/** Text outside of any element has no place in a CFI. */
	CONTAINER_NOT_ATTACHED_TO_DOCUMENT: "CONTAINER_NOT_ATTACHED_TO_DOCUMENT",
} as const;
export type EpubCfiErrorType = (typeof EpubCfiErrorType)[keyof typeof EpubCfiErrorType];

export class EpubCfiError extends LumestraError {
	constructor(errorType: EpubCfiErrorType, errorMessage?: string) {
		super("lumestra.core.selector.epubcfi", errorType, errorMessage);
	}
}
