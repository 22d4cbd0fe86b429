import { createHtmlElement, insertNode, removeNode, rootOf, styleOf } from "../dom/documentMembers.ts";

/** By how much the web view enlarges all text: Android does as the system's settings say, unless the app sets `textZoom`. */
export interface TextZoom {
	/** Computed font sizes hold it, and one that is written down again would be enlarged twice. */
	readonly letters: number;
	/** Of lengths in em: some web views enlarge them with the letters, and some don't. */
	readonly ems: number;
}

let textZoom: TextZoom | null = null;

export function getTextZoom(): TextZoom {
	textZoom ??= measureTextZoom();
	return textZoom;
}

function measureTextZoom(): TextZoom {
	const probe = createHtmlElement(document, "span");
	// Without a box it costs no layout.
	styleOf(probe).cssText = "display: none !important; font-size: 100px !important; width: 1em !important";
	const root = rootOf(document);
	if (root) {
		insertNode(root, probe, null);
	}
	const { fontSize, width } = getComputedStyle(probe);
	const readZoom = (length: string) => Number.parseFloat(length) / 100 || 1;
	const zoom = { letters: readZoom(fontSize), ems: readZoom(width) };
	removeNode(probe);
	return zoom;
}
