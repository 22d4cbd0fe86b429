import { findAllInDocument } from "../../../core/dom/documentMembers.ts";
import { MediaType } from "../../../core/io/MediaType.ts";
import { BrowserDetector } from "../../../core/platform/BrowserDetector.ts";
import { getTextZoom } from "../../../core/platform/textZoom.ts";
import type { IRenderableDocumentContext } from "../../../engine/view/renderableTypes.ts";
import type { IEpubReaderDocument, IEpubReaderPublicationOptions } from "../../contracts.ts";
import { getPalette } from "../night/getPalette.ts";
import { findInkGround } from "../night/inkGrounds.ts";
import { createDefaultNarrationStyles, createNarrationHighlight } from "../night/narrationHighlight.ts";
import { BackgroundImageFilterPlugin } from "./BackgroundImageFilterPlugin.ts";
import type { IStylesheetPlugin } from "./IStylesheetPlugin.ts";
import type {
	AnimationExtractorPlugin,
	CounterDetectorPlugin,
	FontLoaderPlugin,
	NegativeMarginDetectorPlugin,
	PageBackgroundGetterPlugin,
	SiblingSelectorRewriterPlugin,
} from "./resultPlugins.ts";
import {
	CustomCssPlugin,
	CustomPalettePlugin,
	createDownwardPlugins,
	DefaultCssPlugin,
	DefaultReflowableCssPlugin,
	FirstPseudoSelectorRewriterPlugin,
	FontScalePlugin,
	ForceOpaqueDocumentBackgroundPlugin,
	ImportPlugin,
	LineHeightScalePlugin,
	MathMLFallbackPlugin,
	NamespaceRemoverPlugin,
	PhoneColorsPlugin,
	TextAlignPlugin,
	TouchActionPlugin,
	UrlLoaderPlugin,
	UserSelectTextPlugin,
	VendorUnprefixerPlugin,
	VhToPxPlugin,
} from "./stylesheetPlugins.ts";

/** What the styles of a chapter are written for. */
export interface StyledChapter {
	readonly readerDocument: IEpubReaderDocument;
	readonly sourceDocument: Document;
	readonly context: IRenderableDocumentContext;
	readonly options: IEpubReaderPublicationOptions;
	/** In CSS pixels. */
	readonly pageHeight: number;
	/** Null for a drawing that is a page of its own. */
	readonly text: { readonly mediaType: string; readonly needsMathFallback: boolean } | null;
}

interface ViewResources {
	readonly allowRemote: boolean;
	/** Frames that run scripts can load no URLs of the page, so all resources are written into the stylesheets. */
	readonly isInline: boolean;
	readonly fonts: FontLoaderPlugin;
}

/** How a chapter is shown. */
export type StyledView = ViewResources &
	(
		| { readonly kind: "scrolled" | "fixed" | "interactive" }
		| {
				readonly kind: "cut";
				readonly counters: CounterDetectorPlugin;
				readonly siblings: SiblingSelectorRewriterPlugin;
		  }
	);

/** They tell the preparation what the styles say. */
interface StyleFindings {
	readonly animations: AnimationExtractorPlugin;
	readonly background: PageBackgroundGetterPlugin;
	readonly negativeMargins: NegativeMarginDetectorPlugin;
}

/**
 * In which order the styles of a chapter are rewritten: one list for each way to show it. Each pass sees what the pass before it
 * wrote, and each plugin what those above it did.
 */
export function listStylesheetPasses(
	chapter: StyledChapter,
	view: StyledView,
	{ animations, background, negativeMargins }: StyleFindings,
): IStylesheetPlugin[][] {
	const { readerDocument, sourceDocument, options } = chapter;
	const images = new BackgroundImageFilterPlugin(readerDocument.getSourceContentDocument(), sourceDocument);
	const flow = new DefaultReflowableCssPlugin(options.reflowOptions.removeTopMarginsOnFragmentedElements);
	const urls = new UrlLoaderPlugin(view.allowRemote, view.isInline);
	switch (view.kind) {
		case "cut":
			return [
				listBookStyles(chapter),
				[...listBaseStyles(chapter), flow, images],
				[
					...listWishesOfReader(chapter),
					new FirstPseudoSelectorRewriterPlugin(),
					view.siblings,
					...createDownwardPlugins(sourceDocument),
					urls,
					view.fonts,
					...listSelectionStyles(options),
				],
				[animations, background, negativeMargins, view.counters],
			];
		case "scrolled":
			return [
				listBookStyles(chapter),
				[...listBaseStyles(chapter), flow, images],
				[
					...listWishesOfReader(chapter),
					...createDownwardPlugins(sourceDocument),
					urls,
					view.fonts,
					...listSelectionStyles(options),
				],
				[animations, background, negativeMargins],
			];
		case "fixed":
			return [
				listBookStyles(chapter),
				[...listBaseStyles(chapter), images],
				[...listWishesOfReader(chapter), urls, view.fonts, ...listSelectionStyles(options)],
				[animations, background],
			];
		case "interactive":
			return [
				listBookStyles(chapter),
				listBaseStyles(chapter),
				[
					...listWishesOfReader(chapter),
					// Of `epub:switch` the reader sees the default, in chapters without scripts as well.
					new CustomCssPlugin([":where(case, epub\\:case) {display: none}"], []),
					...(readerDocument.isReflowable() ? createDownwardPlugins(sourceDocument) : []),
					urls,
					view.fonts,
					...listSelectionStyles(options),
				],
				[animations, background],
			];
	}
}

