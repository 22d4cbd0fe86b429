import { LumestraError } from "../core/errors/LumestraError.ts";

/** What every message carries: a record that names itself. */
export interface BridgePayload {
	type: string;
	[field: string]: unknown;
}

export type EnvelopeType =
	"REQUEST" | "NOTIFICATION" | "RESPONSE_SUCCESS" | "RESPONSE_ERROR" | "BRIDGE_READY";

export interface INativeBridgeEnvelope {
	/** Absent in responses and in the ready message. */
	channel?: string | undefined;
	data?: unknown;
	id: number;
	type: EnvelopeType;
}

export type ChannelId =
	| "CONSOLE"
	| "READING_SYSTEM_ENGINE"
	| "RANDOM_ACCESS_DATA_SOURCE"
	| "RESOURCE_PROVIDER"
	| "READER_PUBLICATION"
	| "CONTENT_POSITION_TIMELINE"
	| "VIEW"
	| "ANNOTATION_LAYER"
	| "SYNC_MEDIA_TIMELINE"
	| "TTS"
	| "READER_DOCUMENT_SEARCH";

export interface INativeBridgeErrorResponse extends BridgePayload {
	type: "INativeBridgeErrorResponse";
	errorType: string;
	message: string;
	namespace?: string | undefined;
	stack?: string | undefined;
}

/** The record that tells the host why its request failed. */
export function createErrorResponse(failure: unknown): INativeBridgeErrorResponse {
	const type = "INativeBridgeErrorResponse";
	try {
		if (LumestraError.isLumestraError(failure)) {
			return {
				type,
				errorType: failure.errorType,
				message: failure.errorMessage ?? "",
				namespace: failure.namespace,
				stack: stackOf(failure),
			};
		}
		if (failure instanceof Error) {
			return { type, errorType: failure.name, message: failure.message, stack: stackOf(failure) };
		}
		return { type, errorType: "INTERNAL", message: String(failure) };
	} catch {
		return { type, errorType: "INTERNAL", message: Object.prototype.toString.call(failure) };
	}
}

function stackOf(failure: object): string | undefined {
	const { stack } = failure as { stack?: unknown };
	return typeof stack === "string" && stack !== "" ? stack : undefined;
}
