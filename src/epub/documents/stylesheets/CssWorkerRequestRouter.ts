import type { IPostMessageHandler } from "../../../containers/messaging/PostMessageChannel.ts";
import { LumestraErrorType } from "../../../core/errors/LumestraError.ts";
import { EpubFormatAdapterError } from "../EpubFormatAdapterError.ts";
import type { CssWorkerRequest } from "./cssWorkerMessages.ts";

/** Answers what the worker asks on one channel id. */
export interface ICssWorkerRequestHandler {
	handleWorkerRequest(message: CssWorkerRequest): Promise<unknown>;
}

/** Leads each request of the stylesheet worker to whoever holds its channel id. */
export class CssWorkerRequestRouter implements IPostMessageHandler {
	readonly #handlers = new Map<number, ICssWorkerRequestHandler>();

	addHandler(channelId: number, handler: ICssWorkerRequestHandler): void {
		this.#handlers.set(channelId, handler);
	}

	removeHandler(channelId: number): void {
		this.#handlers.delete(channelId);
	}

	handleRequest(message: unknown): Promise<unknown> {
		const request = message as CssWorkerRequest;
		const handler = this.#handlers.get(request.channelId);
		// The worker may still be busy with a document that is gone.
		return handler
			? handler.handleWorkerRequest(request)
			: Promise.reject(new EpubFormatAdapterError(LumestraErrorType.ABORTED));
	}

	/** The worker only asks. */
	handleNotification(): void {}
}
