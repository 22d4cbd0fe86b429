export const PostMessageFrameType = {
	CONNECT: 1,
	ACKNOWLEDGE: 2,
	REQUEST: 3,
	NOTIFICATION: 4,
	RESPONSE: 5,
	ERROR: 6,
} as const;

/** One posted message. Answers carry the number of the frame they answer. */
export interface IPostMessageFrame {
	type: number;
	msgId: number;
	msg: unknown;
}

/** Buffers and streams whose ownership moves to the peer with a message. */
export type TransferList = readonly object[];

export function isPostMessageFrame(value: unknown): value is IPostMessageFrame {
	return isRecord(value) && isNumber(value.type) && isNumber(value.msgId);
}

function isRecord(value: unknown): value is Record<string, unknown> {
	return typeof value === "object" && value !== null;
}

function isNumber(value: unknown): boolean {
	return typeof value === "number" && !Number.isNaN(value);
}

/** What an error frame tells of a failure. Error objects themselves lose their fields when they are cloned. */
export function createErrorBody(failure: unknown): unknown {
	if (!failure) {
		return undefined;
	}
	if (!isRecord(failure)) {
		return String(failure);
	}
	const { errorType, errorMessage, message } = failure;
	const stack = typeof failure.stack === "string" ? failure.stack : "";
	if (typeof errorType === "string") {
		// Host apps refuse with a `message`.
		return { errorType, errorMessage: String(errorMessage ?? message ?? ""), stack };
	}
	if (message) {
		return { errorType: kindOf(failure), errorMessage: String(message), stack };
	}
	return stack || String(failure);
}

function kindOf(failure: object): string {
	return failure.constructor?.name || String(failure);
}

/** The text that a request fails with when the peer answered with this error body. */
export function describeErrorBody(body: unknown): string {
	if (isRecord(body) && body.errorMessage && body.errorType) {
		return [body.errorType, body.errorMessage, body.stack].join(" :: ");
	}
	if (typeof body === "string") {
		return body;
	}
	try {
		return JSON.stringify(body) ?? "";
	} catch {
		return String(body);
	}
}
