/*
 * Answers for any element whether it may be split, by one list of selectors and a list of computed
 * styles. The constructor picks and parses the selector list that `allowByDefault` calls for, and
 * the other one is ignored. The styles are read anew for each question and exclude in both cases.
 */
import type { RfElement } from "../dom/RfElement.ts";
import type { FragmentableElementsOptions } from "../pluginOptions.ts";
import type { ReflowEngineConfig } from "../ReflowEngineConfig.ts";
import type { IFragmentableDetector, IReflowPlugin } from "../reflowPluginTypes.ts";
import { type ElementMatcher, parseSelector } from "./simpleSelector.ts";

/** Says which elements may be split. */
export class FragmentableElementsPlugin implements IReflowPlugin, IFragmentableDetector {
	readonly name = "FragmentableElementsPlugin";
	readonly #matchers: ElementMatcher[];
	readonly #options: FragmentableElementsOptions;

	constructor(options: FragmentableElementsOptions) {
		this.#options = options;
		const selectors = options.allowByDefault ? options.blacklistSelectors : options.whitelistSelectors;
		this.#matchers = selectors.map(parseSelector);
	}

	install(config: ReflowEngineConfig): void {
		config.fragmentableDetectors.push(this);
	}

	isFragmentableDetectorFor(): boolean {
		return true;
	}

	isElementFragmentable(element: RfElement): boolean {
		const isListed = this.#matchers.some((matches) => matches(element.element));
		const isExcluded = this.#options.blacklistStyles?.some(({ property, values }) =>
			values.includes(element.getStyle(property)),
		);
		// With `allowByDefault` a listed `tr` gives true !== true, so it stays whole, and an
		// unlisted `p` may be split. Without it the same comparison lets only listed elements
		// through.
		return isListed !== this.#options.allowByDefault && !isExcluded;
	}
}
