import {
	findAll,
	isElement,
	isHtmlElement,
	parentOf,
	textContentOf,
} from "../../../core/dom/documentMembers.ts";
import { createBlankSvgImageDataUri } from "../../../core/media/shownImages.ts";
import { isNonBlankText } from "../../../core/text/whitespace.ts";
import type { BackgroundWork, StepwiseWork } from "../../../engine/support/BackgroundWork.ts";
import type { IPaletteOptions } from "../../../engine/view/readerViewOptions.ts";
import { parseCssColor } from "../css/CssColor.ts";
import { computedStyleOf, readPixels, type StyleValues, setImportant } from "../layout/elementStyles.ts";
import { getPictureUrl } from "../preparation/pictureUrls.ts";
import { loadImage } from "./looseInk.ts";

/** Lies over what a book has behind its text: light paper, for the most part, on which nobody could read light letters. */
const veil = "rgba(0, 0, 0, 0.85)";
/** Pixels of the screen in one of the page, on most phones. */
const sharpness = 3;

/** Tells of the picture behind a URL whether its lines need a ground. Backgrounds have no element. */
export type LookForInk = (url: string, picture: Element | null) => Promise<boolean>;

/** The colour of the text, on which black is as easy to read as the text on the page. Null for light pages. */
export function findInkGround({ backgroundLight, foregroundDark }: IPaletteOptions): string | null {
	const page = parseCssColor(backgroundLight);
	const text = parseCssColor(foregroundDark);
	return page && text && page.getBrightness() < text.getBrightness() ? text.toString() : null;
}

type RestingWork = Pick<BackgroundWork, "rest" | "run">;

/** Puts a ground behind those pictures of a shown document that need one. */
export async function giveInkGrounds(
	root: Element,
	ground: string,
	work: RestingWork,
	lookForInk: LookForInk,
): Promise<void> {
	const backgrounds = await work.run(findBackgrounds(root));
	// What the book itself turns light at night stands on the page as it is.
	const pictures = findAll(root, "img, image").filter(
		(picture) => !computedStyleOf(picture).filter.includes("invert"),
	);
	for (const { element, url } of backgrounds.filter(({ isBehindText }) => isBehindText)) {
		setImportant(element, { "background-image": `linear-gradient(${veil}, ${veil}), url("${url}")` });
	}
	for (const picture of pictures) {
		await work.rest();
		const url = getPictureUrl(picture);
		if (url && (await lookForInk(url, picture))) {
			setImportant(findBox(picture), { "background-color": ground });
		}
	}
	for (const { element, url, isBehindText, room } of backgrounds) {
		if (!isBehindText && room !== 0 && (await lookForInk(url, null))) {
			const picture = await loadImage(url);
			if (room === null) {
				const blank = createBlankSvgImageDataUri(picture.naturalWidth, picture.naturalHeight, ground);
				// Of the picture's size, it lies behind it wherever the book puts and repeats it.
				setImportant(element, { "background-image": `url("${url}"), url("${blank}")` });
			} else if (picture.naturalWidth <= room) {
				setImportant(element, drawShape(picture, ground));
			}
		}
	}
	for (const { element, url } of await work.run(findMarkers(root))) {
		if (await lookForInk(url, null)) {
			setImportant(element, { "list-style-image": "none", "list-style-type": "disc" });
		}
	}
}

/** Elements of SVG have no grounds, but the drawing has one. */
function findBox(picture: Element): HTMLElement {
	let box = picture;
	for (let node: Node | null = picture; isElement(node) && !isHtmlElement(node); node = parentOf(node)) {
		box = node;
	}
	return box as HTMLElement;
}

interface Picture {
	element: HTMLElement;
	url: string;
}

interface Background extends Picture {
	isBehindText: boolean;
	/** Beside the text, for a bullet or an icon. Null where there is no text. */
	room: number | null;
}

function* findBackgrounds(root: Element): StepwiseWork<Background[]> {
	const found: Background[] = [];
	for (const element of [root, ...findAll(root, "*")]) {
		const style = computedStyleOf(element);
		const url = readStyleUrl(style.backgroundImage);
		if (url && isHtmlElement(element)) {
			const hasText = isNonBlankText(textContentOf(element));
			const isPaper = style.backgroundRepeat === "repeat" || /cover|100%/.test(style.backgroundSize);
			const room = Math.max(0, readPixels(style.paddingLeft) - readPixels(style.backgroundPositionX));
			found.push({ element, url, isBehindText: hasText && isPaper, room: hasText ? room : null });
		}
		yield;
	}
	return found;
}

function* findMarkers(root: Element): StepwiseWork<Picture[]> {
	const found: Picture[] = [];
	for (const element of findAll(root, "li")) {
		const url = readStyleUrl(computedStyleOf(element).listStyleImage);
		if (url && isHtmlElement(element)) {
			found.push({ element, url });
		}
		yield;
	}
	return found;
}

/** The styles of a background in one colour. On a ground, a dot would look like four corners. */
function drawShape(picture: HTMLImageElement, colour: string): StyleValues {
	const { naturalWidth: width, naturalHeight: height } = picture;
	const canvas = Object.assign(document.createElement("canvas"), {
		width: width * sharpness,
		height: height * sharpness,
	});
	const context = canvas.getContext("2d");
	if (!context) {
		return {};
	}
	context.fillStyle = colour;
	context.drawImage(picture, 0, 0, canvas.width, canvas.height);
	context.globalCompositeOperation = "source-in";
	context.fillRect(0, 0, canvas.width, canvas.height);
	return {
		"background-image": `url("${canvas.toDataURL()}")`,
		"background-size": `${width}px ${height}px`,
	};
}

function readStyleUrl(value: string): string | undefined {
	return /^url\("([^"]+)"\)$/.exec(value)?.[1];
}
