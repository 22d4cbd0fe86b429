import type { CssComponentValue } from "../css/componentValues.ts";
import { parseValue } from "./cssValues.ts";
import type { DocumentStyles } from "./DocumentStyles.ts";
import { flatten } from "./nestedRules.ts";

/** Declarations of others stay unread. */
const plainName = /^[-\w]+$/;
/** No stylesheet shall exhaust the stack. */
const maxDepth = 50;

/** Sums up the parts of values, with all that custom properties put into them. These can double at each step. */
export class ValueMeter {
	readonly #styles: DocumentStyles;
	readonly #getSize: (component: CssComponentValue) => number;
	readonly #sizes = new Map<string, number>();
	/** Of properties that refer to others. */
	#depth = 0;
	#customValues: ReadonlyMap<string, ReadonlySet<string>> | null = null;

	constructor(styles: DocumentStyles, getSize: (component: CssComponentValue) => number) {
		this.#styles = styles;
		this.#getSize = getSize;
	}

	measure(value: string): number {
		return this.#sum(parseValue(value));
	}

	#sum(components: readonly CssComponentValue[]): number {
		return components.reduce((sum, component) => {
			const inside = "values" in component ? this.#sum(component.values) : 0;
			return sum + inside + this.#getSize(component) + this.#measureVariable(component);
		}, 0);
	}

	#measureVariable(component: CssComponentValue): number {
		const isVariable = component.kind === "function-block" && component.name === "var";
		const argument = isVariable && component.values.find(({ kind }) => kind === "ident");
		return argument && argument.kind === "ident" ? this.#measureProperty(argument.value) : 0;
	}

	/** Of the longest value. */
	#measureProperty(name: string): number {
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
			const least = plainName.test(name) ? 0 : Number.POSITIVE_INFINITY;
			size = values.reduce((longest, value) => Math.max(longest, this.measure(value)), least);
			this.#sizes.set(name, size);
			this.#depth--;
		}
		return size;
	}
}

function collectCustomValues(styles: DocumentStyles): ReadonlyMap<string, ReadonlySet<string>> {
	const found = new Map<string, Set<string>>();
	const add = (name: string, value: string) => found.set(name, (found.get(name) ?? new Set()).add(value));
	styles.forEachBlock(({ declarations }) => {
		for (const { name, value } of flatten(declarations)) {
			if (name.startsWith("--")) {
				add(name, value);
			}
		}
	});
	styles.forEachRule((rule) => {
		if (rule.kind === "descriptors" && rule.name === "property") {
			for (const { value } of rule.declarations) {
				add(rule.prelude, value);
			}
		}
	});
	return found;
}
