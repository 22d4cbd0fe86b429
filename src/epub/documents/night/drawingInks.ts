import { findAll, getAttribute, localNameOf } from "../../../core/dom/documentMembers.ts";
import { parseCssColor } from "../css/CssColor.ts";

export const inkNames = ["fill", "stroke"] as const;
/** Of 255: what is darker can't be seen on a dark page. */
const darkest = 64;
const lightest = 192;

interface Ink {
	part: Element;
	name: string;
	shade: "dark" | "light" | null;
}

/** The colours in the attributes of an inline drawing. */
export function findInks(drawing: Element): Ink[] {
	return [drawing, ...findAll(drawing, "[fill], [stroke]")].flatMap((part) =>
		inkNames.map((name) => ({ part, name, shade: readShade(getAttribute(part, name)) })),
	);
}

export function holdsPicture(drawing: Element): boolean {
	return findAll(drawing, "*").some((part) => localNameOf(part) === "image");
}

/** Null for what is no colour, or neither. */
export function readShade(value: string | null): Ink["shade"] {
	const brightness = (value ? parseCssColor(value) : null)?.getBrightness();
	if (brightness === undefined) {
		return null;
	}
	return brightness < darkest ? "dark" : brightness > lightest ? "light" : null;
}
