import { getOrCreate } from "../../../core/collections/getOrCreate.ts";
import {
	attributeNamesOf,
	findAll,
	firstChildOf,
	getAttribute,
	isHtmlElement,
	isText,
	localNameOf,
	nextSiblingOf,
	parentOf,
	setAttribute,
} from "../../../core/dom/documentMembers.ts";
import { chapterLimits } from "../preparation/limits/chapterLimits.ts";

/** What elements cost beside their text. */
const lettersInElement = 10;
/**
 * Frames and players hold documents of their own, browsers count all quotes of a document anew for each, and measure cells
 * before they lay them out.
 */
const extraLetters = new Map([
	["audio", 500],
	["iframe", 500],
	["video", 500],
	["q", 50],
	["td", 10],
	["th", 10],
]);

/**
 * Each other size, weight or language of letters takes a font of its own, and WebKit up to two milliseconds to find one on
 * the device. Books have some dozens, and formulas two hundred.
 */
const usualLooks = 250;
/** Of classes inside others, which may multiply their sizes. Most don't. */
const usualNestedLooks = 500;
const lettersInLook = 1000;
const fontAttributes = new Set(["lang", "mathsize", "style", "xml:lang"]);
const fontStyles = /(?:font|zoom|locale|--)[^;]*/gi;
const plainFont = "font: inherit !important; zoom: 1 !important; -webkit-locale: inherit !important";

/** A browser lays out so much in half a second. */
export const longestIndivisible = 300_000;
/** What stands in a page as one thing, however long it is, or not at all. */
const wholeElements = /^(?:button|ruby|script|select|style|textarea)$/;

/**
 * What it costs to lay out the element and each one inside it, in letters. One walk takes less time than to read the text
 * of a long chapter as a whole.
 */
export function measureElements(root: Element): Map<Node, number> {
	const lengths = new Map<Node, number>();
	const elements = [root, ...findAll(root, "*")];
	const unusual = limitLooks(elements);
	for (const element of elements.reverse()) {
		let length = lettersInElement + (extraLetters.get(localNameOf(element)) ?? 0);
		length += unusual.has(element) ? lettersInLook : 0;
		for (let child = firstChildOf(element); child; child = nextSiblingOf(child)) {
			length += isText(child) ? child.length : (lengths.get(child) ?? 0);
		}
		lengths.set(element, length);
	}
	return lengths;
}

/**
 * Finds the first element of each look beyond the usual ones. Sizes count from those around them, so that the same one inside
 * another is a new look. Where there are far too many, elements look like what is around them.
 */
function limitLooks(elements: readonly Element[]): ReadonlySet<Element> {
	const unusual = new Set<Element>();
	const classes = new Set<string>();
	const fonts = new Map<string, number>();
	const fontsOfElements = new Map<Node | null, number>();
	const nestedLooks = new Map<string, number>();
	const nestedLooksOfElements = new Map<Node | null, number>();
	for (const element of elements) {
		const usedLooks = classes.size + fonts.size;
		const outerFont = fontsOfElements.get(parentOf(element)) ?? 0;
		const ownFont = readFont(element);
		const key = `${outerFont} ${ownFont}`;
		let font = ownFont ? fonts.get(key) : outerFont;
		if (font === undefined && fonts.size >= chapterLimits.fontsInAttributes) {
			setAttribute(element, "style", `${getAttribute(element, "style") ?? ""};${plainFont}`);
			font = outerFont;
		} else if (font === undefined) {
			font = fonts.size + 1;
			fonts.set(key, font);
		}
		if (font > 0) {
			fontsOfElements.set(element, font);
		}
		const ownClass = getAttribute(element, "class") ?? "";
		classes.add(ownClass);
		const usedNestedLooks = nestedLooks.size;
		const outerLook = nestedLooksOfElements.get(parentOf(element)) ?? 0;
		const look = ownClass
			? getOrCreate(nestedLooks, `${outerLook} ${ownClass}`, () => usedNestedLooks + 1)
			: outerLook;
		if (look > 0) {
			nestedLooksOfElements.set(element, look);
		}
		if (
			(usedLooks >= usualLooks && classes.size + fonts.size > usedLooks) ||
			(usedNestedLooks >= usualNestedLooks && nestedLooks.size > usedNestedLooks)
		) {
			unusual.add(element);
		}
	}
	return unusual;
}

/** What the element's own attributes say of it, apart from classes. */
function readFont(element: Element): string {
	let font = "";
	for (const name of attributeNamesOf(element)) {
		if (fontAttributes.has(name)) {
			const value = getAttribute(element, name) ?? "";
			font += name === "style" ? (value.match(fontStyles) ?? []).join() : value;
		}
	}
	return font;
}

/** Whether it has to be laid out bit by bit, even if that is no use for what is shorter. */
export function isTooLongForOneLayout(element: Element, length: number): boolean {
	return length > longestIndivisible && isDivisible(element);
}

/** Whether what it holds can be laid out bit by bit. */
export function isDivisible(element: Node): element is HTMLElement {
	return isHtmlElement(element) && !wholeElements.test(localNameOf(element));
}

/** Those longer than that, from front to back. */
export function findLongElements(lengths: ReadonlyMap<Node, number>, length: number): HTMLElement[] {
	return Array.from(lengths)
		.filter(([, measured]) => measured > length)
		.map(([element]) => element)
		.filter(isDivisible)
		.reverse();
}