/** All that the book has itself, as it looks on a light phone. */
function listBookStyles({ readerDocument, context, options, text }: StyledChapter): IStylesheetPlugin[] {
	const palette = text && getPalette(readerDocument, context, options);
	const isPageDark = palette !== null && findInkGround(palette) !== null;
	return [new ImportPlugin(), new PhoneColorsPlugin(isPageDark)];
}

/** The app's own styles, the reader's, and what makes the book's fit for them. */
function listBaseStyles(chapter: StyledChapter): IStylesheetPlugin[] {
	const { readerDocument, context, options, pageHeight, text } = chapter;
	const palette = text && getPalette(readerDocument, context, options);
	// Many hosts spell out empty lists as null.
	const injectionPointStart = options.customPublicationCss.injectionPointStart ?? [];
	const injectionPointEnd = options.customPublicationCss.injectionPointEnd ?? [];
	return [
		// In front of the app's own rules, which may be for the same class.
		...(text && !palette ? [new CustomCssPlugin(createDefaultNarrationStyles(readerDocument), [])] : []),
		// The browser's own margin would push a page of a fixed size aside.
		...(text && !readerDocument.isReflowable()
			? [new CustomCssPlugin([":where(body) {margin: 0}"], [])]
			: []),
		new CustomCssPlugin(injectionPointStart, injectionPointEnd),
		new DefaultCssPlugin(options.preventDefaultContextMenuOnMediaElements, options.preventDefaultContextMenu),
		new VendorUnprefixerPlugin(),
		new TouchActionPlugin(context.getRendererRuntime()),
		...(text?.mediaType === MediaType.TEXT_HTML ? [new NamespaceRemoverPlugin()] : []),
		...(text?.needsMathFallback ? [new MathMLFallbackPlugin()] : []),
		new VhToPxPlugin(pageHeight),
		...(palette ? [new ForceOpaqueDocumentBackgroundPlugin()] : []),
	];
}

/** Colours, sizes and lines as the reader has set them. */
function listWishesOfReader(chapter: StyledChapter): IStylesheetPlugin[] {
	const { readerDocument, sourceDocument, context, options, text } = chapter;
	const palette = text && getPalette(readerDocument, context, options);
	const { fontSizeScaleFactor, lineHeightScaleFactor, textAlignment } =
		context.getReaderViewOptions().publicationStyleOptions;
	const colours = palette
		? [
				new CustomPalettePlugin(palette),
				new CustomCssPlugin([], createNarrationHighlight(readerDocument, palette)),
			]
		: [];
	if (!text || !readerDocument.isReflowable()) {
		const { letters, ems } = getTextZoom();
		// Web views leave the letters of drawings as they are.
		return letters === 1 || findAllInDocument(sourceDocument, "text").length > 0
			? colours
			: [...colours, new FontScalePlugin(1 / letters, sourceDocument, letters / ems)];
	}
	return [
		...colours,
		...(fontSizeScaleFactor === 1 ? [] : [new FontScalePlugin(fontSizeScaleFactor, sourceDocument)]),
		...(lineHeightScaleFactor === 1 ? [] : [new LineHeightScalePlugin(lineHeightScaleFactor)]),
		...(textAlignment ? [new TextAlignPlugin(textAlignment)] : []),
	];
}

/** Without its menu a press on media would select text, were that not said otherwise. */
function listSelectionStyles(options: IEpubReaderPublicationOptions): IStylesheetPlugin[] {
	return options.preventDefaultContextMenuOnMediaElements && !BrowserDetector.isIosDevice()
		? [new UserSelectTextPlugin()]
		: [];
}
