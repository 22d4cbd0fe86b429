import { BackgroundWork, type StepwiseWork } from "../engine/support/BackgroundWork.ts";
import type { INativeBridgeEnvelope } from "./envelopes.ts";

const longList = 10_000;
const itemsAtOnce = 500;
/** The sentences of a book that is read aloud stand in a record of the data. */
const deepestList = 2;

/**
 * For envelopes with a long list, such as all places of a letter in a book: to write them down takes seconds, so the
 * page does it bit by bit. Null for all others.
 */
export function writeLongList(envelope: INativeBridgeEnvelope): Promise<string> | null {
	return writeRecord(envelope, deepestList);
}

function writeRecord(record: object, depth: number): Promise<string> | null {
	for (const [name, value] of Object.entries(record)) {
		const longText = writeValue(value, depth);
		if (longText) {
			const rest = JSON.stringify({ ...record, [name]: undefined }).slice(1);
			return longText.then((text) => `{${JSON.stringify(name)}:${text}${rest === "}" ? "" : ","}${rest}`);
		}
	}
	return null;
}

function writeValue(value: unknown, depth: number): Promise<string> | null {
	if (Array.isArray(value)) {
		return value.length > longList ? new BackgroundWork().run(writeItems(value)) : null;
	}
	const isPlain = typeof value === "object" && value !== null && !("toJSON" in value);
	return isPlain && depth > 0 ? writeRecord(value, depth - 1) : null;
}

function* writeItems(items: readonly unknown[]): StepwiseWork<string> {
	const pieces: string[] = [];
	for (let start = 0; start < items.length; start += itemsAtOnce) {
		pieces.push(JSON.stringify(items.slice(start, start + itemsAtOnce)).slice(1, -1));
		yield;
	}
	return `[${pieces.join(",")}]`;
}
