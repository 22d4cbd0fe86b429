import { getOrCreate } from "../core/collections/getOrCreate.ts";
import { Logger } from "../core/logging/Logger.ts";
import { waitPatiently } from "../core/tasks/waitPatiently.ts";
import { NativeBridgeError, NativeBridgeErrorType } from "./bridgeErrors.ts";
import { type BridgePayload, createErrorResponse, type INativeBridgeEnvelope } from "./envelopes.ts";
import { writeLongList } from "./writeLongList.ts";

/** What the bridge calls on a channel; a channel lacks the handlers it has no use for. */
export interface IBridgeChannel {
	getChannelId(): string;
	handleIncomingNotification?(payload: BridgePayload): void;
	handleIncomingRequest?(payload: BridgePayload): Promise<BridgePayload>;
}

interface InFlightRequest {
	resolve(data: unknown): void;
	reject(reason: unknown): void;
	stopTimer(): void;
}

/** Routes envelopes between the native host and the channels. */
export abstract class NativeBridge {
	#defaultRequestTimeout: number;
	#lastId = 0;
	readonly #inFlightRequests = new Map<number, InFlightRequest>();
	readonly #channels = new Map<string, IBridgeChannel>();
	/** Envelopes for channels that don't exist yet, in order of arrival. */
	readonly #waitingEnvelopes = new Map<string, INativeBridgeEnvelope[]>();
	#warnsOfMissingChannels = false;

	constructor(defaultRequestTimeout: number) {
		this.#defaultRequestTimeout = defaultRequestTimeout;
	}

	/** Hands an envelope to the host as text, which comes along where it is written already: long lists are, bit by bit. */
	abstract sendEnvelope(envelope: INativeBridgeEnvelope, text?: string): void;

	addChannel(channel: IBridgeChannel): void {
		const id = channel.getChannelId();
		if (this.#channels.has(id)) {
			throw new NativeBridgeError(NativeBridgeErrorType.CHANNEL_ALREADY_REGISTERED, id);
		}
		this.#channels.set(id, channel);
		const waiting = this.#waitingEnvelopes.get(id);
		if (waiting) {
			this.#waitingEnvelopes.delete(id);
			// The channel registers in its base constructor: let the rest of it be built first.
			queueMicrotask(() => this.#replay(waiting));
		}
	}

	/** For the time when all channels exist. One that is made later gets what waited for it all the same. */
	warnOfMissingChannels(): void {
		this.#warnsOfMissingChannels = true;
		for (const id of this.#waitingEnvelopes.keys()) {
			warnOfMissingChannel(id);
		}
	}

	/** For embedders. */
	removeChannel(channel: IBridgeChannel): void {
		this.#channels.delete(channel.getChannelId());
	}

	/** For embedders. */
	setDefaultRequestTimeout(milliseconds: number): void {
		this.#defaultRequestTimeout = milliseconds;
	}

	sendBridgeReady(): void {
		this.sendEnvelope({
			data: { type: "IChannelReadyNotification" },
			id: this.#nextId(),
			type: "BRIDGE_READY",
		});
	}

	sendNotification(payload: BridgePayload, channel: IBridgeChannel): void {
		this.sendEnvelope(this.#createNotification(payload, channel));
	}

	/** Others may overtake it while a long list is written down. Afterwards it may be unwanted. */
	async sendListNotification(
		payload: BridgePayload,
		channel: IBridgeChannel,
		isWanted: () => boolean,
	): Promise<void> {
		const envelope = this.#createNotification(payload, channel);
		const longText = writeLongList(envelope);
		if (!longText) {
			this.sendEnvelope(envelope);
			return;
		}
		const text = await longText;
		if (isWanted()) {
			this.sendEnvelope(envelope, text);
		}
	}

	/** Without a time-out, or with 0, the bridge's default holds. */
	sendRequest(payload: BridgePayload, channel: IBridgeChannel, timeout?: number): Promise<unknown> {
		const id = this.#nextId();
		return new Promise((resolve, reject) => {
			const stopTimer = waitPatiently(timeout || this.#defaultRequestTimeout, () => {
				if (this.#inFlightRequests.delete(id)) {
					reject(new NativeBridgeError(NativeBridgeErrorType.TIMEOUT));
				}
			});
			// Registered before it is sent: an Android host may answer inside its receiving call.
			this.#inFlightRequests.set(id, { resolve, reject, stopTimer });
			try {
				this.sendEnvelope({ channel: channel.getChannelId(), data: payload, id, type: "REQUEST" });
			} catch (error) {
				this.#takeInFlightRequest(id);
				reject(error);
			}
		});
	}

	handleIncomingEnvelope(envelope: unknown): void {
		if (!isIncomingEnvelope(envelope)) {
			throw new NativeBridgeError(NativeBridgeErrorType.INVALID_ENVELOPE, JSON.stringify(envelope));
		}
		if (envelope.type === "NOTIFICATION" || envelope.type === "REQUEST") {
			const channel = this.#getTargetChannelOrEnqueue(envelope);
			if (channel) {
				this.#dispatch(envelope, channel);
			}
		} else {
			this.#handleResponse(envelope);
		}
	}

	#createNotification(payload: BridgePayload, channel: IBridgeChannel): INativeBridgeEnvelope {
		return { channel: channel.getChannelId(), data: payload, id: this.#nextId(), type: "NOTIFICATION" };
	}

	#nextId(): number {
		this.#lastId++;
		return this.#lastId;
	}

