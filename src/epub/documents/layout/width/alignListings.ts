import { findAll } from "../../../../core/dom/documentMembers.ts";
import { computedStyleOf, setImportant } from "../elementStyles.ts";

/** Books that justify their text mean sentences: in lines of code, once they are too long for the page, it tears the words apart. */
export function alignListings(root: Element): void {
	const listings = findAll(root, "pre") as HTMLElement[];
	for (const listing of listings.filter((element) => computedStyleOf(element).textAlign === "justify")) {
		setImportant(listing, { "text-align": "start" });
	}
}
