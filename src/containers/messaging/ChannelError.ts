export const ChannelErrorType = {
	/** The channel was destroyed while a request was pending. */
	ABORTED: "ABORTED",
	NOT_CONNECTED: "NOT_CONNECTED",
	REMOTE_ERROR: "REMOTE_ERROR",
	TIMEOUT: "TIMEOUT",
} as const;
export type ChannelErrorType = (typeof ChannelErrorType)[keyof typeof ChannelErrorType];

/**
 * The failure of a request to another script context. It has the fields and the text of a `LumestraError`
 * without deriving from it, so test it with `LumestraError.isLumestraError`.
 */
export class ChannelError extends Error {
	readonly namespace: string;
	readonly errorType: ChannelErrorType;
	readonly errorMessage: string;

	constructor(namespace: string, errorType: ChannelErrorType, errorMessage = "") {
		super(`[${namespace}] ${errorType} :: ${errorMessage}`);
		this.namespace = namespace;
		this.errorType = errorType;
		this.errorMessage = errorMessage;
	}

	override toString(): string {
		return this.message;
	}
}
