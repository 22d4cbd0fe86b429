/*
 * Turns the page's settings into the descriptors by which the worker knows its stylesheet plugins;
 * the rewriting itself is not done here. Most classes extend one base that stores a name with its
 * options at construction and returns the same options at each call. The plugins for default
 * styles and touch actions instead build theirs when asked, from the browser or the runtime.
 * Classes of the chapter's root are read from the document in the constructors, so the document
 * must have them by then. No plugin here keeps a result.
 */
import { findAll, getAttribute, rootOf } from "../../../core/dom/documentMembers.ts";
import { BrowserDetector } from "../../../core/platform/BrowserDetector.ts";
import { RuntimePlatform } from "../../../core/platform/RuntimePlatform.ts";
import type { IPaletteOptions, ITextAlignmentOptions } from "../../../engine/view/readerViewOptions.ts";
import type { RendererRuntime } from "../../../engine/view/rendererTypes.ts";
import type { IStylesheetPlugin } from "./IStylesheetPlugin.ts";
import type {
	IStylesheetPluginDescriptor,
	StylesheetPluginName,
	StylesheetPluginOptions,
} from "./stylesheetPluginTypes.ts";

/** A plugin that sends fixed options and gets no result. */
abstract class FixedPlugin<Name extends StylesheetPluginName> implements IStylesheetPlugin {
	readonly #name: Name;
	readonly #options: StylesheetPluginOptions[Name];

	/**
	 * Both parameters hang on the same `Name`, so a subclass cannot pair a name with the options
	 * of another plugin. The options are kept by reference: a list changed after construction
	 * would be sent as changed.
	 */
	constructor(name: Name, options: StylesheetPluginOptions[Name]) {
		this.#name = name;
		this.#options = options;
	}

	getPluginEntry(): IStylesheetPluginDescriptor {
		// The cast is needed because TypeScript does not see that a generic name and its options
		// make one member of the descriptor union. The constructor's signature is what makes it
		// hold.
		return { name: this.#name, options: this.#options } as IStylesheetPluginDescriptor;
	}
}

export class CustomCssPlugin extends FixedPlugin<"customCss"> {
	/**
	 * The entries pass through unchecked and uncopied. Either list may be empty, as when a rule is
	 * wanted on one side only.
	 */
	constructor(cssBefore: readonly unknown[], cssAfter: readonly unknown[]) {
		super("customCss", { cssBefore, cssAfter });
	}
}

export class CustomPalettePlugin extends FixedPlugin<"customPalette"> {
	/**
	 * The colours are picked one by one, so that nothing else the host's object may carry goes to
	 * the worker.
	 */
	constructor({ accent, backgroundDark, backgroundLight, foregroundDark, foregroundLight }: IPaletteOptions) {
		super("customPalette", { accent, backgroundDark, backgroundLight, foregroundDark, foregroundLight });
	}
}

export class DefaultReflowableCssPlugin extends FixedPlugin<"defaultReflowableCss"> {
	constructor(removeTopMarginsOnFragmentedElements: boolean) {
		super("defaultReflowableCss", { removeTopMarginsOnFragmentedElements });
	}
}

export class FirstPseudoSelectorRewriterPlugin extends FixedPlugin<"firstPseudoSelectorRewriter"> {
	constructor() {
		super("firstPseudoSelectorRewriter", null);
	}
}

export class FontScalePlugin extends FixedPlugin<"fontScale"> {
	/**
	 * With `emFactor` left out, em lengths get the factor 1. To undo a text zoom, the caller
	 * passes both: with letters at 2 and ems at 1, `scaleFactor` is 1 / 2 = 0.5 and `emFactor` is
	 * 2 / 1 = 2. A document without a root gives no classes.
	 */
	constructor(scaleFactor: number, document: Document, emFactor = 1) {
		super("fontScale", { scaleFactor, emFactor, rootClasses: classesOf(rootOf(document)) });
	}
}

export class ForceOpaqueDocumentBackgroundPlugin extends FixedPlugin<"forceOpaqueDocumentBackground"> {
	constructor() {
		super("forceOpaqueDocumentBackground", null);
	}
}

export class ImportPlugin extends FixedPlugin<"import"> {
	constructor() {
		super("import", null);
	}
}

export class LineHeightScalePlugin extends FixedPlugin<"lineHeightScale"> {
	constructor(scaleFactor: number) {
		super("lineHeightScale", { scaleFactor });
	}
}

export class MathMLFallbackPlugin extends FixedPlugin<"mathMLFallback"> {
	constructor() {
		super("mathMLFallback", null);
	}
}

export class NamespaceRemoverPlugin extends FixedPlugin<"namespaceRemover"> {
	constructor() {
		super("namespaceRemover", null);
	}
}

export class PhoneColorsPlugin extends FixedPlugin<"phoneColors"> {
	constructor(isPageDark: boolean) {
		super("phoneColors", { isPageDark });
	}
}

export class TextAlignPlugin extends FixedPlugin<"textAlign"> {
	/**
	 * As with the palette, only the named fields are sent on.
	 */
	constructor({ preserved, defaultAlignment }: ITextAlignmentOptions) {
		super("textAlign", { preserved, defaultAlignment });
	}
}

/** Comes before the next one, which drops what tells how lines run. */
export class TurnVerticalSpacingPlugin extends FixedPlugin<"turnVerticalSpacing"> {
	constructor(document: Document) {
		const root = rootOf(document);
		// The root comes first, then each body below it. Without a root the list is empty and the
		// plugin is still sent, with no classes.
		const elements = root ? [root, ...findAll(root, "body")] : [];
		// The classes are joined in that order and duplicates stay: a root with `a b` and a body
		// with `b` give `a`, `b`, `b`.
		super("turnVerticalSpacing", { rootClasses: elements.flatMap(classesOf) });
	}
}

export class UnsupportedReflowDeclarationRemoverPlugin extends FixedPlugin<"unsupportedReflowDeclarationRemover"> {
	constructor() {
		super("unsupportedReflowDeclarationRemover", null);
	}
}

/**
 * For text that flows. Readers go downwards only: vertical text would run out of the page at its side, and columns would send
 * them back up.
 */
export function createDownwardPlugins(document: Document): IStylesheetPlugin[] {
	// Handing out both as one list keeps their order for callers, who spread it into a pass as it
	// is. New objects are made at each call, as the first depends on the document.
	return [new TurnVerticalSpacingPlugin(document), new UnsupportedReflowDeclarationRemoverPlugin()];
}

export class UrlLoaderPlugin extends FixedPlugin<"urlLoader"> {
	/** With `inline` the resources are written into the stylesheets as data URLs. */
	constructor(allowRemoteResources: boolean, inline: boolean) {
		super("urlLoader", { allowRemoteResources, inline });
	}
}

export class UserSelectTextPlugin extends FixedPlugin<"userSelectText"> {
	constructor() {
		super("userSelectText", null);
	}
}

export class VendorUnprefixerPlugin extends FixedPlugin<"vendorUnprefixer"> {
	constructor() {
		super("vendorUnprefixer", null);
	}
}

export class VhToPxPlugin extends FixedPlugin<"vhToPx"> {
	/** The height is in CSS pixels. */
	constructor(pageHeight: number) {
		super("vhToPx", { pageHeight });
	}
}

export class DefaultCssPlugin implements IStylesheetPlugin {
	readonly #preventContextMenuOnMediaElements: boolean;
	readonly #preventContextMenu: boolean;

