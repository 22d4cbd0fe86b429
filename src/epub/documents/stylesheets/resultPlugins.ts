/*
 * Keeps, on the side of the page, what the worker finds in the stylesheets of a chapter. Each
 * plugin goes to the worker as a descriptor of name and options, gets its part of the answer in
 * `handlePluginResult` and hands it on through a getter. Until then the getters give an empty text
 * or list, and a later result replaces the former one whole. The results are cast, not checked, so
 * their shape has to agree with `StylesheetPluginResults`. Only the animation extractor goes
 * further: it also marks elements and changes the caller's list of style attributes.
 */
import { setAttribute } from "../../../core/dom/documentMembers.ts";
import type { IFontSetOptions } from "../../../engine/view/readerViewOptions.ts";
import type { CssWorkerJob } from "./CssWorkerJob.ts";
import type { IStylesheetPlugin } from "./IStylesheetPlugin.ts";
import type { IStylesheetPluginDescriptor, StylesheetPluginResults } from "./stylesheetPluginTypes.ts";

/**
 * The semicolon in front ends a last declaration that has none of its own: `animation: a 2s`
 * becomes `animation: a 2s;animation-play-state: paused !important`. After an empty text or a
 * second semicolon it is an empty declaration, which CSS skips. `!important` keeps the pause above
 * what the `animation` shorthand sets.
 */
const pausedDeclaration = ";animation-play-state: paused !important";

/** Takes animations and transitions out, so that hidden pages neither run nor finish them. */
export class AnimationExtractorPlugin implements IStylesheetPlugin {
	#pauseAnimationStylesheet = "";
	#transitionStylesheet = "";

	getPauseAnimationStylesheet(): string {
		return this.#pauseAnimationStylesheet;
	}

	getTransitionStylesheet(): string {
		return this.#transitionStylesheet;
	}

	getPluginEntry(): IStylesheetPluginDescriptor {
		return { name: "animationExtractor", options: null };
	}

	/** Leaves on each element what the document's behaviours need to animate it while it is shown. */
	handlePluginResult(result: unknown, declarationLists: string[], job: CssWorkerJob): void {
		const extracted = result as StylesheetPluginResults["animationExtractor"];
		this.#pauseAnimationStylesheet = extracted.pauseAnimationStylesheet;
		this.#transitionStylesheet = extracted.transitionStylesheet;
		// The index is that of a style attribute in the job, and the job finds the element for it.
		// Where it finds none, the transition is passed over.
		for (const { index, declarationCss } of extracted.transitionDeclarations) {
			const element = job.getDeclarationElement(index);
			if (element) {
				setAttribute(element, "data-lumestra-css-transition", declarationCss);
			}
		}
		for (const index of extracted.pauseAnimationDeclarationsIndexes) {
			// A missing entry counts as empty, so that the pause is not appended to the word
			// "undefined".
			const declarations = declarationLists[index] ?? "";
			const element = job.getDeclarationElement(index);
			if (element) {
				// This has to hold the text from before the pause is appended, since the list
				// entry no longer shows where the original ended.
				setAttribute(element, "data-lumestra-css-animation-original", declarations);
			}
			// The caller's array is changed in place; that is how the pause gets out of this
			// method. It is written even when no element was found.
			declarationLists[index] = declarations + pausedDeclaration;
		}
	}
}

export class CounterDetectorPlugin implements IStylesheetPlugin {
	#selectors: readonly string[] = [];

	/** They find all elements whose styles count or open quotes, and maybe others. */
	getCountingSelectors(): readonly string[] {
		return this.#selectors;
	}

	getPluginEntry(): IStylesheetPluginDescriptor {
		return { name: "counterDetector", options: null };
	}

	handlePluginResult(result: unknown): void {
		this.#selectors = (result as StylesheetPluginResults["counterDetector"]).countingSelectors;
	}
}

export class FontLoaderPlugin implements IStylesheetPlugin {
	/**
	 * These four are fixed at construction and only sent; the worker's answer touches nothing but
	 * the family names.
	 */
	readonly #inline: boolean;
	readonly #defaultFontFamily: string | null;
	readonly #fontSet: IFontSetOptions | null;
	readonly #isTextless: boolean;
	#fontFamilyNames: string[] = [];

	/** With `inline` the fonts are written into the stylesheets as data URLs. */
	constructor(
		inline: boolean,
		defaultFontFamily: string | null,
		fontSet: IFontSetOptions | null,
		isTextless = false,
	) {
		this.#inline = inline;
		this.#defaultFontFamily = defaultFontFamily;
		this.#fontSet = fontSet;
		this.#isTextless = isTextless;
	}

	/** The families that the document must wait for. */
	getFontFamilyNames(): string[] {
		// This is the array of the result itself, not a copy, so callers that change it change
		// what later callers get.
		return this.#fontFamilyNames;
	}

	getPluginEntry(): IStylesheetPluginDescriptor {
		// Without a font set this stays null, which the worker's options allow. With one, missing
		// selectors become an empty list, because the descriptor is built with a list in that
		// place.
		const fontSet = this.#fontSet && {
			defaults: this.#fontSet.defaults,
			fontFaces: this.#fontSet.fontFaces,
			selectors: this.#fontSet.selectors ?? [],
		};
		// `isTextless` is sent as true or left out, as its type has no false: with the default the
		// options have just three entries.
		return {
			name: "fontLoader",
			options: {
				inline: this.#inline,
				defaultFontFamily: this.#defaultFontFamily,
				fontSet,
				...(this.#isTextless ? { isTextless: true } : {}),
			},
		};
	}

	handlePluginResult(result: unknown): void {
		this.#fontFamilyNames = (result as StylesheetPluginResults["fontLoader"]).fontFamilyNames;
	}
}

export class NegativeMarginDetectorPlugin implements IStylesheetPlugin {
	#selectors: string[] = [];

	getNegativeHorizontalMarginSelectors(): string[] {
		return this.#selectors;
	}

	getPluginEntry(): IStylesheetPluginDescriptor {
		return { name: "negativeMarginDetector", options: null };
	}

	handlePluginResult(result: unknown): void {
		this.#selectors = (
			result as StylesheetPluginResults["negativeMarginDetector"]
		).negativeHorizontalMarginSelectors;
	}
}

export class PageBackgroundGetterPlugin implements IStylesheetPlugin {
	#backgroundColor = "";

	/** Empty when the stylesheets set none. */
	getBackgroundColor(): string {
		return this.#backgroundColor;
	}

	getPluginEntry(): IStylesheetPluginDescriptor {
		return { name: "pageBackgroundGetter", options: null };
	}

	handlePluginResult(result: unknown): void {
		this.#backgroundColor = (result as StylesheetPluginResults["pageBackgroundGetter"]).backgroundColor;
	}
}

export class SiblingSelectorRewriterPlugin implements IStylesheetPlugin {
	#selectors: readonly string[] = [];

	/** What they find is marked before its parent is cut, each with its index. */
	getSiblingSelectors(): readonly string[] {
		return this.#selectors;
	}

	getPluginEntry(): IStylesheetPluginDescriptor {
		return { name: "siblingSelectorRewriter", options: null };
	}

	handlePluginResult(result: unknown): void {
		this.#selectors = (result as StylesheetPluginResults["siblingSelectorRewriter"]).siblingSelectors;
	}
}
