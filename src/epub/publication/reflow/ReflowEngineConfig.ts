/*
 * Answers what a run asks about elements and scopes by passing the question to the plugins. Each
 * plugin gets this object in `install` and can enter itself in the lists of the roles it plays.
 * Penalties are added up over a whole list, whereas for detectors, measurers and fragmenters the
 * first plugin that declares itself responsible decides alone. Measurers and fragmenters cannot be
 * done without, so a default is installed when no plugin takes the case. One cache of styled
 * elements serves all callers until `forgetStyles` replaces it.
 */
import { ScopeBreakPoint } from "./breaks/ScopeBreakPoint.ts";
import { type RfElement, RfElementCache } from "./dom/RfElement.ts";
import { DefaultContainerMeasurerPlugin } from "./plugins/DefaultContainerMeasurerPlugin.ts";
import { DefaultFragmenterPlugin } from "./plugins/DefaultFragmenterPlugin.ts";
import type {
	IContainerMeasurerFactory,
	IElementFragmenter,
	IForcedBreakDetector,
	IFragmentableDetector,
	IFragmentationPenalizer,
	IOrphanElementPenalizer,
	IOrphanTextPenalizer,
	IReflowContainerMeasurer,
	IReflowPlugin,
	IShrinkDetector,
	IShrinkPenalizer,
	ITextFragmenter,
	IUnforcedBreakDetector,
	IWhitespacePenalizer,
	IWidowElementPenalizer,
	IWidowTextPenalizer,
} from "./reflowPluginTypes.ts";
import type { ReflowScope } from "./scopes/ReflowScope.ts";

/** An attribute name that is empty or absent means that the attribute is not set. */
export interface ReflowEngineOptions {
	/** Whether images and videos as wide as their column become blocks. */
	blockifyFullWidthReplacedElements?: boolean;
	/**
	 * Set with an empty value on media that the walk turns into blocks. They become blocks even
	 * when this name is missing.
	 */
	blockifiedReplacedElementAttrName?: string;
	/** Marks the piece of an element that ends with the page. */
	fragmentAttributeNameBeforeBreak?: string;
	/** Marks the piece of an element that starts after a page end. */
	fragmentAttributeNameAfterBreak?: string;
	/** The search for a better page end goes on while less of the page than this stays empty. */
	minBreakPointSearchRatio?: number;
	/** Whether computed styles are kept for the run. */
	forceCachedRfElement?: boolean;
}

/** The plugins of an engine, sorted by role, and its options. The order within a role is that of the list. */
export class ReflowEngineConfig {
	/**
	 * `readonly` protects only the reference: the lists start empty and grow during `install`,
	 * which for the default plugins may happen in the middle of a run.
	 */
	readonly containerMeasurerFactories: IContainerMeasurerFactory[] = [];
	readonly elementFragmenters: IElementFragmenter[] = [];
	readonly textFragmenters: ITextFragmenter[] = [];
	readonly forcedBreakDetectors: IForcedBreakDetector[] = [];
	readonly fragmentableDetectors: IFragmentableDetector[] = [];
	readonly unforcedBreakDetectors: IUnforcedBreakDetector[] = [];
	readonly fragmentationPenalizers: IFragmentationPenalizer[] = [];
	/**
	 * No method here asks the orphan and widow penalizers; whoever weighs them reads these four
	 * lists.
	 */
	readonly orphanElementPenalizers: IOrphanElementPenalizer[] = [];
	readonly widowElementPenalizers: IWidowElementPenalizer[] = [];
	readonly orphanTextPenalizers: IOrphanTextPenalizer[] = [];
	readonly widowTextPenalizers: IWidowTextPenalizer[] = [];
	readonly whitespacePenalizers: IWhitespacePenalizer[] = [];
	readonly shrinkPenalizers: IShrinkPenalizer[] = [];
	readonly shrinkDetectors: IShrinkDetector[] = [];
	readonly minBreakPointSearchRatio: number;
	#rfElementCache: RfElementCache;

	constructor(
		plugins: readonly IReflowPlugin[],
		readonly options: ReflowEngineOptions = {},
	) {
		this.minBreakPointSearchRatio = options.minBreakPointSearchRatio ?? 1;
		// Must exist before the loop, since a plugin may already ask for an element while it
		// installs.
		this.#rfElementCache = new RfElementCache(options.forceCachedRfElement === true);
		for (const plugin of plugins) {
			plugin.install(this);
		}
	}

	getRfElement(element: Element): RfElement {
		return this.#rfElementCache.getRfElement(element);
	}

