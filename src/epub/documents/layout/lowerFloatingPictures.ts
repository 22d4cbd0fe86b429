import {
	findAll,
	isText,
	offsetHeightOf,
	offsetWidthOf,
	textContentOf,
} from "../../../core/dom/documentMembers.ts";
import { isNonBlankText } from "../../../core/text/whitespace.ts";
import { nodeAfter } from "../geometry/nodeOrder.ts";
import { setImportant, viewOf } from "./elementStyles.ts";
import { findFloat } from "./findFloat.ts";

/** Of the page's height. The rest is for margins, a caption and a title. */
const maxHeight = 0.5;
/** Of the page's height. Lines of few words take more room than wide ones, and the caption has to stay on the page. */
const maxCaptionHeight = 0.25;

/** The text beside a picture that is higher than the page would come on the page after it. */
export function lowerFloatingPictures(root: Element): void {
	const pictures = findAll(root, "img, video") as HTMLElement[];
	if (pictures.length === 0) {
		// To read measures costs a layout.
		return;
	}
	const { innerHeight } = viewOf(root);
	const limit = innerHeight * maxHeight;
	const tall = pictures.flatMap((picture) => {
		const height = offsetHeightOf(picture);
		const float = height > limit ? findFloat(picture) : null;
		if (!float || !isBeforeText(float, root)) {
			return [];
		}
		const caption = (offsetHeightOf(float) - height) / (innerHeight * maxCaptionHeight);
		const share = Math.min(1, Math.max(limit / height, caption));
		return [{ picture, float, width: offsetWidthOf(float) * share }];
	});
	for (const { picture, float, width } of tall) {
		setImportant(float, { width: `${width}px`, "break-inside": "avoid" });
		setImportant(picture, { height: `${limit}px`, width: "auto" });
	}
}

/** Comics have pages that float, too. */
function isBeforeText(float: Element, root: Element): boolean {
	let next = nodeAfter(float, root);
	while (next && isText(next) && !isNonBlankText(next.data)) {
		next = nodeAfter(next, root);
	}
	return next !== null && isNonBlankText(textContentOf(next) ?? "");
}
