import { LumestraError, LumestraErrorType } from "../../../core/errors/LumestraError.ts";

/** A failure inside a document that runs its own scripts. */
export class IframeRuntimeError extends LumestraError {
	constructor(errorType: string, errorMessage?: string) {
		super("lumestra.readingsystem.formatadapter.epub.iframe", errorType, errorMessage);
	}

	static createAborted(): IframeRuntimeError {
		return new IframeRuntimeError(LumestraErrorType.ABORTED);
	}
}
