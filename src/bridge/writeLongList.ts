import { BackgroundWork, type StepwiseWork } from "../engine/support/BackgroundWork.ts";
import type { INativeBridgeEnvelope } from "./envelopes.ts";

const longList = 10_000;
const itemsAtOnce = 500;

/**
 * For envelopes with a long list, such as all places of a letter in a book: to write them down takes seconds, so the
 * page does it bit by bit. Null for all others.
 */
export function writeLongList(envelope: INativeBridgeEnvelope): Promise<string> | null {
	for (const [name, value] of Object.entries(envelope.data ?? {})) {
		if (Array.isArray(value) && value.length > longList) {
			const rest = JSON.stringify({ ...envelope, data: { ...(envelope.data as object), [name]: undefined } });
			return new BackgroundWork()
				.run(writeItems(value))
				.then((items) => rest.replace('"data":{', () => `"data":{${JSON.stringify(name)}:[${items}],`));
		}
	}
	return null;
}

function* writeItems(items: readonly unknown[]): StepwiseWork<string> {
	const pieces: string[] = [];
	for (let start = 0; start < items.length; start += itemsAtOnce) {
		pieces.push(JSON.stringify(items.slice(start, start + itemsAtOnce)).slice(1, -1));
		yield;
	}
	return pieces.join(",");
}
