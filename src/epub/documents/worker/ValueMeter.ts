/*
 * Estimates how large a value gets once its variables are filled in, by a measure for text that
 * the caller gives. `measure` adds the sizes of the variables to that of the value itself, and
 * #measureProperty calls it again for the values that a property has anywhere in the styles,
 * keeping the largest. The values are collected at the first lookup and sizes are kept, so later
 * changes to the styles go unseen.
 */
import { getOrCreate } from "../../../core/collections/getOrCreate.ts";
import type { CssComponentValue } from "../css/componentValues.ts";
import { editComponents, parseValue } from "./cssValues.ts";
import type { DocumentStyles } from "./DocumentStyles.ts";
import { flatten } from "./nestedRules.ts";
import { plainName } from "./parseCss.ts";

/** No stylesheet shall exhaust the stack. */
const maxDepth = 50;

/** Measures values with all that custom properties put into them. These can double at each step. */
export class VariableMeter {
	readonly #styles: DocumentStyles;
	readonly #measureText: (value: string) => number;
	readonly #areColorsRead: boolean;
	readonly #sizes = new Map<string, number>();
	/** Of properties that refer to others. */
	#depth = 0;
	#customValues: ReadonlyMap<string, ReadonlySet<string>> | null = null;

	/** For what is drawn, the variables in colours cost nothing. */
	constructor(styles: DocumentStyles, measureText: (value: string) => number, areColorsRead = false) {
		this.#styles = styles;
		this.#measureText = measureText;
		this.#areColorsRead = areColorsRead;
	}

	/**
	 * Counts a variable as often as it occurs. Measured by length, `--b: xxxxxxxx` has 8 and `--a:
	 * var(--b) var(--b)` has 17 + 8 + 8 = 33.
	 */
	measure(value: string): number {
		return findVariables(value, this.#areColorsRead).reduce(
			(sum, name) => sum + this.#measureProperty(name),
			this.#measureText(value),
		);
	}

	/** Of the longest value. */
	#measureProperty(name: string): number {
		// Infinity survives the sums and maxima above it, so whatever leads into a chain this deep
		// counts as infinite too.
		if (this.#depth > maxDepth) {
			return Number.POSITIVE_INFINITY;
		}
		let size = this.#sizes.get(name);
		if (size === undefined) {
			this.#depth++;
			// Browsers ignore values that refer to themselves.
			this.#sizes.set(name, 0);
			this.#customValues ??= collectCustomValues(this.#styles);
			const values = [...(this.#customValues.get(name) ?? [])];
			// The parser hands on a declaration with such a name as mere text, so its values can't
			// be found here and the worst is assumed.
			const least = plainName.test(name) ? 0 : Number.POSITIVE_INFINITY;
			size = values.reduce((longest, value) => Math.max(longest, this.measure(value)), least);
			this.#sizes.set(name, size);
			this.#depth--;
		}
		return size;
	}
}

/** Sums up the parts of values. */
export class ValueMeter extends VariableMeter {
	constructor(styles: DocumentStyles, getSize: (component: CssComponentValue) => number) {
		const sum = (components: readonly CssComponentValue[]): number =>
			components.reduce(
				(total, component) =>
					total + getSize(component) + ("values" in component ? sum(component.values) : 0),
				0,
			);
		super(styles, (value) => sum(parseValue(value)));
	}
}

function findVariables(value: string, areColorsRead: boolean): string[] {
	const names: string[] = [];
	// Spares most values the parsing. A backslash counts as well, since escapes can spell "var"
	// without its letters.
	if (/var\(|\\/i.test(value)) {
		editComponents(value, (component, functionName) => {
			if (functionName === "var" && component.kind === "ident" && component.value.startsWith("--")) {
				names.push(component.value);
			}
			// Any text but null keeps editComponents from looking inside the colour. The edited
			// value itself is not used.
			return !areColorsRead && component.kind === "function-block" && /^(?:rgb|hsl)a?$/.test(component.name)
				? ""
				: null;
		});
	}
	return names;
}

function collectCustomValues(styles: DocumentStyles): ReadonlyMap<string, ReadonlySet<string>> {
	const found = new Map<string, Set<string>>();
	const add = (name: string, value: string) => getOrCreate(found, name, () => new Set()).add(value);
	styles.forEachBlock(({ declarations }) => {
		for (const { name, value } of flatten(declarations)) {
			if (name.startsWith("--")) {
				add(name, value);
			}
		}
	});
	styles.forEachRule((rule) => {
		if (rule.kind === "descriptors" && rule.name === "property") {
			// Takes every descriptor, not just the initial value. As the largest counts, this can
			// make the size too high but not too low.
			for (const { value } of rule.declarations) {
				add(rule.prelude, value);
			}
		}
	});
	return found;
}
