import { logFailureAsWarning } from "../../../core/logging/logFailure.ts";

/** For streams that nobody needs any longer. Reads on their way then answer that the stream has ended. */
export function cancelReader(reader: ReadableStreamDefaultReader<unknown>): void {
	reader.cancel().catch((error) => logFailureAsWarning(error, "Unable to cancel a media stream"));
}
