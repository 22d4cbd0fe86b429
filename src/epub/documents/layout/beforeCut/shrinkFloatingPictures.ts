import {
	findAll,
	isText,
	offsetHeightOf,
	offsetWidthOf,
	textContentOf,
} from "../../../../core/dom/documentMembers.ts";
import { isNonBlankText } from "../../../../core/text/whitespace.ts";
import { nodeAfter } from "../../geometry/nodeOrder.ts";
import { setImportant, viewOf } from "../elementStyles.ts";
import { findFloat } from "../pictures/findFloat.ts";

/** The highest floating picture, as a part of the page's height. The rest is for margins, a caption and a title. */
const maxHeight = 0.5;
/** The highest caption of one, as a part of the page's height. Lines of few words take more room than wide ones, and the caption has to stay on the page. */
const maxCaptionHeight = 0.25;

/** The text beside a picture that is higher than the page would come on the page after it. */
export function shrinkFloatingPictures(root: Element): void {
	const pictures = findAll(root, "img, video") as HTMLElement[];
	if (pictures.length === 0) {
		// To read measures costs a layout.
		return;
	}
	const { innerHeight } = viewOf(root);
	const limit = innerHeight * maxHeight;
	const tall = pictures.flatMap((picture) => {
		const float = findHighFloat(picture, root);
		if (!float) {
			return [];
		}
		const height = offsetHeightOf(picture);
		const caption = (offsetHeightOf(float) - height) / (innerHeight * maxCaptionHeight);
		const share = Math.min(1, Math.max(limit / height, caption));
		return [{ picture, float, width: offsetWidthOf(float) * share }];
	});
	for (const { picture, float, width } of tall) {
		setImportant(float, { width: `${width}px`, "break-inside": "avoid" });
		setImportant(picture, { height: `${limit}px`, width: "auto" });
	}
}

/** What floats of a picture that is too high to have text beside it. */
export function findHighFloat(picture: HTMLElement, root: Element): HTMLElement | null {
	const float = offsetHeightOf(picture) > viewOf(root).innerHeight * maxHeight ? findFloat(picture) : null;
	return float && isBeforeText(float, root) ? float : null;
}

/** Comics have pages that float, too. */
function isBeforeText(float: Element, root: Element): boolean {
	let next = nodeAfter(float, root);
	while (next && isText(next) && !isNonBlankText(next.data)) {
		next = nodeAfter(next, root);
	}
	return next !== null && isNonBlankText(textContentOf(next) ?? "");
}
