import { getAttribute, textContentOf } from "../../../../core/dom/documentMembers.ts";

/** "12", "[Pg 12]", "xiv". A single letter may be an initial. */
const number = /^[^\p{L}\d]*(?:\p{L}{1,6}[^\p{L}\d]+)?(?:\d{1,5}|[ivxlcdm]{2,9})[^\p{L}\d]*$/iu;

/** Whether an element reads like the number of a printed page. */
export function isNumber(element: Element): boolean {
	return number.test(textContentOf(element)?.trim() || getAttribute(element, "title") || "");
}
