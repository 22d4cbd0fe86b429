/*
 * Turns a domain into its ASCII form, or null as soon as one step refuses it. The text is mapped
 * code point by code point, normalised and split at its dots; labels in Punycode are decoded, so
 * that the checks see the characters they stand for. Encoding comes last, after the direction rule
 * has seen all labels together. The caller, parseHost, tests the result for forbidden characters
 * itself.
 */
import {
	BidiClass,
	bidiClass,
	isMark,
	isValidCodePoint,
	isVirama,
	JoiningType,
	joiningType,
	mapCodePoint,
} from "./idnaTables.ts";
import { PlatformUrl } from "./platformUrl.ts";
import { decodePunycode, encodePunycode } from "./punycode.ts";

/**
 * Works on code units: both halves of a surrogate pair lie in this range, so characters above
 * U+FFFF match as well.
 */
const nonAscii = /[\u0080-\uffff]/;
const zeroWidthNonJoiner = 0x200c;
const zeroWidthJoiner = 0x200d;

/**
 * The ASCII form of a domain; null when it is not valid. It may be empty, and it may hold characters that
 * are forbidden in hosts.
 */
export function domainToAscii(domain: string): string | null {
	// An ASCII label with the prefix can't take this short way, since what it encodes has to be
	// checked.
	if (!nonAscii.test(domain) && !/(?:^|\.)xn--/i.test(domain)) {
		return domain.toLowerCase();
	}
	const mapped = mapDomain(domain);
	const normalized = mapped === null ? null : normalizeDomain(mapped);
	if (normalized === null) {
		return null;
	}
	const labels: string[] = [];
	for (const part of normalized.split(".")) {
		const label = part.startsWith("xn--") ? decodeLabel(part) : part;
		if (label === null || !isValidLabel(toCodePoints(label))) {
			return null;
		}
		labels.push(label);
	}
	// Waits for the whole list, because one right-to-left label puts the labels before it under
	// the rule too.
	if (!followsBidiRules(labels.map(toCodePoints))) {
		return null;
	}
	const encoded = labels.map(encodeLabel);
	return encoded.includes(null) ? null : encoded.join(".");
}

function toCodePoints(text: string): number[] {
	return Array.from(text, (character) => character.codePointAt(0) ?? 0);
}

function mapDomain(domain: string): string | null {
	let mapped = "";
	for (const codePoint of toCodePoints(domain)) {
		const replacement = mapCodePoint(codePoint);
		if (replacement === null) {
			return null;
		}
		mapped += replacement;
	}
	return mapped;
}

function canNormalize(): boolean {
	return typeof String.prototype.normalize === "function";
}

function normalizeDomain(domain: string): string | null {
	if (canNormalize()) {
		return domain.normalize("NFC");
	}
	// The platform's own URL class normalises where texts can't; a host that it refuses leaves the old one.
	const url = new PlatformUrl("http://unchanged.invalid/");
	// The platform may return the host in ASCII form already; domainToAscii then decodes its
	// "xn--" labels like those of any other input.
	url.hostname = domain;
	return url.hostname === "unchanged.invalid" ? null : url.hostname;
}

function decodeLabel(label: string): string | null {
	const decoded = decodePunycode(label.slice(4));
	// Decoded text has not passed through mapping and normalisation, so a label that is not in NFC
	// is refused rather than repaired. Where texts can't normalise, this test is left out.
	return decoded !== null && canNormalize() && decoded.normalize("NFC") !== decoded ? null : decoded;
}

function encodeLabel(label: string): string | null {
	if (!nonAscii.test(label)) {
		return label;
	}
	const encoded = encodePunycode(label);
	return encoded === null ? null : `xn--${encoded}`;
}

/**
 * An empty label passes, so "a..b" is not refused here. The dot is tested although the domain was
 * split at dots, because decoding Punycode can bring one back.
 */
function isValidLabel(codePoints: readonly number[]): boolean {
	const [first] = codePoints;
	return (
		(first === undefined || !isMark(first)) &&
		codePoints.every(
			(codePoint, index) =>
				codePoint !== 0x2e && isValidCodePoint(codePoint) && mayStandAt(codePoints, codePoint, index),
		)
	);
}

/** Joiners are invisible, so they are valid only where they change how the letters beside them look. */
function mayStandAt(codePoints: readonly number[], codePoint: number, index: number): boolean {
	if (codePoint !== zeroWidthJoiner && codePoint !== zeroWidthNonJoiner) {
		return true;
	}
	const before = codePoints[index - 1];
	if (before !== undefined && isVirama(before)) {
		return true;
	}
	// Past this point only the non-joiner can be valid. Transparent characters are skipped on both
	// sides: DUAL, TRANSPARENT, non-joiner, RIGHT passes, as left is DUAL and right is RIGHT.
	const left = joiningNeighbour(codePoints, index, -1);
	const right = joiningNeighbour(codePoints, index, 1);
	return (
		codePoint === zeroWidthNonJoiner &&
		(left === JoiningType.LEFT || left === JoiningType.DUAL) &&
		(right === JoiningType.RIGHT || right === JoiningType.DUAL)
	);
}

function joiningNeighbour(codePoints: readonly number[], start: number, step: 1 | -1): number | undefined {
	// Needs no bound: beyond either end the code point is undefined, its type is too, and that
	// ends the loop.
	for (let index = start + step; ; index += step) {
		const codePoint = codePoints[index];
		const type = codePoint === undefined ? undefined : joiningType(codePoint);
		if (type !== JoiningType.TRANSPARENT) {
			return type;
		}
	}
}

/** A domain with right-to-left characters must read the same in either direction (RFC 5893). */
function followsBidiRules(labels: readonly number[][]): boolean {
	const classes = labels.map((label) => label.map(bidiClass));
	const isRightToLeft = classes.some((label) =>
		label.some((value) => value === BidiClass.RIGHT_TO_LEFT || value === BidiClass.ARABIC_NUMBER),
	);
	// Only the last label may be empty, which admits a trailing dot: "a.b." splits into "a", "b"
	// and "".
	return (
		!isRightToLeft ||
		classes.every((label, index) =>
			label.length === 0 ? index === classes.length - 1 : followsBidiRule(label),
		)
	);
}

/**
 * Relies on the numeric order of BidiClass, so renumbering the classes changes the rule. From
 * EUROPEAN_NUMBER up come numbers, neutrals and marks; from RIGHT_TO_LEFT up comes everything but
 * LEFT_TO_RIGHT and the unlisted class 0, which fails in both directions.
 */
function followsBidiRule(label: readonly number[]): boolean {
	const direction = label[0];
	// Marks at the end don't count: classes 2, 4, 6 end with 4 and pass, while 2, 5, 6 end with
	// the neutral 5 and fail. The copy is needed because reverse() works in place.
	const last = [...label].reverse().find((value) => value !== BidiClass.NONSPACING_MARK);
	if (direction === BidiClass.LEFT_TO_RIGHT) {
		return (
			label.every((value) => value === direction || value >= BidiClass.EUROPEAN_NUMBER) &&
			(last === BidiClass.LEFT_TO_RIGHT || last === BidiClass.EUROPEAN_NUMBER)
		);
	}
	return (
		direction === BidiClass.RIGHT_TO_LEFT &&
		label.every((value) => value >= BidiClass.RIGHT_TO_LEFT) &&
		last !== BidiClass.NEUTRAL &&
		!(label.includes(BidiClass.EUROPEAN_NUMBER) && label.includes(BidiClass.ARABIC_NUMBER))
	);
}
