/**
 * Reads an IPv4 address in any of the forms that browsers take, such as "127.1" and "0x7f.1".
 * Null when it is out of range, undefined when the text is no address at all.
 */
export function parseIpv4(domain: string): number | null | undefined {
	if (!/(?:^|\.)[0-9][0-9a-fx]*\.?$/i.test(domain)) {
		return undefined;
	}
	const parts = domain.split(".");
	if (parts.length > 1 && parts[parts.length - 1] === "") {
		parts.pop();
	}
	if (parts.length > 4) {
		return undefined;
	}
	const numbers = parts.map(parseIpv4Part);
	if (numbers.some(Number.isNaN)) {
		return undefined;
	}
	const last = numbers.pop() ?? 0;
	if (numbers.some((number) => number > 255) || last >= 256 ** (4 - numbers.length)) {
		return null;
	}
	return numbers.reduce((sum, number, index) => sum + number * 256 ** (3 - index), last);
}

/** NaN when the text is no number. */
function parseIpv4Part(text: string): number {
	if (/^0x[0-9a-f]*$/i.test(text)) {
		return text.length === 2 ? 0 : Number.parseInt(text.slice(2), 16);
	}
	if (/^0[0-7]+$/.test(text)) {
		return Number.parseInt(text, 8);
	}
	return /^(?:0|[1-9][0-9]*)$/.test(text) ? Number.parseInt(text, 10) : Number.NaN;
}

export function serializeIpv4(address: number): string {
	return [24, 16, 8, 0].map((shift) => (address >>> shift) & 255).join(".");
}

/** Reads the text between the square brackets as eight 16-bit pieces; null when it is not valid. */
export function parseIpv6(text: string): number[] | null {
	const halves = replaceIpv4Tail(text).split("::");
	const [head = [], tail = []] = halves.map((half) => (half === "" ? [] : half.split(":")));
	const written = [...head, ...tail];
	const isCompressed = halves.length === 2;
	if (
		halves.length > 2 ||
		(isCompressed ? written.length > 7 : written.length !== 8) ||
		!written.every((piece) => /^[0-9a-f]{1,4}$/i.test(piece))
	) {
		return null;
	}
	const zeros = new Array<string>(8 - written.length).fill("0");
	return [...head, ...zeros, ...tail].map((piece) => Number.parseInt(piece, 16));
}

/** Writes an IPv4 address at the end of an IPv6 one as two pieces. */
function replaceIpv4Tail(text: string): string {
	const start = text.lastIndexOf(":") + 1;
	const bytes = text.slice(start).split(".");
	const isAddress = bytes.length === 4 && bytes.every((byte) => /^(?:0|[1-9][0-9]{0,2})$/.test(byte));
	if (start === 0 || !isAddress || bytes.some((byte) => Number(byte) > 255)) {
		return text;
	}
	const [a, b, c, d] = bytes.map((byte) => Number(byte).toString(16).padStart(2, "0"));
	return `${text.slice(0, start)}${a}${b}:${c}${d}`;
}

export function serializeIpv6(pieces: readonly number[]): string {
	let longest = { start: 0, length: 1 };
	let run = { start: 0, length: 0 };
	for (const [index, piece] of pieces.entries()) {
		run = piece === 0 ? { start: run.start, length: run.length + 1 } : { start: index + 1, length: 0 };
		if (run.length > longest.length) {
			longest = run;
		}
	}
	const write = (part: readonly number[]) => part.map((piece) => piece.toString(16)).join(":");
	return longest.length === 1
		? write(pieces)
		: `${write(pieces.slice(0, longest.start))}::${write(pieces.slice(longest.start + longest.length))}`;
}
