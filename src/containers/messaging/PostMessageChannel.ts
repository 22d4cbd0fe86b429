import { waitPatiently } from "../../core/tasks/waitPatiently.ts";
import { ChannelError, ChannelErrorType } from "./ChannelError.ts";
import { OrderedFrameBuffer } from "./OrderedFrameBuffer.ts";
import {
	createErrorBody,
	describeErrorBody,
	type IPostMessageFrame,
	PostMessageFrameType,
	type TransferList,
} from "./PostMessageFrame.ts";

/** Answers the requests and notifications of the peer. */
export interface IPostMessageHandler {
	/** Whether it says itself which requests failed. Otherwise the channel logs them. */
	readonly logsFailures?: boolean;
	/**
	 * The answer may be a promise. A record of `message` and a list `transfer` is sent as that message, with
	 * the listed buffers and streams moved to the peer.
	 */
	handleRequest(message: unknown, channel: PostMessageChannel): unknown;
	handleNotification(message: unknown, channel: PostMessageChannel): void;
}

export type MessageListener = (event: MessageEvent) => void;

interface PendingRequest {
	resolve(result: unknown): void;
	reject(error: unknown): void;
	stopTimer(): void;
}

/**
 * Requests, answers and notifications between two script contexts that can only post messages to each other.
 * One side connects, the other accepts; after that both can ask. The peer's requests reach the handler in the
 * order in which they were sent, while the answers return as they are ready.
 */
export abstract class PostMessageChannel {
	readonly #namespace: string;
	readonly #timeout: number;
	readonly #handler: IPostMessageHandler;
	readonly #incoming = new OrderedFrameBuffer((frame) => this.#handleFrame(frame));
	readonly #pending = new Map<number, PendingRequest>();
	readonly #listener: MessageListener = (event) => this.#receive(event);
	#nextNumber = 1;
	#connected = false;
	#listening = false;
	#stopAccepting: ((error: unknown) => void) | null = null;

	/** `timeout` counts milliseconds. Nothing is sent yet. */
	constructor(namespace: string, timeout: number, handler: IPostMessageHandler) {
		this.#namespace = namespace;
		this.#timeout = timeout;
		this.#handler = handler;
	}

	protected abstract addMessageListener(listener: MessageListener): void;
	protected abstract removeMessageListener(listener: MessageListener): void;
	protected abstract postFrame(frame: IPostMessageFrame, transfer?: TransferList): void;
	protected abstract isAcceptedMessage(event: MessageEvent): boolean;

	/** Opens the conversation; the peer must be listening already, or its script still loading in a worker. */
	connect(): Promise<this> {
		this.#listen();
		return this.#postRequest(PostMessageFrameType.CONNECT, {}, undefined, this.#timeout).then(() => this);
	}

