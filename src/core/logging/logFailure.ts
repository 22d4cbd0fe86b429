import { LumestraError } from "../errors/LumestraError.ts";
import { Logger } from "./Logger.ts";

/** Logs a failure, unless it is only cancelled work. */
export function logFailure(error: unknown, ...context: unknown[]): void {
	if (!LumestraError.isLumestraAbortedError(error)) {
		Logger.logError(...context, error);
	}
}

/** The same for a failure that the reader can do without. */
export function logFailureAsWarning(error: unknown, ...context: unknown[]): void {
	if (!LumestraError.isLumestraAbortedError(error)) {
		Logger.logWarning(...context, error);
	}
}
