import { LumestraError } from "../../../core/errors/LumestraError.ts";
import { Logger } from "../../../core/logging/Logger.ts";

/** For streams that nobody needs any longer. Reads on their way then answer that the stream has ended. */
export function cancelReader(reader: ReadableStreamDefaultReader<unknown>): void {
	reader.cancel().catch((error) => {
		if (!LumestraError.isLumestraAbortedError(error)) {
			Logger.logWarning("Unable to cancel a media stream", error);
		}
	});
}
