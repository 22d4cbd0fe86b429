import { Base64 } from "../core/util/Base64.ts";
import { NativeSdkError } from "./bridgeErrors.ts";

/** Reads the fields of the host's messages; what a message must have and lacks fails it. */

export function readNumber(record: object, name: string): number {
	const value = readField(record, name);
	return typeof value === "number" ? value : refuse(record, name, "a number");
}

/** Null for a number that is null or absent: the JSON writers of many apps leave null out. */
export function readOptionalNumber(record: object, name: string): number | null {
	return (readField(record, name) ?? null) === null ? null : readNumber(record, name);
}

export function readText(record: object, name: string): string {
	const value = readField(record, name);
	return typeof value === "string" ? value : refuse(record, name, "a text");
}

export function readList(record: object, name: string): readonly unknown[] {
	const value = readField(record, name);
	return Array.isArray(value) ? value : refuse(record, name, "a list");
}

export function readRecord(record: object, name: string): object {
	return readOptionalRecord(record, name) ?? refuse(record, name, "a record");
}

/** Null for an absent record. */
export function readOptionalRecord(record: object, name: string): object | null {
	const value = readField(record, name);
	return isRecord(value) ? value : null;
}

/** Null for a text that is absent or empty. */
export function readOptionalText(record: object, name: string): string | null {
	const value = readField(record, name);
	return typeof value === "string" && value !== "" ? value : null;
}

/** Absent counts as false. */
export function readFlag(record: object, name: string): boolean {
	return readField(record, name) === true;
}

/** The bytes that the host answers a request with. */
export function readBytes(response: unknown): Uint8Array {
	return Base64.decode(readText(isRecord(response) ? response : {}, "base64"));
}

export function isRecord(value: unknown): value is object {
	return typeof value === "object" && value !== null && !Array.isArray(value);
}

function readField(record: object, name: string): unknown {
	return (record as Record<string, unknown>)[name];
}

function refuse(record: object, name: string, expected: string): never {
	const type = readField(record, "type");
	throw new NativeSdkError("INTERNAL", `${type ?? "Record"}: expected ${expected} as "${name}"`);
}
