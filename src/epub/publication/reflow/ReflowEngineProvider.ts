/*
 * Turns the options of a publication into a reflow engine and holds the current one. The given
 * patch is merged with the defaults, the plugins are built from the result in a fixed order, and
 * those switched off are dropped before the engine gets the list. New options lead to a new
 * engine, so pages already being read with the old one keep its rules.
 */
import { mergeOptions, type OptionsPatch } from "../../../core/options/mergeOptions.ts";
import { defaultReflowPluginOptions, fixedElementRules } from "./pluginDefaults.ts";
import type { ReflowPluginOptions } from "./pluginOptions.ts";
import { CssForcedPageBreakPlugin } from "./plugins/CssForcedPageBreakPlugin.ts";
import { CustomCssValuePenalizerPlugin } from "./plugins/CustomCssValuePenalizerPlugin.ts";
import { CustomElementPenalizerPlugin } from "./plugins/CustomElementPenalizerPlugin.ts";
import { CustomForcedPageBreakPlugin } from "./plugins/CustomForcedPageBreakPlugin.ts";
import { FloatingOrphanPenalizerPlugin } from "./plugins/FloatingOrphanPenalizerPlugin.ts";
import { FragmentableElementsPlugin } from "./plugins/FragmentableElementsPlugin.ts";
import { ListBreakPlugin } from "./plugins/ListBreakPlugin.ts";
import { MediaShrinkPlugin } from "./plugins/MediaShrinkPlugin.ts";
import { OrphanTextPatternPlugin } from "./plugins/OrphanTextPatternPlugin.ts";
import { UnforcedContainerBreakPlugin } from "./plugins/UnforcedContainerBreakPlugin.ts";
import { UnforcedTextBreakPlugin } from "./plugins/UnforcedTextBreakPlugin.ts";
import { VerticalWhitespacePenalizerPlugin } from "./plugins/VerticalWhitespacePenalizerPlugin.ts";
import { ReflowEngine } from "./ReflowEngine.ts";
import type { IReflowPlugin } from "./reflowPluginTypes.ts";

/** Holds the engine of a publication. Page iterators keep the one they started with. */
export class ReflowEngineProvider {
	#engine: ReflowEngine;

	constructor(plugins?: OptionsPatch<ReflowPluginOptions> | null) {
		this.#engine = createReflowEngine(plugins);
	}

	/**
	 * After `setPluginOptions` this returns another object, so a caller that must follow the
	 * options has to ask again.
	 */
	getReflowEngine(): ReflowEngine {
		return this.#engine;
	}

	/** Replaces the engine after the publication's options changed. */
	setPluginOptions(plugins?: OptionsPatch<ReflowPluginOptions> | null): void {
		// The patch is merged with the defaults, not with the patch before it: an option set
		// earlier and missing now falls back to its default.
		this.#engine = createReflowEngine(plugins);
	}
}

/** The order matters where the first plugin that answers decides. */
function createReflowEngine(given: OptionsPatch<ReflowPluginOptions> | null | undefined): ReflowEngine {
	const options = mergeOptions(given, defaultReflowPluginOptions);
	// An option that is null leaves null in its place. The element penalizer is there twice, so
	// that the fixed rules hold whatever the options say.
	const plugins: (IReflowPlugin | null)[] = [
		new UnforcedContainerBreakPlugin(),
		options.customForcedPageBreak && new CustomForcedPageBreakPlugin(options.customForcedPageBreak),
		new FragmentableElementsPlugin(options.fragmentableElements),
		new VerticalWhitespacePenalizerPlugin(options.verticalWhitespacePenalizer),
		new UnforcedTextBreakPlugin(options.unforcedTextBreak),
		new OrphanTextPatternPlugin(options.orphanTextPattern),
		new ListBreakPlugin(options.listBreak),
		new MediaShrinkPlugin(options.mediaShrink),
		options.cssForcedPageBreak ? new CssForcedPageBreakPlugin() : null,
		new FloatingOrphanPenalizerPlugin(options.floatingOrphanPenalizer),
		new CustomElementPenalizerPlugin(options.customElementPenalizer),
		new CustomElementPenalizerPlugin(fixedElementRules),
		new CustomCssValuePenalizerPlugin(options.customCssValuePenalizer, ["whiteSpace"]),
	];
	// Filtering keeps the order of the rest, on which the choice of the first responsible plugin
	// depends.
	return new ReflowEngine(plugins.filter((plugin) => plugin !== null));
}
