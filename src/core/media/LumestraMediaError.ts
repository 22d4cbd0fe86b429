import { LumestraError } from "../errors/LumestraError.ts";

/** For embedders of the engine: the reader page doesn't use it. */
export const LumestraMediaErrorType = {
	MEDIA_LOAD_TIMEOUT: "MEDIA_LOAD_TIMEOUT",
} as const;
export type LumestraMediaErrorType = (typeof LumestraMediaErrorType)[keyof typeof LumestraMediaErrorType];

export class LumestraMediaError extends LumestraError {
	constructor(errorType: LumestraMediaErrorType, errorMessage?: string) {
		super("lumestra.core.media", errorType, errorMessage);
	}
}
