/*
 * Defines the shape of the messages between page and host, and turns whatever was thrown or
 * rejected into a record that can be sent as JSON. The conversion goes from the most telling kind
 * of failure to the least: the program's own errors, other Error objects, then plain values.
 */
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
	// Reading fields or calling String can itself throw, for instance on an object without a
	// prototype. The host must get an answer even then, so the fallback uses a toString that does
	// not depend on the failure's own methods.
	try {
		// Must come before the test for Error, which would report the class name as the type and
		// drop the namespace.
		if (LumestraError.isLumestraError(failure)) {
			const { errorMessage, message } = failure as { errorMessage?: unknown; message?: unknown };
			return {
				type,
				errorType: failure.errorType,
				message: String(errorMessage ?? message ?? ""),
				namespace: failure.namespace,
				stack: stackOf(failure),
			};
		}
		if (failure instanceof Error) {
			return { type, errorType: failure.name, message: failure.message, stack: stackOf(failure) };
		}
		return { type, ...describeHostFailure(failure) };
	} catch {
		return { type, errorType: "INTERNAL", message: Object.prototype.toString.call(failure) };
	}
}

/** The host's own refusals come back as the records that it sent. */
function describeHostFailure(failure: unknown): { errorType: string; message: string } {
	// Null and undefined become an empty record, as they can't be destructured. A rejection with
	// the text "TIMEOUT" has no errorType, so it yields INTERNAL with "TIMEOUT" as its message.
	const { errorMessage, errorType, message } = (failure ?? {}) as Record<string, unknown>;
	return typeof errorType === "string"
		? { errorType, message: String(errorMessage ?? message ?? "") }
		: { errorType: "INTERNAL", message: String(failure) };
}

function stackOf(failure: object): string | undefined {
	const { stack } = failure as { stack?: unknown };
	// JSON leaves out undefined fields, so the host sees no stack at all rather than an empty one.
	return typeof stack === "string" && stack !== "" ? stack : undefined;
}
