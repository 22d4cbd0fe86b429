import { encodeUriText } from "../util/encodeUriText.ts";
import type { ISelectorData } from "./ISelector.ts";

// The text form of a selector record: "selector(name=value,name=selector(...))". Hosts store these texts.

export function isSelectorData(value: unknown): value is ISelectorData {
	return (
		typeof value === "object" &&
		value !== null &&
		!Array.isArray(value) &&
		typeof (value as Partial<ISelectorData>).type === "string"
	);
}

export function writeSelectorString(selectorData: ISelectorData): string {
	const items: string[] = [];
	for (const [name, value] of Object.entries(selectorData)) {
		const written = writeValue(value);
		if (written !== null) {
			items.push(`${encode(name)}=${written}`);
		}
	}
	return `selector(${items.join(",")})`;
}

/** Null for a value that the text form has no place for. Of a list only the first selector is kept. */
function writeValue(value: unknown): string | null {
	const first: unknown = Array.isArray(value) ? value[0] : value;
	if (isSelectorData(first)) {
		return writeSelectorString(first);
	}
	if (typeof value === "string") {
		return encode(value);
	}
	if (typeof value === "boolean" || (typeof value === "number" && !Number.isNaN(value))) {
		return String(value);
	}
	return null;
}

/** Parentheses delimit records; "=" in a value would make it look like another kind of fragment. */
function encode(text: string): string {
	return encodeUriText(text).replace(/\(/g, "%28").replace(/\)/g, "%29");
}

/**
 * Reads what stands behind the first "(". Broken texts give what could be read, and all values are texts or
 * records. Fails on malformed percent-escapes.
 */
export function readSelectorString(text: string): Record<string, unknown> {
	return new FieldReader(text, text.indexOf("(") + 1).readRecord();
}

class FieldReader {
	readonly #text: string;
	#position: number;

	constructor(text: string, position: number) {
		this.#text = text;
		this.#position = position;
	}

	readRecord(): Record<string, unknown> {
		// A field may be called anything, "__proto__" too.
		const record: Record<string, unknown> = Object.create(null);
		for (let name = this.#readName(); name !== null; name = this.#readName()) {
			const value = this.#readValue();
			if (value === null) {
				break;
			}
			record[name] = value;
		}
		return record;
	}

	/** Null at the end of the record. */
	#readName(): string | null {
		while (this.#text[this.#position] === ",") {
			this.#position++;
		}
		const end = this.#find(/[=)]/g);
		if (end < 0) {
			this.#position = this.#text.length;
			return null;
		}
		const name = this.#text.slice(this.#position, end);
		this.#position = end + 1;
		return this.#text[end] === "=" ? decodeURIComponent(name) : null;
	}

	/** Null when the text breaks off. */
	#readValue(): string | Record<string, unknown> | null {
		const end = this.#find(/[(),]/g);
		if (end < 0) {
			this.#position = this.#text.length;
			return null;
		}
		if (this.#text[end] === "(") {
			this.#position = end + 1;
			return this.readRecord();
		}
		const value = this.#text.slice(this.#position, end);
		// The closing parenthesis stays: it ends the record when the next name is looked for.
		this.#position = this.#text[end] === "," ? end + 1 : end;
		return decodeURIComponent(value);
	}

	#find(delimiters: RegExp): number {
		delimiters.lastIndex = this.#position;
		return delimiters.exec(this.#text)?.index ?? -1;
	}
}
