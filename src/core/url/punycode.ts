import { PositionTree } from "./PositionTree.ts";

// Labels have no length limit, and to insert their characters one after the other takes quadratic time: one
// link of a hostile book could stop the page. So both directions work out the final positions with a tree.

const digits = "abcdefghijklmnopqrstuvwxyz0123456789";
const base = digits.length;
const minThreshold = 1;
const maxThreshold = 26;
const skew = 38;
const damp = 700;
const initialBias = 72;
const firstCodePoint = 128;
const maxNumber = 2 ** 31 - 1;
const maxCodePoint = 0x10ffff;

interface Insertion {
	character: string;
	/** Its position in the text made so far. */
	position: number;
}

/** Decodes what follows "xn--" in a label; null when it is not valid. */
export function decodePunycode(text: string): string | null {
	const delimiter = text.lastIndexOf("-");
	const copied = text.slice(0, Math.max(delimiter, 0));
	if (/[\u0080-\uffff]/.test(copied)) {
		return null;
	}
	const insertions: Insertion[] = [];
	let codePoint = firstCodePoint;
	let bias = initialBias;
	let position = 0;
	let index = delimiter > 0 ? delimiter + 1 : 0;
	while (index < text.length) {
		const start = position;
		let weight = 1;
		for (let k = base; ; k += base) {
			const digit = index < text.length ? digits.indexOf(text.charAt(index++).toLowerCase()) : -1;
			position += digit * weight;
			if (digit < 0 || position > maxNumber) {
				return null;
			}
			const threshold = thresholdAt(k, bias);
			if (digit < threshold) {
				break;
			}
			weight *= base - threshold;
			if (weight > maxNumber) {
				return null;
			}
		}
		const length = copied.length + insertions.length + 1;
		bias = adaptBias(position - start, length, insertions.length === 0);
		codePoint += Math.floor(position / length);
		position %= length;
		// Surrogates are refused here, since two of them would join to another character.
		if (codePoint > maxCodePoint || (codePoint >= 0xd800 && codePoint <= 0xdfff)) {
			return null;
		}
		insertions.push({ character: String.fromCodePoint(codePoint), position });
		position++;
	}
	return insertAll(copied, insertions);
}

/** The last character inserted stands where it was put; each one before it takes a place that is still free. */
function insertAll(copied: string, insertions: readonly Insertion[]): string {
	const length = copied.length + insertions.length;
	const result = new Array<string>(length).fill("");
	const free = new PositionTree(length, true);
	for (const { character, position } of [...insertions].reverse()) {
		result[free.takeAfter(position)] = character;
	}
	for (const character of copied) {
		result[free.takeAfter(0)] = character;
	}
	return result.join("");
}

/** Encodes a label, without the "xn--"; null when it is too long. */
export function encodePunycode(label: string): string | null {
	const codePoints = Array.from(label, (character) => character.codePointAt(0) ?? 0);
	const written = new PositionTree(codePoints.length, false);
	const rest: { codePoint: number; index: number }[] = [];
	let copied = "";
	for (const [index, codePoint] of codePoints.entries()) {
		if (codePoint < firstCodePoint) {
			copied += String.fromCodePoint(codePoint);
			written.add(index);
		} else {
			rest.push({ codePoint, index });
		}
	}
	rest.sort((a, b) => a.codePoint - b.codePoint || a.index - b.index);

	let result = copied === "" ? "" : `${copied}-`;
	let previous = firstCodePoint;
	let bias = initialBias;
	let position = 0;
	let length = copied.length + 1;
	for (const { codePoint, index } of rest) {
		const next = written.countBefore(index);
		const delta = (codePoint - previous) * length + next - position;
		if (delta > maxNumber) {
			return null;
		}
		result += encodeNumber(delta, bias);
		bias = adaptBias(delta, length, length === copied.length + 1);
		written.add(index);
		previous = codePoint;
		position = next + 1;
		length++;
	}
	return result;
}

function encodeNumber(number: number, bias: number): string {
	let text = "";
	let rest = number;
	for (let k = base; ; k += base) {
		const threshold = thresholdAt(k, bias);
		if (rest < threshold) {
			return text + digits.charAt(rest);
		}
		const range = base - threshold;
		text += digits.charAt(threshold + ((rest - threshold) % range));
		rest = Math.floor((rest - threshold) / range);
	}
}

function thresholdAt(k: number, bias: number): number {
	return Math.min(Math.max(k - bias, minThreshold), maxThreshold);
}

function adaptBias(delta: number, length: number, isFirst: boolean): number {
	let rest = Math.floor(delta / (isFirst ? damp : 2));
	rest += Math.floor(rest / length);
	let k = 0;
	for (; rest > ((base - minThreshold) * maxThreshold) / 2; k += base) {
		rest = Math.floor(rest / (base - minThreshold));
	}
	return k + Math.floor(((base - minThreshold + 1) * rest) / (rest + skew));
}
