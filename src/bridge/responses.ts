import type { BridgePayload } from "./envelopes.ts";

/** The answer to a request, named after it. Without fields it only says that the work is done. */
export function createResponse({ type }: BridgePayload, fields: unknown): BridgePayload {
	// Hosts know the answers to "GoTo" requests as "Goto".
	const responseType = type.replace(/Request$/, "Response").replace("GoTo", "Goto");
	return { type: responseType, ...(fields as object | undefined) };
}

/** Unanswered, the request would keep the host waiting. */
export function rejectUnexpectedRequest({ type }: BridgePayload): Promise<never> {
	return Promise.reject(`Unexpected request type: ${type}`);
}
