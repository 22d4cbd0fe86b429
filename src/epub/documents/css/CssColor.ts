/*
 * Turns colours written in CSS into objects that keep the notation they came in, RGB or HSL, and
 * writes them back as CSS. `parseCssColor` starts from text, takes the first component value from
 * a tokenizer and hands it to `readCssColor`, which picks a reader for functions, hashes or names.
 * Names with a hex value go through the hex reader as well. Numbers are clamped or wrapped while
 * reading and rounded only when written. HSL is converted whenever `toRgb` or `getBrightness`
 * asks, and the object itself keeps its notation.
 */
import { clamp } from "../../../core/util/clamp.ts";
import { CssTokenizer } from "./CssTokenizer.ts";
import { type CssComponentValue, completeComponentValue } from "./componentValues.ts";
import type { CssNumericToken } from "./cssTokens.ts";
import { findNamedColor } from "./namedColors.ts";

type Triple = readonly [number, number, number];

/** Exactly one of `rgb` (0 to 255) and `hsl` (0 to 360, then 0 to 100) is set. */
export class CssColor {
	readonly rgb: Triple | null;
	readonly hsl: Triple | null;
	alpha: number;

	private constructor(rgb: Triple | null, hsl: Triple | null, alpha: number) {
		this.rgb = rgb;
		this.hsl = hsl;
		this.alpha = alpha;
	}

	static fromRgb(red: number, green: number, blue: number, alpha = 1): CssColor {
		return new CssColor([red, green, blue], null, alpha);
	}

	static fromHsl(hue: number, saturation: number, lightness: number, alpha = 1): CssColor {
		return new CssColor(null, [hue, saturation, lightness], alpha);
	}

	clone(): CssColor {
		// The copies share their triples, which are read-only; `alpha` alone can change
		// afterwards.
		return new CssColor(this.rgb, this.hsl, this.alpha);
	}

	toRgb(): Triple {
		return this.rgb ?? hslToRgb(this.hsl ?? [0, 0, 0]);
	}

	/** Between 0 and 255, as eyes see it. */
	getBrightness(): number {
		const [red, green, blue] = this.toRgb();
		return 0.299 * red + 0.587 * green + 0.114 * blue;
	}

	toString(): string {
		// The components are dropped here: read back by `readCssColor`, the word gives black with
		// alpha 0.
		if (this.alpha === 0) {
			return "transparent";
		}
		const name = this.rgb ? "rgb" : "hsl";
		const [first, second, third] = (this.rgb ?? this.hsl ?? [0, 0, 0]).map(formatNumber);
		// HSL needs percent signs on its last two parts: 210, 50 and 40 with alpha 0.5 become
		// "hsla(210, 50%, 40%, 0.5)".
		const parts = this.rgb ? [first, second, third] : [first, `${second}%`, `${third}%`];
		return this.alpha < 1
			? `${name}a(${[...parts, formatNumber(this.alpha)].join(", ")})`
			: `${name}(${parts.join(", ")})`;
	}
}

/** The colour that a CSS value denotes, made opaque. Null when it shows nothing or is no colour. */
export function parseCssColor(text: string): CssColor | null {
	// Palettes come from hosts, and may lack a colour.
	const tokenizer = new CssTokenizer(String(text));
	const token = tokenizer.next();
	const color = token && readCssColor(completeComponentValue(tokenizer, token));
	if (!color || color.alpha === 0) {
		return null;
	}
	const opaque = color.clone();
	opaque.alpha = 1;
	return opaque;
}

/** The colour with its alpha. Null for what is no colour, and for words such as "inherit". */
export function readCssColor(value: CssComponentValue): CssColor | null {
	switch (value.kind) {
		case "function-block":
			if (value.name === "rgb" || value.name === "rgba") {
				// Dropping commas, blanks and slashes lets "rgb(1, 2, 3, 50%)" and "rgb(1 2 3 /
				// 50%)" give the same four tokens.
				return readRgb(value.values.filter(isNumeric));
			}
			return value.name === "hsl" || value.name === "hsla" ? readHsl(value.values.filter(isNumeric)) : null;
		case "hash":
			return parseHexColor(value.value);
		case "ident": {
			const hex = findNamedColor(value.value);
			if (hex) {
				return parseHexColor(hex);
			}
			// A colour with alpha 0, not null, so that callers can tell it from a word that is no
			// colour.
			return value.value.toLowerCase() === "transparent" ? CssColor.fromRgb(0, 0, 0, 0) : null;
		}
		default:
			return null;
	}
}

