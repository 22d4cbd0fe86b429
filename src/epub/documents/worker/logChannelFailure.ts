import { ChannelErrorType } from "../../../containers/messaging/ChannelError.ts";
import { LumestraError } from "../../../core/errors/LumestraError.ts";
import { logFailure } from "../../../core/logging/logFailure.ts";

/** What failed on the page was logged there already. */
export function logChannelFailure(error: unknown): void {
	if (!LumestraError.isLumestraError(error) || error.errorType !== ChannelErrorType.REMOTE_ERROR) {
		logFailure(error);
	}
}
