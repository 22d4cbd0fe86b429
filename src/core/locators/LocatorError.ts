/*
 * Defines the error that locator code throws or returns, with its possible codes; the constructor
 * hands the code and message to LumestraError under "core.locator".
 */
import { LumestraError } from "../errors/LumestraError.ts";

export const LocatorErrorType = {
	INVALID_URL: "INVALID_URL",
	INVALID_LOCATOR_DATA: "INVALID_LOCATOR_DATA",
	UNABLE_TO_CREATE_RANGE_SELECTORS: "UNABLE_TO_CREATE_RANGE_SELECTORS",
} as const;
export type LocatorErrorType = (typeof LocatorErrorType)[keyof typeof LocatorErrorType];

export class LocatorError extends LumestraError {
	constructor(errorType: LocatorErrorType, errorMessage?: string) {
		super("core.locator", errorType, errorMessage);
	}
}
