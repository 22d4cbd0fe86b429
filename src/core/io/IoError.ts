import { LumestraError, type LumestraErrorType } from "../errors/LumestraError.ts";

export const IoErrorType = {
	/** A byte range was asked of a resource that can only be read whole. */
	BYTE_RANGES_NOT_SUPPORTED: "BYTE_RANGES_NOT_SUPPORTED",
	/** The range lies outside the resource, or starts after its end. */
	INVALID_BYTE_RANGE: "INVALID_BYTE_RANGE",
	/** Somebody else reads the body's stream right now. */
	READABLE_STREAM_ALREADY_LOCKED: "READABLE_STREAM_ALREADY_LOCKED",
	RESOURCE_NOT_FOUND: "RESOURCE_NOT_FOUND",
	RESOURCE_ENCRYPTED: "RESOURCE_ENCRYPTED",
	/** The body was given away before, and can be read only once. */
	RESOURCE_BODY_LOCKED: "RESOURCE_BODY_LOCKED",
} as const;
export type IoErrorType = (typeof IoErrorType)[keyof typeof IoErrorType];

/** For resource providers without an error class of their own: callers look at `errorType` alone. */
export class IoError extends LumestraError {
	constructor(errorType: IoErrorType | LumestraErrorType, errorMessage?: string) {
		super("lumestra.core.io", errorType, errorMessage);
	}
}