	#getTargetChannelOrEnqueue(envelope: INativeBridgeEnvelope): IBridgeChannel | null {
		const id = envelope.channel;
		if (!id) {
			warnOfMissingChannel(id);
			return null;
		}
		const channel = this.#channels.get(id);
		if (channel) {
			return channel;
		}
		if (this.#warnsOfMissingChannels) {
			warnOfMissingChannel(id);
		}
		getOrCreate(this.#waitingEnvelopes, id, () => []).push(envelope);
		return null;
	}

	#dispatch(envelope: INativeBridgeEnvelope, channel: IBridgeChannel): void {
		// Channels read its fields, and name those that they miss.
		const payload = (envelope.data ?? {}) as BridgePayload;
		if (envelope.type === "NOTIFICATION") {
			if (channel.handleIncomingNotification) {
				channel.handleIncomingNotification(payload);
			} else {
				logMissingHandler(channel, "handleIncomingNotification");
			}
			return;
		}
		if (!channel.handleIncomingRequest) {
			logMissingHandler(channel, "handleIncomingRequest");
			return;
		}
		this.#answer(envelope.id, channel, payload);
	}

	async #answer(id: number, channel: IBridgeChannel, payload: BridgePayload): Promise<void> {
		let envelope: INativeBridgeEnvelope;
		let text: string | undefined;
		try {
			const data = await channel.handleIncomingRequest?.(payload);
			envelope = { data, id, type: "RESPONSE_SUCCESS" };
			const longText = writeLongList(envelope);
			// In here, since an answer may have no text.
			text = longText ? await longText : JSON.stringify(envelope);
		} catch (error) {
			envelope = { data: createErrorResponse(error), id, type: "RESPONSE_ERROR" };
		}
		this.sendEnvelope(envelope, text);
	}

	#handleResponse(envelope: INativeBridgeEnvelope): void {
		const request = this.#takeInFlightRequest(envelope.id);
		if (!request) {
			const error = new NativeBridgeError(
				NativeBridgeErrorType.INVALID_RESPONSE_ID,
				"Already responded to request, or request has already timed out.",
			);
			Logger.logError(error);
			throw error;
		}
		if (envelope.type === "RESPONSE_SUCCESS") {
			request.resolve(envelope.data);
		} else {
			// Whoever asked reads its fields.
			request.reject(envelope.data ?? { errorType: "INTERNAL", message: "The app gave no reason" });
		}
	}

	#takeInFlightRequest(id: number): InFlightRequest | undefined {
		const request = this.#inFlightRequests.get(id);
		if (request) {
			request.stopTimer();
			this.#inFlightRequests.delete(id);
		}
		return request;
	}

	#replay(envelopes: readonly INativeBridgeEnvelope[]): void {
		for (const envelope of envelopes) {
			// One failing command must not lose those behind it.
			try {
				this.handleIncomingEnvelope(envelope);
			} catch (error) {
				console.error(error);
			}
		}
	}
}

function isIncomingEnvelope(value: unknown): value is INativeBridgeEnvelope {
	if (typeof value !== "object" || value === null) {
		return false;
	}
	const { id, type } = value as { id?: unknown; type?: unknown };
	return (
		typeof id === "number" &&
		!Number.isNaN(id) &&
		(type === "NOTIFICATION" ||
			type === "REQUEST" ||
			type === "RESPONSE_SUCCESS" ||
			type === "RESPONSE_ERROR")
	);
}

function warnOfMissingChannel(id: string | undefined): void {
	Logger.logWarning(`Unexpected channel: ${id}`);
}

function logMissingHandler(channel: IBridgeChannel, method: string): void {
	Logger.logError(
		new NativeBridgeError(
			NativeBridgeErrorType.NATIVE_CHANNEL_METHOD_MISSING,
			`channelId="${channel.getChannelId()}" method="${method}"`,
		),
	);
}
