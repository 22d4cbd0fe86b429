import { LumestraError } from "../errors/LumestraError.ts";

export const ReadingSystemErrorType = {
	CONTENT_BLOCK_WALKER_ALREADY_AT_END: "CONTENT_BLOCK_WALKER_ALREADY_AT_END",
} as const;
export type ReadingSystemErrorType = (typeof ReadingSystemErrorType)[keyof typeof ReadingSystemErrorType];

export class ReadingSystemError extends LumestraError {
	constructor(errorType: string, errorMessage?: string) {
		super("lumestra.readingsystem.base", errorType, errorMessage);
	}
}