	/** Waits for the peer to connect. */
	acceptConnection(): Promise<void> {
		return new Promise((resolve, reject) => {
			const stopWaiting = () => {
				this.removeMessageListener(listener);
				stopTimer();
				this.#stopAccepting = null;
			};
			const fail = (error: unknown) => {
				stopWaiting();
				reject(error);
			};
			const listener: MessageListener = (event) => {
				if (!this.isAcceptedMessage(event)) {
					return;
				}
				const frame: IPostMessageFrame = event.data;
				if (frame.type !== PostMessageFrameType.CONNECT) {
					fail("Received invalid connect message");
					return;
				}
				stopWaiting();
				this.#connected = true;
				this.#incoming.setExpectedNumber(frame.msgId + 1);
				this.#listen();
				this.postFrame({ type: PostMessageFrameType.ACKNOWLEDGE, msgId: frame.msgId, msg: null });
				resolve();
			};
			const stopTimer = waitPatiently(this.#timeout, () => fail(this.#createError(ChannelErrorType.TIMEOUT)));
			this.#stopAccepting = fail;
			this.addMessageListener(listener);
		});
	}

	/**
	 * Gives the peer's answer. Throws at once, instead of failing the promise, when the channel is not
	 * connected. A `timeout` other than 0 replaces the channel's.
	 */
	sendRequest(message: unknown, transfer?: TransferList, timeout?: number): Promise<unknown> {
		if (!this.#connected) {
			throw this.#createError(ChannelErrorType.NOT_CONNECTED);
		}
		return this.#postRequest(PostMessageFrameType.REQUEST, message, transfer, timeout || this.#timeout);
	}

	/** Posts a message that nobody answers, connected or not. */
	sendNotification(message: unknown): void {
		const frame = { type: PostMessageFrameType.NOTIFICATION, msgId: this.#nextNumber++, msg: message };
		try {
			this.postFrame(frame);
		} catch (error) {
			this.#nextNumber--;
			throw error;
		}
	}

	/** Fails what is pending and stops listening. The worker or window itself belongs to the caller. */
	destroy(): void {
		this.#connected = false;
		if (this.#listening) {
			this.#listening = false;
			this.removeMessageListener(this.#listener);
		}
		this.#incoming.clear();
		this.#stopAccepting?.(this.#createError(ChannelErrorType.ABORTED));
		for (const msgId of [...this.#pending.keys()]) {
			this.#takePending(msgId)?.reject(this.#createError(ChannelErrorType.ABORTED));
		}
	}

	#listen(): void {
		this.#listening = true;
		this.addMessageListener(this.#listener);
	}

	#postRequest(
		type: number,
		msg: unknown,
		transfer: TransferList | undefined,
		timeout: number,
	): Promise<unknown> {
		const msgId = this.#nextNumber++;
		return new Promise((resolve, reject) => {
			const stopTimer = waitPatiently(timeout, () => {
				this.#takePending(msgId)?.reject(this.#createError(ChannelErrorType.TIMEOUT));
			});
			this.#pending.set(msgId, { resolve, reject, stopTimer });
			try {
				this.postFrame({ type, msgId, msg }, transfer);
			} catch (error) {
				// The peer must not see a gap in the numbers.
				this.#nextNumber--;
				this.#failRequest(msgId, String(error));
			}
		});
	}

	#receive(event: MessageEvent): void {
		if (!this.isAcceptedMessage(event)) {
			return;
		}
		const frame: IPostMessageFrame = event.data;
		switch (frame.type) {
			case PostMessageFrameType.ACKNOWLEDGE:
				this.#connected = true;
				this.#takePending(frame.msgId)?.resolve(frame.msg);
				break;
			case PostMessageFrameType.REQUEST:
			case PostMessageFrameType.NOTIFICATION:
				this.#incoming.add(frame);
				break;
			case PostMessageFrameType.RESPONSE:
				this.#takePending(frame.msgId)?.resolve(frame.msg);
				break;
			case PostMessageFrameType.ERROR:
				this.#failRequest(frame.msgId, frame.msg);
				break;
		}
	}

	#handleFrame(frame: IPostMessageFrame): void {
		if (frame.type === PostMessageFrameType.REQUEST) {
			this.#answer(frame);
			return;
		}
		try {
			this.#handler.handleNotification(frame.msg, this);
		} catch (error) {
			// The frames held behind this one still have to be handled.
			console.error(error);
		}
	}

	/** Everything that can go wrong, posting the result included, must reach the peer as an error. */
	async #answer({ msgId, msg }: IPostMessageFrame): Promise<void> {
		try {
			const result = await this.#handler.handleRequest(msg, this);
			if (this.#connected) {
				const { message, transfer } = unwrapResult(result);
				this.postFrame({ type: PostMessageFrameType.RESPONSE, msgId, msg: message }, transfer);
			}
		} catch (error) {
			const isAborted =
				(error as { errorType?: unknown } | null | undefined)?.errorType === ChannelErrorType.ABORTED;
			if (!isAborted && !this.#handler.logsFailures) {
				console.error(error);
			}
			this.postFrame({ type: PostMessageFrameType.ERROR, msgId, msg: createErrorBody(error) });
		}
	}

	#failRequest(msgId: number, body: unknown): void {
		this.#takePending(msgId)?.reject(
			this.#createError(ChannelErrorType.REMOTE_ERROR, describeErrorBody(body)),
		);
	}

	#takePending(msgId: number): PendingRequest | undefined {
		const request = this.#pending.get(msgId);
		if (request) {
			this.#pending.delete(msgId);
			request.stopTimer();
		}
		return request;
	}

	#createError(errorType: ChannelErrorType, errorMessage?: string): ChannelError {
		return new ChannelError(this.#namespace, errorType, errorMessage);
	}
}

function unwrapResult(result: unknown): { message: unknown; transfer?: TransferList } {
	if (typeof result === "object" && result !== null && "message" in result && "transfer" in result) {
		const { message, transfer } = result;
		if (Array.isArray(transfer)) {
			return { message, transfer };
		}
	}
	return { message: result };
}
