import { LumestraError } from "../../core/errors/LumestraError.ts";
import { ChannelErrorType } from "../messaging/ChannelError.ts";

const transferErrorTypes: readonly string[] = Object.values(ChannelErrorType);

/** Whether bytes were lost or damaged on their way, or nobody waits for them: that doesn't tell what a book lacks. */
export function isTransferFailure(error: unknown): boolean {
	return LumestraError.isLumestraError(error) && transferErrorTypes.includes(error.errorType);
}
