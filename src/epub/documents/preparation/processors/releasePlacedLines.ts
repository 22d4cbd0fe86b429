import { findAllInDocument, isHtmlElement, styleOf } from "../../../../core/dom/documentMembers.ts";

/** Books place some labels on a picture. */
const mostLabels = 20;

/**
 * Programs that turn PDFs into chapters place each line by itself on a sheet of paper. No page of another size can be cut
 * from that: the lines get back into the flow.
 */
export function releasePlacedLines(document: Document): void {
	const lines = findAllInDocument(document, "p[style*=absolute]").filter(isHtmlElement);
	if (lines.length > mostLabels && lines.length > findAllInDocument(document, "p").length / 2) {
		for (const line of lines) {
			styleOf(line).setProperty("position", "static");
			styleOf(line).setProperty("white-space", "normal");
		}
	}
}