	constructor(preventContextMenuOnMediaElements: boolean, preventContextMenu: boolean) {
		this.#preventContextMenuOnMediaElements = preventContextMenuOnMediaElements;
		this.#preventContextMenu = preventContextMenu;
	}

	/**
	 * The options are put together at each call, unlike those of the fixed plugins.
	 */
	getPluginEntry(): IStylesheetPluginDescriptor {
		return {
			name: "defaultCss",
			options: {
				preventContextMenuOnMediaElements: this.#preventContextMenuOnMediaElements,
				preventContextMenu: this.#preventContextMenu,
				// There the reader switches selection on and off with this property.
				webkitUserSelectRemoverEnabled: BrowserDetector.isIosDevice(),
			},
		};
	}
}

export class TouchActionPlugin implements IStylesheetPlugin {
	readonly #runtime: RendererRuntime;

	constructor(runtime: RendererRuntime) {
		this.#runtime = runtime;
	}

	/**
	 * Support and permissions are asked for at the call and not in the constructor, so a
	 * descriptor carries what the runtime allows at that moment. One fetched earlier does not
	 * follow later changes.
	 */
	getPluginEntry(): IStylesheetPluginDescriptor {
		return {
			name: "touchAction",
			options: {
				fullTouchActionSupport: RuntimePlatform.isCssDeclarationSupported("touch-action", "pan-x"),
				nativePanXAllowed: this.#runtime.isNativePanXAllowed(),
				nativePanYAllowed: this.#runtime.isNativePanYAllowed(),
			},
		};
	}
}

function classesOf(element: Element | null): string[] {
	// A missing element or attribute ends as an empty text, whose split gives one empty string;
	// the filter drops it, and those from spaces at the ends. So ` a  b ` gives `a` and `b`, and
	// an empty attribute gives no class.
	return ((element && getAttribute(element, "class")) ?? "").split(/\s+/).filter(Boolean);
}
