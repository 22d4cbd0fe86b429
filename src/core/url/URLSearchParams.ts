/*
 * Keeps a query as an ordered list of decoded name-value pairs and writes it out again in form
 * encoding. Methods that alter the list finish by calling changed(), which is empty here; the
 * subclass in URL.ts overrides it to copy toString() into the record of its URL. In the other
 * direction that subclass puts a newly parsed list in place of the old one, so no method may hold
 * on to an array across calls.
 */
import { toScalarValues } from "../util/encodeUriText.ts";
import { percentDecode } from "./percentEncoding.ts";

export type SearchParamsInit =
	| string
	| Iterable<Iterable<string>>
	| Iterable<readonly [string, string]>
	| Readonly<Record<string, string>>;

/** The name-value pairs of a query. */
export class URLSearchParams {
	protected pairs: [name: string, value: string][];

	/**
	 * Does not call changed(): while super() runs, the private field that the subclass's override
	 * reads does not exist yet, and reading it would throw.
	 */
	constructor(init?: SearchParamsInit) {
		if (typeof init === "string") {
			this.pairs = parsePairs(init.replace(/^\?/, ""));
		} else if (typeof init === "object" && init !== null) {
			const pairs: Iterable<Iterable<string>> = Symbol.iterator in init ? init : Object.entries(init);
			this.pairs = Array.from(pairs, toPair);
		} else {
			this.pairs = [];
		}
	}

	[Symbol.iterator](): IterableIterator<[string, string]> {
		return this.entries();
	}

	append(name: string, value: string): void {
		this.pairs.push(toPair([name, value]));
		this.changed();
	}

	delete(name: string): void {
		const key = toText(name);
		this.pairs = this.pairs.filter((pair) => pair[0] !== key);
		this.changed();
	}

	/** Reads the live list: a pair that is removed meanwhile is not delivered. */
	*entries(): IterableIterator<[string, string]> {
		// List and length are read anew at each step because delete() and set() may replace the
		// array. With pairs a and b, deleting a at index 0 moves b there; the loop goes on at
		// index 1 and ends without b.
		for (let index = 0; index < this.pairs.length; index++) {
			const pair = this.pairs[index];
			if (pair) {
				yield [pair[0], pair[1]];
			}
		}
	}

	forEach(callback: (value: string, name: string, params: this) => void, thisArg?: unknown): void {
		for (const [name, value] of this.entries()) {
			callback.call(thisArg, value, name, this);
		}
	}

	get(name: string): string | null {
		const key = toText(name);
		return this.pairs.find((pair) => pair[0] === key)?.[1] ?? null;
	}

	getAll(name: string): string[] {
		const key = toText(name);
		return this.pairs.filter((pair) => pair[0] === key).map((pair) => pair[1]);
	}

	has(name: string): boolean {
		const key = toText(name);
		return this.pairs.some((pair) => pair[0] === key);
	}

	keys(): IterableIterator<string> {
		// Walks a copy of the names, so unlike entries() it does not show later changes.
		return this.pairs.map((pair) => pair[0]).values();
	}

	set(name: string, value: string): void {
		const added = toPair([name, value]);
		const first = this.pairs.findIndex((pair) => pair[0] === added[0]);
		if (first < 0) {
			this.pairs.push(added);
		} else {
			this.pairs[first] = added;
			// The first match keeps its place and later ones go: setting a to 9 in a=1&b=2&a=3
			// leaves a=9&b=2.
			this.pairs = this.pairs.filter((pair, index) => index <= first || pair[0] !== added[0]);
		}
		this.changed();
	}

	/** By code units; pairs of the same name keep their order. */
	sort(): void {
		this.pairs.sort(([a], [b]) => (a < b ? -1 : Number(a > b)));
		this.changed();
	}

	toString(): string {
		return this.pairs.map(([name, value]) => `${encodeForm(name)}=${encodeForm(value)}`).join("&");
	}

	values(): IterableIterator<string> {
		return this.pairs.map((pair) => pair[1]).values();
	}

	/** Called after each change of the list. */
	protected changed(): void {}
}

/** Reads a query without its "?". */
export function parsePairs(query: string): [string, string][] {
	return query
		.split("&")
		.filter((sequence) => sequence !== "")
		.map((sequence) => {
			// Only the first "=" parts name and value: "a=b=c" gives "a" and "b=c", and "a" alone
			// gets an empty value.
			const equals = sequence.indexOf("=");
			const name = equals < 0 ? sequence : sequence.slice(0, equals);
			const value = equals < 0 ? "" : sequence.slice(equals + 1);
			return [decodeForm(name), decodeForm(value)];
		});
}

function decodeForm(text: string): string {
	// Plus signs must go before decoding, or an encoded "%2B" would end as a space too: "a+b%2Bc"
	// means "a b+c".
	return percentDecode(text.replace(/\+/g, " "));
}

function encodeForm(text: string): string {
	return encodeURIComponent(text)
		.replace(/%20/g, "+")
		.replace(/[!'()~]/g, (character) => `%${character.charCodeAt(0).toString(16).toUpperCase()}`);
}

function toPair(parts: Iterable<string>): [string, string] {
	const pair = Array.from(parts);
	if (pair.length !== 2) {
		throw new TypeError("A query parameter needs a name and a value.");
	}
	return [toText(pair[0]), toText(pair[1])];
}

/** Untyped callers may pass anything, as they may to the platform's class. */
function toText(value: unknown): string {
	return toScalarValues(String(value));
}
