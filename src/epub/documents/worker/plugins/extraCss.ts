import { Logger } from "../../../../core/logging/Logger.ts";
import { touchActionValue } from "../../../../engine/input/touchAction.ts";
import type { StylesheetPlugin } from "../StylesheetPlugin.ts";

// Plugins that mostly add rules of the reader's own. `:where` leaves the last word to the book.

/** The publication's extra stylesheets, which later plugins rewrite like the book's. */
export const customCss: StylesheetPlugin<"customCss"> = (styles, { cssBefore, cssAfter }) => {
	const add = (texts: readonly unknown[], addText: (css: string) => void) => {
		for (const text of texts) {
			if (typeof text === "string") {
				addText(text);
			} else {
				Logger.logWarning("Custom CSS must be given as texts", text);
			}
		}
	};
	add(cssBefore, (css) => styles.addBefore(css));
	add(cssAfter, (css) => styles.addAfter(css));
};

export const defaultCss: StylesheetPlugin<"defaultCss"> = (styles, options) => {
	if (options.preventContextMenu) {
		styles.addBefore(":root {-webkit-touch-callout: none !important}");
	}
	if (options.preventContextMenuOnMediaElements) {
		styles.addBefore("img, svg, image, audio, video {-webkit-touch-callout: none !important}");
	}
	if (options.webkitUserSelectRemoverEnabled) {
		styles.editValues(({ name, value }) => (name === "-webkit-user-select" ? null : value));
	}
};

/** Media no wider than the page, and no seams where a page was cut. */
export const defaultReflowableCss: StylesheetPlugin<"defaultReflowableCss"> = (styles, options) => {
	styles.addBefore(":where(img, svg, audio, video, canvas, iframe, object, embed) {max-width: 100%}");
	// Text around them that goes on from the page before has no indent, but blocks inside it would inherit that.
	styles.addBefore(":where([data-lumestra-continued] > *) {text-indent: var(--lumestra-indent)}");
	const start = "[data-lumestra-fragmented-at-start]";
	const end = "[data-lumestra-fragmented-at-end]";
	const noMargin = options.removeTopMarginsOnFragmentedElements ? "; margin-top: 0 !important" : "";
	styles.addAfter(`
		body ${start} {padding-top: 0 !important; border-top-width: 0 !important; min-height: 0 !important${noMargin}}
		body${start} {padding-top: 0 !important; border-top-width: 0 !important; margin-top: 0 !important}
		body${end}, body ${end} {padding-bottom: 0 !important; border-bottom-width: 0 !important}
		body ${start} {border-top-left-radius: 0 !important; border-top-right-radius: 0 !important}
		body ${end} {border-bottom-left-radius: 0 !important; border-bottom-right-radius: 0 !important}
		${start}::before, ${start}::marker, ${end}::after {content: none !important}
		body${start}::before {content: var(--lumestra-open-quotes, none) !important; position: absolute !important}
	`);
};

/** White stands for a light page: a palette recolours it one pass later. */
export const forceOpaqueDocumentBackground: StylesheetPlugin<"forceOpaqueDocumentBackground"> = (styles) => {
	styles.addBefore(":where(:root) {background-color: #fff}");
};

/** A document with values of its own would take gestures from the reader, or leave them to the browser. */
export const touchAction: StylesheetPlugin<"touchAction"> = (styles, options) => {
	const { fullTouchActionSupport, nativePanXAllowed, nativePanYAllowed } = options;
	const allowed = touchActionValue(fullTouchActionSupport, nativePanXAllowed, nativePanYAllowed);
	styles.editValues(({ name, value }) => (name === "touch-action" ? allowed : value));
	styles.addBefore(`:root {touch-action: ${allowed} !important}`);
};

export const userSelectText: StylesheetPlugin<"userSelectText"> = (styles) => {
	styles.addBefore(":where(:root) {-webkit-user-select: text; user-select: text}");
};
