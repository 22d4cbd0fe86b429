/*
 * Adds up penalties for elements whose computed style satisfies a rule, with separate rule lists
 * for split elements, for those that end a page and for those that start one. All three questions
 * go through one search, which needs the configuration kept at install to read styles. Only the
 * price of a split looks at the parent too, to leave out inherited values.
 */
import { isElement, parentOf } from "../../../../core/dom/documentMembers.ts";
import type { RfElement } from "../dom/RfElement.ts";
import type { CssValuePenaltyRule, PenaltyRules } from "../pluginOptions.ts";
import type { ReflowEngineConfig } from "../ReflowEngineConfig.ts";
import type {
	IFragmentationPenalizer,
	IOrphanElementPenalizer,
	IReflowPlugin,
	IWidowElementPenalizer,
} from "../reflowPluginTypes.ts";

/** Prices elements by computed style: split boxes with borders, and what the book wants kept together. */
export class CustomCssValuePenalizerPlugin
	implements IReflowPlugin, IFragmentationPenalizer, IOrphanElementPenalizer, IWidowElementPenalizer
{
	readonly name = "CustomCssValuePenalizerPlugin";
	#config: ReflowEngineConfig | undefined;
	readonly #options: PenaltyRules<CssValuePenaltyRule>;
	readonly #inheritedProperties: readonly string[];

	/** Elements inside have inherited values as well: to split them costs nothing more. */
	constructor(options: PenaltyRules<CssValuePenaltyRule>, inheritedProperties: readonly string[] = []) {
		this.#options = options;
		this.#inheritedProperties = inheritedProperties;
	}

	install(config: ReflowEngineConfig): void {
		this.#config = config;
		// The plugin joins only the lists it has rules for, so it is not asked in vain.
		if (this.#options.fragmentation.length > 0) {
			config.fragmentationPenalizers.push(this);
		}
		if (this.#options.orphans.length > 0) {
			config.orphanElementPenalizers.push(this);
		}
		if (this.#options.widows.length > 0) {
			config.widowElementPenalizers.push(this);
		}
	}

	getFragmentationPenalty(node: Node): number {
		// A rule on an inherited property is dropped when the parent satisfies the same rule. With
		// "whiteSpace" inherited, a split `pre` costs 400 and a split `span` in it adds 0.
		const isInherited = (rule: CssValuePenaltyRule) =>
			rule.properties.some((property) => this.#inheritedProperties.includes(property)) &&
			this.#findRules([rule], parentOf(node)).length > 0;
		return sumOf(this.#findRules(this.#options.fragmentation, node).filter((rule) => !isInherited(rule)));
	}

	getOrphanElementPenalty(element: Element): number {
		return sumOf(this.#findRules(this.#options.orphans, element));
	}

	getWidowElementPenalty(element: Element): number {
		return sumOf(this.#findRules(this.#options.widows, element));
	}

	/**
	 * Text nodes, a missing parent and a plugin not yet installed all find no rules. A rule counts
	 * once even if several of its properties match: borders above and below cost 400, not 800.
	 */
	#findRules(rules: readonly CssValuePenaltyRule[], node: Node | null): CssValuePenaltyRule[] {
		const element = isElement(node) ? this.#config?.getRfElement(node) : undefined;
		return element
			? rules.filter((rule) => rule.properties.some((property) => satisfies(element, property, rule)))
			: [];
	}
}

function sumOf(rules: readonly CssValuePenaltyRule[]): number {
	return rules.reduce((sum, { penalty }) => sum + penalty, 0);
}

/**
 * A list of values takes precedence over a numeric condition. A rule with neither matches nothing.
 */
function satisfies(element: RfElement, property: string, rule: CssValuePenaltyRule): boolean {
	if (rule.values) {
		return rule.values.includes(element.getStyle(property));
	}
	if (!rule.numericValueCondition) {
		return false;
	}
	const { comparator, value } = rule.numericValueCondition;
	const actual = element.getStyleAsNumber(property);
	switch (comparator) {
		case "EQUAL":
			return actual === value;
		case "GREATER_THAN":
			return actual > value;
		case "LESS_THAN":
			return actual < value;
		default:
			return false;
	}
}
