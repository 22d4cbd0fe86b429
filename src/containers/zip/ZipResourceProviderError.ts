/*
 * Gives failures around zip reading one error class with a fixed origin string. Its type may be
 * one of the two values declared here or come from the I/O, channel or general error types, so a
 * caller can pass those on unchanged.
 */
import { LumestraError, LumestraErrorType } from "../../core/errors/LumestraError.ts";
import type { IoErrorType } from "../../core/io/IoError.ts";
import type { ChannelErrorType } from "../messaging/ChannelError.ts";

export const ZipResourceProviderErrorType = {
	INVALID_RANDOM_ACCESS_DATA_SOURCE_RESPONSE: "INVALID_RANDOM_ACCESS_DATA_SOURCE_RESPONSE",
	ZIP_RESOURCE_PROVIDER_DESTROYED: "ZIP_RESOURCE_PROVIDER_DESTROYED",
} as const;
export type ZipResourceProviderErrorType =
	(typeof ZipResourceProviderErrorType)[keyof typeof ZipResourceProviderErrorType];

export class ZipResourceProviderError extends LumestraError {
	constructor(
		errorType: ZipResourceProviderErrorType | IoErrorType | LumestraErrorType | ChannelErrorType,
		errorMessage?: string,
	) {
		super("lumestra.core.io.resourceprovider.zip", errorType, errorMessage);
	}

	/**
	 * Takes its type from the general set and leaves the message undefined.
	 */
	static createAborted(): ZipResourceProviderError {
		return new ZipResourceProviderError(LumestraErrorType.ABORTED);
	}
}