/** Three, four, six or eight hex digits, with or without "#". */
export function parseHexColor(text: string): CssColor | null {
	const digits = /^#?([\da-f]{3,4}|[\da-f]{6}|[\da-f]{8})$/i.exec(text)?.[1];
	if (!digits) {
		return null;
	}
	// Short forms double each digit: "f808" becomes "ff880088", whose last byte gives an alpha of
	// 136 / 255, about 0.53.
	const wide = digits.length < 6 ? digits.replace(/./g, "$&$&") : digits;
	const byte = (index: number) => Number.parseInt(wide.slice(index * 2, index * 2 + 2), 16);
	return CssColor.fromRgb(byte(0), byte(1), byte(2), wide.length === 8 ? byte(3) / 255 : 1);
}

function isNumeric(value: CssComponentValue): value is CssNumericToken {
	return value.kind === "number" || value.kind === "percentage" || value.kind === "dimension";
}

function readRgb(values: readonly CssNumericToken[]): CssColor | null {
	const [red, green, blue, alpha] = values;
	// The tokens are tested, not their numbers, so a component of 0 passes. Lengths and angles
	// make the whole colour invalid.
	if (!red || !green || !blue || [red, green, blue].some(({ kind }) => kind === "dimension")) {
		return null;
	}
	// 50% becomes 127.5, and 300 is cut to 255. Fractions stay until the colour is written.
	const component = ({ kind, value }: CssNumericToken) =>
		clamp(kind === "percentage" ? (255 * value) / 100 : value, 0, 255);
	return CssColor.fromRgb(component(red), component(green), component(blue), readAlpha(alpha));
}

function readHsl(values: readonly CssNumericToken[]): CssColor | null {
	const [hue, saturation, lightness, alpha] = values;
	if (
		!hue ||
		!saturation ||
		!lightness ||
		hue.kind === "percentage" ||
		saturation.kind === "dimension" ||
		lightness.kind === "dimension"
	) {
		return null;
	}
	const share = ({ kind, value }: CssNumericToken) =>
		clamp(kind === "percentage" ? value : value * 100, 0, 100);
	return CssColor.fromHsl(readHue(hue), share(saturation), share(lightness), readAlpha(alpha));
}

function readHue({ value, unit }: CssNumericToken): number {
	const degrees = value * degreesOf(unit.toLowerCase());
	// The remainder keeps the sign of `degrees`, hence the added turn: -90 becomes 270. The second
	// remainder brings 450, by then 90 + 360, back to 90.
	return ((degrees % 360) + 360) % 360;
}

function degreesOf(unit: string): number {
	switch (unit) {
		case "grad":
			return 0.9;
		case "rad":
			return 180 / Math.PI;
		case "turn":
			return 360;
		// A hue without a unit arrives as "" and counts as degrees, like "deg".
		default:
			return 1;
	}
}

function readAlpha(token: CssNumericToken | undefined): number {
	// Without a usable alpha the colour is opaque.
	if (!token || token.kind === "dimension") {
		return 1;
	}
	return clamp(token.kind === "percentage" ? token.value / 100 : token.value, 0, 1);
}

/** Without the noise of binary fractions. */
function formatNumber(value: number): string {
	return String(Math.round(value * 1000) / 1000);
}

/**
 * Each channel starts from the lightness and moves away from it by at most `spread`. For 210, 50
 * and 40 that is 0.4 and 0.2: the sectors 7, 3 and 11 for red, green and blue give 0.2, 0.4 and
 * 0.6, so about 51, 102 and 153.
 */
function hslToRgb([hue, saturation, lightness]: Triple): Triple {
	const light = lightness / 100;
	const spread = (saturation / 100) * Math.min(light, 1 - light);
	const component = (offset: number) => {
		const sector = (offset + hue / 30) % 12;
		return 255 * (light - spread * Math.max(-1, Math.min(sector - 3, 9 - sector, 1)));
	};
	return [component(0), component(8), component(4)];
}
