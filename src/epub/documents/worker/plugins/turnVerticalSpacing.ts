import type { CssDeclaration } from "../cssRules.ts";
import { parseWords } from "../cssValues.ts";
import { DocumentStyles } from "../DocumentStyles.ts";
import type { StylesheetPlugin } from "../StylesheetPlugin.ts";

const writingMode = /^(?:-\w+-)?writing-mode$/;
const rootSelector = /^(?:(?:html|body|:root|\*)(?![\w-])|\.)[^\s>+~]*$/i;
const className = /\.([^\s.:#[]+)/g;
/** Lines beside the text are borders, in many books. */
const spacing = /^(margin|padding|border)(?:-(top|right|bottom|left))?(-(?:width|style|color))?$/;
const sides = ["top", "right", "bottom", "left"] as const;
type Side = (typeof sides)[number];

type VerticalMode = "vertical-rl" | "vertical-lr";
/** For each side, in the order of `sides`, the one that takes its place when the lines lie down. */
const turns: Record<VerticalMode, readonly Side[]> = {
	"vertical-rl": ["right", "bottom", "left", "top"],
	"vertical-lr": ["left", "bottom", "right", "top"],
};

/**
 * Books in vertical writing are shown in horizontal lines. What they leave free beside their columns then belongs
 * above and below the lines, or it takes half of each page.
 */
export const turnVerticalSpacing: StylesheetPlugin<"turnVerticalSpacing"> = (
	{ stylesheets, attributes },
	{ rootClasses },
) => {
	// What the reader added is made for horizontal lines.
	const styles = new DocumentStyles("", stylesheets, attributes);
	const mode = findRootWritingMode(styles, new Set(rootClasses));
	if (!mode) {
		return;
	}
	const turn = turns[mode];
	styles.forEachBlock(({ declarations }) => {
		for (const declaration of declarations) {
			const [, property, side, part = ""] = spacing.exec(declaration.name) ?? [];
			const isFree = property !== "border";
			if (side) {
				const newSide = sides[turn.indexOf(side as Side)] as Side;
				declaration.name = `${property}-${newSide}${part}`;
				declaration.value =
					isFree && newSide === "bottom" ? limitBelow(declaration.value) : declaration.value;
			} else if (property && (isFree || part)) {
				declaration.value = turnShorthand(declaration, turn);
			}
		}
	});
};

function findRootWritingMode(styles: DocumentStyles, rootClasses: ReadonlySet<string>): VerticalMode | null {
	let mode: VerticalMode | null = null;
	styles.forEachRule((rule) => {
		if (rule.kind !== "style") {
			return;
		}
		for (const { name, value } of rule.declarations) {
			if (
				writingMode.test(name) &&
				rule.selector.split(",").some((part) => isRoot(part.trim(), rootClasses))
			) {
				const isVertical = /^(?:vertical|sideways|tb)/i.test(value);
				mode = isVertical ? (/lr/i.test(value) ? "vertical-lr" : "vertical-rl") : null;
			}
		}
	});
	return mode;
}

function isRoot(selector: string, rootClasses: ReadonlySet<string>): boolean {
	return (
		rootSelector.test(selector) &&
		[...selector.matchAll(className)].every(([, name = ""]) => rootClasses.has(name))
	);
}

function turnShorthand({ value }: CssDeclaration, turn: readonly Side[]): string {
	const words = parseWords(value).map(({ start, end }) => value.slice(start, end));
	const [top = value, right = top, bottom = top, left = right] = words;
	const values = { top, right, bottom, left };
	if (words.length < 2) {
		return value;
	}
	const [newTop, newRight, newBottom, newLeft] = turn.map((side) => values[side]) as [
		string,
		string,
		string,
		string,
	];
	return `${newTop} ${newRight} ${limitBelow(newBottom)} ${newLeft}`;
}

/** What is free below a chapter is missing on each of its pages, so that half a screen of it is too much. */
function limitBelow(value: string): string {
	return /^[\d.]+[a-z%]+$/i.test(value) ? `min(${value}, 2em)` : value;
}
