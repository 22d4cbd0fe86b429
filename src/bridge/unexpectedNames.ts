import { Logger } from "../core/logging/Logger.ts";
import type { BridgePayload } from "./envelopes.ts";
import { isRecord } from "./payloadFields.ts";

// Nothing else tells developers of host apps that they misspelt a name, since nobody answers notifications.

export function warnOfUnexpectedNotification({ type }: BridgePayload): void {
	Logger.logWarning(`Unexpected notification type: ${type}`);
}

/** The known options have every name, with a value other than a record where the names within are free. */
export function warnOfUnexpectedOptions(given: object | null, known: object, group = ""): void {
	for (const [name, value] of Object.entries(given ?? {})) {
		const knownValue = (known as Record<string, unknown>)[name];
		if (!(name in known)) {
			Logger.logWarning(`Unexpected option: ${group}${name}`);
		} else if (isRecord(knownValue) && value !== null) {
			if (isRecord(value)) {
				warnOfUnexpectedOptions(value, knownValue, `${group}${name}.`);
			} else {
				Logger.logWarning(`Unexpected option: ${group}${name} is no record`);
			}
		} else if (Array.isArray(knownValue) && /number|string/.test(typeof value)) {
			// True and false can take the place of a list.
			Logger.logWarning(`Unexpected option: ${group}${name} is no list`);
		}
	}
}
