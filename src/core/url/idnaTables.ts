import { Base64 } from "../util/Base64.ts";
import { mappingRuns, propertyRuns } from "./idnaTableData.ts";

// The numbers that scripts/generateIdnaTables.mjs writes.
const MappingKind = {
	VALID: 0,
	DISALLOWED: 1,
	IGNORED: 2,
	SHIFTED: 3,
	PAIRS: 4,
	SINGLE: 5,
	TEXT: 6,
} as const;

export const JoiningType = { RIGHT: 1, LEFT: 2, DUAL: 3, TRANSPARENT: 4 } as const;

/** The classes that the rule for right-to-left domains tells apart; 0 for all others. */
export const BidiClass = {
	LEFT_TO_RIGHT: 1,
	RIGHT_TO_LEFT: 2,
	ARABIC_NUMBER: 3,
	EUROPEAN_NUMBER: 4,
	NEUTRAL: 5,
	NONSPACING_MARK: 6,
} as const;

interface MappingRun {
	start: number;
	kind: number;
	/** From a code point to its replacement, for SHIFTED. */
	distance: number;
	/** The replacements, for SINGLE and TEXT. */
	targets: readonly string[];
}

interface PropertyRun {
	start: number;
	value: number;
}

// Most pages never meet a host that needs the tables.
let mappings: MappingRun[] | null = null;
let properties: PropertyRun[] | null = null;

/** What a code point becomes in a domain: itself, its replacement, or the empty text; null when disallowed. */
export function mapCodePoint(codePoint: number): string | null {
	mappings ??= readMappings();
	const run = findRun(mappings, codePoint);
	const offset = codePoint - run.start;
	switch (run.kind) {
		case MappingKind.VALID:
			return String.fromCodePoint(codePoint);
		case MappingKind.IGNORED:
			return "";
		case MappingKind.SHIFTED:
			return String.fromCodePoint(codePoint + run.distance);
		case MappingKind.PAIRS:
			return String.fromCodePoint(offset % 2 === 0 ? codePoint + 1 : codePoint);
		default:
			return run.targets[offset] ?? null;
	}
}

/** Whether a domain may hold the code point as it is. */
export function isValidCodePoint(codePoint: number): boolean {
	mappings ??= readMappings();
	const { kind, start } = findRun(mappings, codePoint);
	return kind === MappingKind.VALID || (kind === MappingKind.PAIRS && (codePoint - start) % 2 === 1);
}

// The properties are right only for valid code points.

export function joiningType(codePoint: number): number {
	return propertiesOf(codePoint) & 7;
}

export function bidiClass(codePoint: number): number {
	return (propertiesOf(codePoint) >> 3) & 7;
}

export function isMark(codePoint: number): boolean {
	return (propertiesOf(codePoint) & 64) !== 0;
}

export function isVirama(codePoint: number): boolean {
	return (propertiesOf(codePoint) & 128) !== 0;
}

function propertiesOf(codePoint: number): number {
	properties ??= readProperties();
	return findRun(properties, codePoint).value;
}

/** The last run that starts at or before the code point; the first one starts at 0. */
function findRun<Run extends { start: number }>(runs: readonly Run[], codePoint: number): Run {
	let low = 0;
	let high = runs.length - 1;
	while (low < high) {
		const middle = (low + high + 1) >> 1;
		if ((runs[middle]?.start ?? 0) <= codePoint) {
			low = middle;
		} else {
			high = middle - 1;
		}
	}
	return runs[low] as Run;
}

function readMappings(): MappingRun[] {
	const runs: MappingRun[] = [];
	const reader = new NumberReader(mappingRuns);
	let start = 0;
	let target = 0;
	while (!reader.isAtEnd()) {
		const header = reader.read();
		const length = header >> 3;
		const kind = header & 7;
		const distance = kind === MappingKind.SHIFTED ? reader.readSigned() : 0;
		const targets: string[] = [];
		if (kind === MappingKind.SINGLE || kind === MappingKind.TEXT) {
			while (targets.length < length) {
				let text = "";
				for (let rest = kind === MappingKind.TEXT ? reader.read() : 1; rest > 0; rest--) {
					target += reader.readSigned();
					text += String.fromCodePoint(target);
				}
				targets.push(text);
			}
		}
		runs.push({ start, kind, distance, targets });
		start += length;
	}
	return runs;
}

function readProperties(): PropertyRun[] {
	const runs: PropertyRun[] = [];
	const reader = new NumberReader(propertyRuns);
	let start = 0;
	while (!reader.isAtEnd()) {
		const length = reader.read();
		runs.push({ start, value: reader.readByte() });
		start += length;
	}
	return runs;
}

/** Reads numbers of seven bits a byte, the low bits first. */
class NumberReader {
	readonly #bytes: Uint8Array;
	#position = 0;

	constructor(base64: string) {
		this.#bytes = Base64.decode(base64);
	}

	isAtEnd(): boolean {
		return this.#position >= this.#bytes.length;
	}

	readByte(): number {
		return this.#bytes[this.#position++] ?? 0;
	}

	read(): number {
		let number = 0;
		for (let shift = 0; ; shift += 7) {
			const byte = this.readByte();
			number |= (byte & 127) << shift;
			if (byte < 128) {
				return number;
			}
		}
	}

	readSigned(): number {
		const number = this.read();
		return number & 1 ? -((number + 1) >> 1) : number >> 1;
	}
}
