import { LumestraError } from "../errors/LumestraError.ts";
import { Logger } from "./Logger.ts";

/** Logs a failure, unless it is only cancelled work. */
export function logFailure(error: unknown, ...context: unknown[]): void {
	if (!LumestraError.isLumestraAbortedError(error)) {
		Logger.logError(...context, error);
	}
}
