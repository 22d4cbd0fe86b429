/*
 * Adds up penalties for elements that match selectors, again with one list each for split
 * elements, page ends and page starts. The constructor parses the selectors, and each question
 * then runs through the parsed rules with the nodes below the element at hand, which may change a
 * rule's price. Split elements get one more check, on their height.
 */
import { boxOf, isElement } from "../../../../core/dom/documentMembers.ts";
import { viewOf } from "../../../documents/layout/elementStyles.ts";
import type { ElementPenaltyRule, PenaltyRules } from "../pluginOptions.ts";
import type { ReflowEngineConfig } from "../ReflowEngineConfig.ts";
import type {
	IFragmentationPenalizer,
	IOrphanElementPenalizer,
	IReflowPlugin,
	IWidowElementPenalizer,
} from "../reflowPluginTypes.ts";
import { type ElementMatcher, parseSelector } from "./simpleSelector.ts";

/** Of a page. */
const mostMovedOn = 0.3;
/** As bad as an empty page, which is the price of headings and figures. */
const keptWhole = 1000;

/**
 * Selectors are parsed once, as the same rules are matched again for many elements and break
 * points.
 */
interface ParsedRule {
	matches: ElementMatcher;
	penalty: number;
	overrides: { matches: ElementMatcher; penalty: number }[];
	skipIfFragmented: boolean;
}

/** Prices elements by selector: headings at the foot of a page, split quotations and the like. */
export class CustomElementPenalizerPlugin
	implements IReflowPlugin, IFragmentationPenalizer, IOrphanElementPenalizer, IWidowElementPenalizer
{
	readonly name = "CustomElementPenalizerPlugin";
	readonly #rules: PenaltyRules<ParsedRule>;

	constructor(options: PenaltyRules<ElementPenaltyRule>) {
		this.#rules = {
			fragmentation: options.fragmentation.map(parseRule),
			orphans: options.orphans.map(parseRule),
			widows: options.widows.map(parseRule),
		};
	}

	install(config: ReflowEngineConfig): void {
		if (this.#rules.fragmentation.length > 0) {
			config.fragmentationPenalizers.push(this);
		}
		if (this.#rules.orphans.length > 0) {
			config.orphanElementPenalizers.push(this);
		}
		if (this.#rules.widows.length > 0) {
			config.widowElementPenalizers.push(this);
		}
	}

	/** High quotations and entries of dictionaries are split like text: moved on, they would leave half a page empty. */
	getFragmentationPenalty(node: Node, nodesBelow: readonly Node[]): number {
		// Passes true for `fragmented`, since the element is being split. A fragmentation rule
		// with `skipIfFragmented` therefore never applies.
		const penalty = sumPenalties(this.#rules.fragmentation, node, true, nodesBelow);
		// In a view 800 px high the limit is 240 px: a quotation at 700 costs nothing to split if
		// it is 300 px high, and the full 700 at 200 px. A sum of 1000 or more stays whatever the
		// height, and so does a negative one. The height must be read while the element is still
		// whole.
		const isSplitLikeText =
			penalty > 0 &&
			penalty < keptWhole &&
			isElement(node) &&
			boxOf(node).height > viewOf(node).innerHeight * mostMovedOn;
		return isSplitLikeText ? 0 : penalty;
	}

	getOrphanElementPenalty(element: Element, fragmented: boolean, nodesBelow: readonly Node[]): number {
		return sumPenalties(this.#rules.orphans, element, fragmented, nodesBelow);
	}

	getWidowElementPenalty(element: Element, fragmented: boolean, nodesBelow: readonly Node[]): number {
		return sumPenalties(this.#rules.widows, element, fragmented, nodesBelow);
	}
}

function parseRule(rule: ElementPenaltyRule): ParsedRule {
	return {
		matches: parseSelector(rule.selector),
		penalty: rule.penalty,
		overrides: (rule.overrides ?? [])
			.filter(({ context }) => context === "descendant")
			.map(({ selector, penalty }) => ({ matches: parseSelector(selector), penalty })),
		skipIfFragmented: rule.skipIfFragmented ?? false,
	};
}

/**
 * The penalties of all matching rules add up, and text nodes cost nothing.
 */
function sumPenalties(
	rules: readonly ParsedRule[],
	node: Node,
	fragmented: boolean,
	nodesBelow: readonly Node[],
): number {
	if (!isElement(node)) {
		return 0;
	}
	return rules
		.filter((rule) => !(fragmented && rule.skipIfFragmented) && rule.matches(node))
		.reduce((sum, rule) => {
			// The first override that fits any of the nodes below replaces the rule's penalty and
			// is not added to it: a split `li` costs 300, but 100 when a nested `ul` is among
			// those nodes. Order matters if several overrides fit.
			const override = rule.overrides.find(({ matches }) =>
				nodesBelow.some((below) => isElement(below) && matches(below)),
			);
			return sum + (override ?? rule).penalty;
		}, 0);
}
