import type {
	IFontSetOptions,
	IPaletteOptions,
	ITextAlignmentOptions,
} from "../../../engine/view/readerViewOptions.ts";

/** How many pairs a chapter has of an element with one before it in the same parent, and, weighted, with one around it. */
export interface ElementPairs {
	readonly siblings: number;
	readonly ancestors: number;
	/** The most around one element, weighted as well. */
	readonly depth: number;
	/** That are laid out at once. Those with unusually many classes count several times. */
	readonly elements: number;
}

/** What a chapter has that styles can make costly to draw. */
export interface PaintedContent {
	readonly elements: number;
	/** The length of all lines in drawings, in their own units. */
	readonly lines: number;
	/** The ids of all gradients, clips and the like; null where few shapes could name others. */
	readonly sources: readonly string[] | null;
}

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
	fontScale: { scaleFactor: number };
	forceOpaqueDocumentBackground: null;
	import: null;
	lineHeightScale: { scaleFactor: number };
	mathMLFallback: null;
	namespaceRemover: null;
	negativeMarginDetector: null;
	pageBackgroundGetter: null;
	paintLimit: PaintedContent;
	selectorLimit: ElementPairs;
	siblingSelectorRewriter: null;
	textAlign: ITextAlignmentOptions;
	touchAction: { fullTouchActionSupport: boolean; nativePanXAllowed: boolean; nativePanYAllowed: boolean };
	/** Those of the chapter's root and body: they can decide how its lines run. */
	turnVerticalSpacing: { rootClasses: readonly string[] };
	unsupportedReflowDeclarationRemover: null;
	urlLoader: { allowRemoteResources: boolean; inline: boolean };
	userSelectText: null;
	valueLimit: ElementPairs;
	vendorUnprefixer: null;
	vhToPx: { pageHeight: number };
}

export type StylesheetPluginName = keyof StylesheetPluginOptions;

/**
 * What a chapter can't have many of: elements that float, move, stand where their styles say, are turned in space, can be
 * scrolled or clipped, are several pages high, write quotation marks, insist on their display, or have many shadows or a
 * direction of their own, tables and the like that text can't run through, cells in one row, blocks in one line, planes in one
 * space, translucent ones in each other, long parts of formulas, and letters in phrases that stay on one line.
 */
export type CrowdedKind =
	| "animation"
	| "bracket"
	| "cell"
	| "clipped"
	| "closed"
	| "direction"
	| "float"
	| "inline"
	| "insistent"
	| "layer"
	| "phrase"
	| "placed"
	| "quote"
	| "scrollbar"
	| "scroller"
	| "shadow"
	| "space"
	| "tall"
	| "veil";

/** A rule for elements of such a kind. */
export interface CrowdedRule {
	kind: CrowdedKind;
	/** Finds the elements. */
	query: string;
	/** Undoes it. */
	plainCss: string;
}

/** The same for style attributes that need the same declarations to undo it. */
export interface CrowdedAttributes {
	kind: CrowdedKind;
	indexes: number[];
	plainStyle: string;
}

export interface CrowdedStyles {
	rules: CrowdedRule[];
	attributes: CrowdedAttributes[];
}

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
	paintLimit: { filteredSelectors: string[]; paintedSelectors: string[] };
	siblingSelectorRewriter: { siblingSelectors: string[] };
	valueLimit: CrowdedStyles;
}

/** A plugin as the worker is told of it. */
export type IStylesheetPluginDescriptor = {
	[Name in StylesheetPluginName]: { name: Name; options: StylesheetPluginOptions[Name] };
}[StylesheetPluginName];
