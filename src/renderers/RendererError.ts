/*
 * Gives renderer failures one error class under a common name, with codes that callers can compare
 * instead of messages.
 */
import { LumestraError, LumestraErrorType } from "../core/errors/LumestraError.ts";

export const RendererErrorType = {
	ANIMATION_FAILED: "ANIMATION_FAILED",
	NO_RENDERABLE_PAGES: "NO_RENDERABLE_PAGES",
	NAVIGATION_FAILED: "NAVIGATION_FAILED",
	READER_DOCUMENT_NOT_FOUND: "READER_DOCUMENT_NOT_FOUND",
	RUNTIME_INSTANCE_TYPE_MISMATCH: "RUNTIME_INSTANCE_TYPE_MISMATCH",
	VISIBLE_PAGES_NOT_LOADED: "VISIBLE_PAGES_NOT_LOADED",
} as const;
/**
 * The union of the values above, so a code added there becomes part of the type by itself.
 */
export type RendererErrorType = (typeof RendererErrorType)[keyof typeof RendererErrorType];

/** A failure of a renderer; cancelled work carries the shared code ABORTED. */
export class RendererError extends LumestraError {
	/**
	 * Shared codes are accepted too, as `createAbortedError` needs one.
	 */
	constructor(errorType: RendererErrorType | LumestraErrorType, errorMessage?: string) {
		super("lumestra.readingsystem.renderer", errorType, errorMessage);
	}
}

export function createAbortedError(): RendererError {
	return new RendererError(LumestraErrorType.ABORTED);
}
