/*
 * Finds forced page ends by matching elements against the host's selectors. The constructor turns
 * each of the three rule lists into a function of its own, for breaks after an element, before it
 * and at markers, and installing hands the plugin to the engine as a detector.
 */
import type { RfElement } from "../dom/RfElement.ts";
import type { CustomForcedPageBreakOptions, ForcedBreakRule } from "../pluginOptions.ts";
import type { ReflowEngineConfig } from "../ReflowEngineConfig.ts";
import type { IForcedBreakDetector, IReflowPlugin } from "../reflowPluginTypes.ts";
import { parseSelector } from "./simpleSelector.ts";

type BreakModeFinder = (element: RfElement) => string | null;

/** Page ends that the host demands. */
export class CustomForcedPageBreakPlugin implements IReflowPlugin, IForcedBreakDetector {
	readonly name = "CustomForcedPageBreakPlugin";
	/**
	 * These are fields and not methods, because each holds its parsed rules in a closure.
	 */
	readonly detectForcedBreakAfter: BreakModeFinder;
	readonly detectForcedBreakBefore: BreakModeFinder;
	readonly detectForcedBreakMarker: BreakModeFinder;

	constructor(options: CustomForcedPageBreakOptions) {
		this.detectForcedBreakAfter = findBreakMode(options.breakAfterRules);
		this.detectForcedBreakBefore = findBreakMode(options.breakBeforeRules);
		this.detectForcedBreakMarker = findBreakMode(options.breakMarkersRules);
	}

	install(config: ReflowEngineConfig): void {
		config.forcedBreakDetectors.push(this);
	}
}

/** A host may give only the lists that it needs. */
function findBreakMode(rules: readonly ForcedBreakRule[] | null | undefined): BreakModeFinder {
	const parsed = (rules ?? []).map(({ selector, breakMode }) => ({
		matches: parseSelector(selector),
		breakMode,
	}));
	// The first matching rule decides, so narrower selectors belong before wider ones. No match
	// gives null.
	return ({ element }) => parsed.find((rule) => rule.matches(element))?.breakMode ?? null;
}
