import {
	findAll,
	getAttribute,
	getAttributeNS,
	isElement,
	isHtmlElement,
	localNameOf,
	parentOf,
	textContentOf,
} from "../../../core/dom/documentMembers.ts";
import { XmlNamespace } from "../../../core/dom/XmlNamespace.ts";
import { createBlankSvgImageDataUri } from "../../../core/media/shownImages.ts";
import { isNonBlankText } from "../../../core/text/whitespace.ts";
import type { BackgroundWork, StepwiseWork } from "../../../engine/support/BackgroundWork.ts";
import type { IPaletteOptions } from "../../../engine/view/readerViewOptions.ts";
import { parseCssColor } from "../css/CssColor.ts";
import { computedStyleOf, setImportant } from "../layout/elementStyles.ts";
import { loadImage } from "./looseInk.ts";

/** Lies over what a book has behind its text: light paper, for the most part, on which nobody could read light letters. */
const veil = "rgba(0, 0, 0, 0.85)";

/** Tells of the picture behind a URL whether its lines need a ground. Backgrounds have no element. */
export type LookForInk = (url: string, picture: Element | null) => Promise<boolean>;

/** The colour of the text, on which black is as easy to read as the text on the page. Null for light pages. */
export function findInkGround({ backgroundLight, foregroundDark }: IPaletteOptions): string | null {
	const page = parseCssColor(backgroundLight);
	const text = parseCssColor(foregroundDark);
	return page && text && page.getBrightness() < text.getBrightness() ? text.toString() : null;
}

/** Puts a ground behind those pictures of a shown document that need one. */
export async function giveInkGrounds(
	root: Element,
	ground: string,
	work: BackgroundWork,
	lookForInk: LookForInk,
): Promise<void> {
	const backgrounds = await work.run(findBackgrounds(root));
	for (const { element, url } of backgrounds.filter(({ isBehindText }) => isBehindText)) {
		setImportant(element, { "background-image": `linear-gradient(${veil}, ${veil}), url("${url}")` });
	}
	for (const picture of findAll(root, "img, image")) {
		await work.rest();
		const url = readUrl(picture);
		if (url && (await lookForInk(url, picture))) {
			setImportant(findBox(picture), { "background-color": ground });
		}
	}
	for (const { element, url, isBehindText } of backgrounds) {
		if (!isBehindText && (await lookForInk(url, null))) {
			const { naturalWidth, naturalHeight } = await loadImage(url);
			const blank = createBlankSvgImageDataUri(naturalWidth, naturalHeight, ground);
			// Of the picture's size, it lies behind it wherever the book puts and repeats it.
			setImportant(element, { "background-image": `url("${url}"), url("${blank}")` });
		}
	}
}

function readUrl(picture: Element): string | null {
	return localNameOf(picture) === "img"
		? getAttribute(picture, "src")
		: (getAttributeNS(picture, XmlNamespace.XLINK, "href") ?? getAttribute(picture, "href"));
}

/** Elements of SVG have no grounds, but the drawing has one. */
function findBox(picture: Element): HTMLElement {
	let box = picture;
	for (let node: Node | null = picture; isElement(node) && !isHtmlElement(node); node = parentOf(node)) {
		box = node;
	}
	return box as HTMLElement;
}

interface Background {
	element: HTMLElement;
	url: string;
	isBehindText: boolean;
}

/** Icons beside a text are none: they keep their colours, and a ground behind them would make the text unreadable. */
function* findBackgrounds(root: Element): StepwiseWork<Background[]> {
	const found: Background[] = [];
	for (const element of [root, ...findAll(root, "*")]) {
		const { backgroundImage, backgroundRepeat, backgroundSize } = computedStyleOf(element);
		const [, url] = /^url\("([^"]+)"\)$/.exec(backgroundImage) ?? [];
		if (url && isHtmlElement(element)) {
			const hasText = isNonBlankText(textContentOf(element));
			const isBehindText = hasText && (backgroundRepeat === "repeat" || /cover|100%/.test(backgroundSize));
			if (isBehindText || !hasText) {
				found.push({ element, url, isBehindText });
			}
		}
		yield;
	}
	return found;
}
