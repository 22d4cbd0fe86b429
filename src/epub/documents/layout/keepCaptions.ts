import {
	findAll,
	localNameOf,
	nextElementSiblingOf,
	previousElementSiblingOf,
	textContentOf,
} from "../../../core/dom/documentMembers.ts";
import { setImportant } from "./elementStyles.ts";

/** Few books have figures as elements, but most name the class of a caption so. */
const captions =
	'p[class*="caption" i], p[class*="legend" i], div[class*="caption" i], div[class*="legend" i]';
const pictures = "img, svg, video";

/** A caption belongs on the page of its picture, below or above it, and those of a table, like its head, on that of its first rows. */
export function keepCaptions(root: Element): void {
	for (const head of findAll(root, "caption, thead") as HTMLElement[]) {
		setImportant(head, { "break-after": "avoid" });
	}
	for (const caption of findAll(root, captions) as HTMLElement[]) {
		const previous = previousElementSiblingOf(caption);
		const upper = isPicture(previous) ? previous : isPicture(nextElementSiblingOf(caption)) ? caption : null;
		if (upper) {
			setImportant(upper as HTMLElement, { "break-after": "avoid" });
		}
	}
}

function isPicture(element: Element | null): boolean {
	return (
		element !== null &&
		textContentOf(element)?.trim() === "" &&
		(pictures.split(", ").includes(localNameOf(element)) || findAll(element, pictures).length > 0)
	);
}
