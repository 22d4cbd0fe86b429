/*
 * Turns a stream number into a source of pieces: a read sends one request and waits for its
 * answer, while cancelling only sends a notification.
 */
import { InternalError } from "../../core/errors/InternalError.ts";
import type { PieceSource } from "./RemoteStream.ts";
import {
	type CancelNotification,
	type DataResponse,
	type ReadRequest,
	ZipWorkerMessageType,
} from "./zipWorkerMessages.ts";

/** Reads a stream that the other side keeps under a number. */
export function readByNumber(
	streamId: number,
	request: (message: ReadRequest) => Promise<unknown>,
	notify: (message: CancelNotification) => void,
): PieceSource {
	return {
		async read() {
			const { data, done } = (await request({ streamId, type: ZipWorkerMessageType.READ })) as DataResponse;
			// A done flag that comes along with data is not passed on; null follows only from an
			// answer without data.
			if (data instanceof ArrayBuffer) {
				return new Uint8Array(data);
			}
			if (!data) {
				return done ? null : new Uint8Array(0);
			}
			throw new InternalError("Unexpected answer to a read request");
		},
		cancel() {
			notify({ streamId, type: ZipWorkerMessageType.CANCEL });
		},
	};
}
