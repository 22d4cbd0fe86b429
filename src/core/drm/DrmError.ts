/*
 * Gives decryption failures a namespace of their own, while the shared codes stay usable, so that
 * an aborted read still counts as cancelled work.
 */
import { LumestraError, type LumestraErrorType } from "../errors/LumestraError.ts";

export const DrmErrorType = {
	ENCRYPTION_ALGORITHM_NOT_SUPPORTED: "ENCRYPTION_ALGORITHM_NOT_SUPPORTED",
} as const;
export type DrmErrorType = (typeof DrmErrorType)[keyof typeof DrmErrorType];

export class DrmError extends LumestraError {
	constructor(errorType: DrmErrorType | LumestraErrorType, errorMessage?: string) {
		super("lumestra.core.drm", errorType, errorMessage);
	}
}
