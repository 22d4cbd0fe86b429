import { LumestraError } from "../errors/LumestraError.ts";

/** For embedders of the engine: the reader page doesn't use it. */
export const ReadingSystemErrorType = {
	CONTENT_BLOCK_WALKER_ALREADY_AT_END: "CONTENT_BLOCK_WALKER_ALREADY_AT_END",
} as const;
export type ReadingSystemErrorType = (typeof ReadingSystemErrorType)[keyof typeof ReadingSystemErrorType];

export class ReadingSystemError extends LumestraError {
	constructor(errorType: string, errorMessage?: string) {
		super("lumestra.readingsystem.base", errorType, errorMessage);
	}
}