	/**
	 * The config lives as long as its engine, but styles hold only for one layout. `ReflowEngine`
	 * calls this after each page, even a failed one, and when reading pauses.
	 */
	forgetStyles(): void {
		this.#rfElementCache = new RfElementCache(this.options.forceCachedRfElement === true);
	}

	getFragmentationPenalty(node: Node, nodesBelow: readonly Node[], isXml: boolean): number {
		return sum(this.fragmentationPenalizers, (plugin) =>
			plugin.getFragmentationPenalty(node, nodesBelow, isXml),
		);
	}

	getShrinkPenalty(requiredPx: number, registeredPx: number): number {
		return sum(this.shrinkPenalizers, (plugin) => plugin.getShrinkPenalty(requiredPx, registeredPx));
	}

	getWhitespacePenalty(whitespaceRatio: number): number {
		return sum(this.whitespacePenalizers, (plugin) => plugin.getWhitespacePenalty(whitespaceRatio));
	}

	/**
	 * A responsible plugin that says no ends the search, so later ones cannot overrule it. With
	 * none responsible the element is kept whole, unless the walk finds it higher than a page.
	 */
	isElementFragmentable(element: RfElement, isXml: boolean): boolean {
		return (
			this.fragmentableDetectors
				.find((plugin) => plugin.isFragmentableDetectorFor(element, isXml))
				?.isElementFragmentable(element, isXml) ?? false
		);
	}

	/**
	 * Undefined means that the scope cannot shrink; `ScopeTreeBuilder` then notes null as its
	 * amount.
	 */
	getShrinkDetector(scope: ReflowScope): IShrinkDetector | undefined {
		return this.shrinkDetectors.find((plugin) => plugin.isShrinkDetectorFor(scope));
	}

	/**
	 * Without a responsible detector the only place offered is the one before the scope.
	 */
	getUnforcedBreakPointCandidates(scope: ReflowScope, shrinkingEnabled: boolean): ScopeBreakPoint[] {
		const detector = this.unforcedBreakDetectors.find((plugin) => plugin.isUnforcedBreakDetectorFor(scope));
		const candidates = detector
			? detector.getUnforcedBreakPointCandidates(scope, shrinkingEnabled)
			: [ScopeBreakPoint.beforeScope(scope, shrinkingEnabled)];
		// An entry may be null where no break is possible; callers rely on getting real break
		// points only.
		return candidates.filter((candidate) => candidate !== null);
	}

	createContainerMeasurer(scope: ReflowScope): IReflowContainerMeasurer {
		const isFactory = (plugin: IContainerMeasurerFactory) => plugin.isContainerMeasurerFactoryFor(scope);
		// The default is built only when nothing in the list takes the scope.
		return findOrInstall(this.containerMeasurerFactories, isFactory, () => {
			const plugin = new DefaultContainerMeasurerPlugin();
			plugin.install(this);
			return plugin;
		}).createContainerMeasurer(scope);
	}

	getElementFragmenter(element: Element, offset: number): IElementFragmenter {
		const isFragmenter = (plugin: IElementFragmenter) => plugin.isFragmenterForElement(element, offset);
		return findOrInstall(this.elementFragmenters, isFragmenter, () => this.#installDefaultFragmenter());
	}

	getTextFragmenter(text: Text, offset: number): ITextFragmenter {
		const isFragmenter = (plugin: ITextFragmenter) => plugin.isFragmenterForText(text, offset);
		return findOrInstall(this.textFragmenters, isFragmenter, () => this.#installDefaultFragmenter());
	}

	/**
	 * One plugin plays both roles, for elements and for text, so either getter may bring it in.
	 */
	#installDefaultFragmenter(): DefaultFragmenterPlugin {
		const plugin = new DefaultFragmenterPlugin();
		plugin.install(this);
		return plugin;
	}
}

/**
 * A plugin fresh from `install` is returned without being asked whether it is responsible.
 */
function findOrInstall<Plugin>(
	plugins: readonly Plugin[],
	isResponsible: (plugin: Plugin) => boolean,
	install: () => Plugin,
): Plugin {
	return plugins.find(isResponsible) ?? install();
}

/**
 * Penalties of 10 and 5 give 0 + 10 + 5 = 15; an empty list gives 0, so a role without plugins
 * costs nothing.
 */
function sum<Plugin>(plugins: readonly Plugin[], ask: (plugin: Plugin) => number): number {
	return plugins.reduce((total, plugin) => total + ask(plugin), 0);
}
