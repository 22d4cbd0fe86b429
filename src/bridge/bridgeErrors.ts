/*
 * Two error classes fix the namespace, so that code which throws them gives just a type and
 * perhaps a text. The namespace tells the two kinds apart after they have become plain records.
 */
import { LumestraError } from "../core/errors/LumestraError.ts";

export const NativeBridgeErrorType = {
	NATIVE_CHANNEL_METHOD_MISSING: "NATIVE_CHANNEL_METHOD_MISSING",
	NATIVE_BRIDGE_NOT_AVAILABLE: "NATIVE_BRIDGE_NOT_AVAILABLE",
	INVALID_RESPONSE_ID: "INVALID_RESPONSE_ID",
	INVALID_ENVELOPE: "INVALID_ENVELOPE",
	CHANNEL_ALREADY_REGISTERED: "CHANNEL_ALREADY_REGISTERED",
	TIMEOUT: "TIMEOUT",
} as const;
/**
 * Union of the values above; NativeSdkError takes any string instead, since each channel names its
 * own failures.
 */
export type NativeBridgeErrorType = (typeof NativeBridgeErrorType)[keyof typeof NativeBridgeErrorType];

/** A failure of the bridge itself. */
export class NativeBridgeError extends LumestraError {
	constructor(errorType: NativeBridgeErrorType, errorMessage?: string) {
		super("webview.nativebridge", errorType, errorMessage);
	}
}

/** A failure that a channel reports to the host. */
export class NativeSdkError extends LumestraError {
	constructor(errorType: string, errorMessage?: string) {
		super("lumestra.nativesdk", errorType, errorMessage);
	}
}
