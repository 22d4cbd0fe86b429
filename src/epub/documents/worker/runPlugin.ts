/*
 * Looks up a stylesheet plugin by the name in its descriptor, runs it on a document's parsed
 * styles and passes on what it returns. Plugins work on the shared `styles` object, so what one of
 * them changed before it failed stays changed: nothing here undoes it. A failure is logged and
 * answered with an empty record or null instead of a rejection.
 */
import { Logger } from "../../../core/logging/Logger.ts";
import type {
	IStylesheetPluginDescriptor,
	StylesheetPluginName,
	StylesheetPluginResults,
} from "../stylesheets/stylesheetPluginTypes.ts";
import type { DocumentResources } from "./DocumentResources.ts";
import type { DocumentStyles } from "./DocumentStyles.ts";
import { animationExtractor } from "./plugins/animationExtractor.ts";
import { backgroundImageFilter } from "./plugins/backgroundImageFilter.ts";
import { counterDetector } from "./plugins/counterDetector.ts";
import { customPalette } from "./plugins/customPalette.ts";
import {
	customCss,
	defaultCss,
	defaultReflowableCss,
	forceOpaqueDocumentBackground,
	touchAction,
	userSelectText,
} from "./plugins/extraCss.ts";
import { firstPseudoSelectorRewriter } from "./plugins/firstPseudoSelectorRewriter.ts";
import { fontLoader } from "./plugins/fontLoader.ts";
import { fontScale } from "./plugins/fontScale.ts";
import { importPlugin } from "./plugins/importPlugin.ts";
import { lineHeightScale } from "./plugins/lineHeightScale.ts";
import { mathMLFallback } from "./plugins/mathMLFallback.ts";
import { namespaceRemover } from "./plugins/namespaceRemover.ts";
import { negativeMarginDetector } from "./plugins/negativeMarginDetector.ts";
import { pageBackgroundGetter } from "./plugins/pageBackgroundGetter.ts";
import { phoneColors } from "./plugins/phoneColors.ts";
import { siblingSelectorRewriter } from "./plugins/siblingSelectorRewriter.ts";
import { textAlign } from "./plugins/textAlign.ts";
import { turnVerticalSpacing } from "./plugins/turnVerticalSpacing.ts";
import { unsupportedReflowDeclarationRemover } from "./plugins/unsupportedReflowDeclarationRemover.ts";
import { urlLoader } from "./plugins/urlLoader.ts";
import { vendorUnprefixer } from "./plugins/vendorUnprefixer.ts";
import { vhToPx } from "./plugins/vhToPx.ts";
import type { StylesheetPlugin } from "./StylesheetPlugin.ts";

/**
 * The mapped type makes the compiler refuse a missing name, or a plugin that stands under
 * another's name. `import` needs its key written out, as a reserved word can't name a variable.
 */
const plugins: { [Name in StylesheetPluginName]: StylesheetPlugin<Name> } = {
	animationExtractor,
	backgroundImageFilter,
	counterDetector,
	customCss,
	customPalette,
	defaultCss,
	defaultReflowableCss,
	firstPseudoSelectorRewriter,
	fontLoader,
	fontScale,
	forceOpaqueDocumentBackground,
	import: importPlugin,
	lineHeightScale,
	mathMLFallback,
	namespaceRemover,
	negativeMarginDetector,
	pageBackgroundGetter,
	phoneColors,
	siblingSelectorRewriter,
	textAlign,
	touchAction,
	turnVerticalSpacing,
	unsupportedReflowDeclarationRemover,
	urlLoader,
	userSelectText,
	vendorUnprefixer,
	vhToPx,
};

/** The page reads these records without asking whether they are there. */
function createEmptyResults(): StylesheetPluginResults {
	// Built anew for each failure, so that nobody who changes a record alters the next one.
	return {
		animationExtractor: {
			pauseAnimationStylesheet: "",
			transitionStylesheet: "",
			transitionDeclarations: [],
			pauseAnimationDeclarationsIndexes: [],
		},
		counterDetector: { countingSelectors: [] },
		fontLoader: { fontFamilyNames: [] },
		negativeMarginDetector: { negativeHorizontalMarginSelectors: [] },
		pageBackgroundGetter: { backgroundColor: "" },
		siblingSelectorRewriter: { siblingSelectors: [] },
	};
}

/** A plugin that fails on some odd stylesheet must not keep the reader from the chapter. */
export async function runPlugin(
	{ name, options }: IStylesheetPluginDescriptor,
	styles: DocumentStyles,
	resources: DocumentResources,
): Promise<unknown> {
	try {
		// The name is known only at run time, so the compiler can't pair a plugin with its
		// options. The two casts silence it: whoever writes the descriptor must see to it that
		// both belong together.
		const plugin = plugins[name] as StylesheetPlugin<StylesheetPluginName>;
		// Without `await` a rejected promise would leave the function past the `catch`.
		return await plugin(styles, options as never, resources);
	} catch (error) {
		Logger.logError(`Stylesheet plugin "${name}" failed`, error);
		// A failed `fontLoader` gives an empty list of names, a failed `vhToPx` has no record and
		// gives null.
		return (createEmptyResults() as Partial<Record<StylesheetPluginName, unknown>>)[name] ?? null;
	}
}
