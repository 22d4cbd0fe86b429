import type {
	IFontSetOptions,
	IPaletteOptions,
	ITextAlignmentOptions,
} from "../../../engine/view/readerViewOptions.ts";

/** What the page sends with each plugin, by the name that the worker knows. */
export interface StylesheetPluginOptions {
	animationExtractor: null;
	backgroundImageFilter: { jobId: number };
	counterDetector: null;
	/** The entries are the host's: texts of CSS. */
	customCss: { cssBefore: readonly unknown[]; cssAfter: readonly unknown[] };
	customPalette: IPaletteOptions;
	defaultCss: {
		preventContextMenuOnMediaElements: boolean;
		preventContextMenu: boolean;
		webkitUserSelectRemoverEnabled: boolean;
	};
	defaultReflowableCss: { removeTopMarginsOnFragmentedElements: boolean };
	firstPseudoSelectorRewriter: null;
	fontLoader: {
		inline: boolean;
		defaultFontFamily: string | null;
		fontSet: IFontSetOptions | null;
		/** Of the book's fonts, only what the styles themselves write with is needed. */
		isTextless?: true;
	};
	/**
	 * The classes are those of the chapter's root: converters give it one with a size. `emFactor` is for what is placed or spaced
	 * in em.
	 */
	fontScale: { scaleFactor: number; rootClasses: readonly string[]; emFactor?: number };
	forceOpaqueDocumentBackground: null;
	import: null;
	lineHeightScale: { scaleFactor: number };
	mathMLFallback: null;
	namespaceRemover: null;
	negativeMarginDetector: null;
	pageBackgroundGetter: null;
	phoneColors: { isPageDark: boolean };
	siblingSelectorRewriter: null;
	textAlign: ITextAlignmentOptions;
	touchAction: { fullTouchActionSupport: boolean; nativePanXAllowed: boolean; nativePanYAllowed: boolean };
	/** Those of the chapter's root and body: they can decide how its lines run. */
	turnVerticalSpacing: { rootClasses: readonly string[] };
	unsupportedReflowDeclarationRemover: null;
	urlLoader: { allowRemoteResources: boolean; inline: boolean };
	userSelectText: null;
	vendorUnprefixer: null;
	vhToPx: { pageHeight: number };
}

export type StylesheetPluginName = keyof StylesheetPluginOptions;

export interface AnimationExtractorResult {
	/** Pauses whatever the stylesheets animate. */
	pauseAnimationStylesheet: string;
	/** The transitions taken out of the stylesheets. */
	transitionStylesheet: string;
	/** The transitions taken out of style attributes. */
	transitionDeclarations: { index: number; declarationCss: string }[];
	/** The style attributes that animate. */
	pauseAnimationDeclarationsIndexes: number[];
}

/** What the worker answers for each plugin; the others answer nothing. */
export interface StylesheetPluginResults {
	animationExtractor: AnimationExtractorResult;
	counterDetector: { countingSelectors: string[] };
	fontLoader: { fontFamilyNames: string[] };
	negativeMarginDetector: { negativeHorizontalMarginSelectors: string[] };
	pageBackgroundGetter: { backgroundColor: string };
	siblingSelectorRewriter: { siblingSelectors: string[] };
}

/** A plugin as the worker is told of it. */
export type IStylesheetPluginDescriptor = {
	[Name in StylesheetPluginName]: { name: Name; options: StylesheetPluginOptions[Name] };
}[StylesheetPluginName];
