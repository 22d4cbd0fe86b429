/*
 * Gives the reflow code one error class with a fixed set of codes, so that a catcher can tell the
 * cases apart without reading messages.
 */
import { LumestraError } from "../../../core/errors/LumestraError.ts";

export const ReflowEngineErrorType = {
	CHILD_OFFSET_BOTTOM_LIMIT_NOT_SUPPORTED: "CHILD_OFFSET_BOTTOM_LIMIT_NOT_SUPPORTED",
	IFRAME_NOT_READY: "IFRAME_NOT_READY",
	ILLEGAL_BREAK_POINT_CONTAINER: "ILLEGAL_BREAK_POINT_CONTAINER",
	INVALID_BREAK_POINT_ROOT: "INVALID_BREAK_POINT_ROOT",
	NODE_SCOPE_NOT_FOUND: "NODE_SCOPE_NOT_FOUND",
	ORPHAN_NOT_FOUND: "ORPHAN_NOT_FOUND",
	ROOT_ELEMENT_NOT_FOUND: "ROOT_ELEMENT_NOT_FOUND",
	ROOT_IS_INLINE: "ROOT_IS_INLINE",
	ROOT_IS_NO_HTML_ELEMENT: "ROOT_IS_NO_HTML_ELEMENT",
	UNKNOWN_CSS_POSITION: "UNKNOWN_CSS_POSITION",
	WIDOW_NOT_FOUND: "WIDOW_NOT_FOUND",
} as const;
/**
 * Shares its name with the constant, so one import serves as value and type. A key added above
 * joins this union by itself.
 */
export type ReflowEngineErrorType = (typeof ReflowEngineErrorType)[keyof typeof ReflowEngineErrorType];

/** Ends a run; the page frame may already be changed. */
export class ReflowEngineError extends LumestraError {
	constructor(errorType: ReflowEngineErrorType, errorMessage?: string) {
		super("lumestra.readingsystem.reflow", errorType, errorMessage);
	}
}
