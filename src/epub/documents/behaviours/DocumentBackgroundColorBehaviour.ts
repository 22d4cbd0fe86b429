import { rootOf, windowOf } from "../../../core/dom/documentMembers.ts";
import { parseCssColor } from "../css/CssColor.ts";
import { contentRootOf } from "../dom/domPositions.ts";
import type { IElementBehaviour } from "./ElementBehaviourRegistry.ts";

/** Tells what colour the document stands on, so that the page around it gets the same. */
export class DocumentBackgroundColorBehaviour implements IElementBehaviour {
	readonly #document: Document;
	readonly #report: (color: string) => void;
	readonly #defaultColor: string;

	/** The default is for documents that have no colour of their own. */
	constructor(document: Document, report: (color: string) => void, defaultColor = "#fff") {
		this.#document = document;
		this.#report = report;
		this.#defaultColor = defaultColor;
	}

	attach(): void {
		const frameWindow = windowOf(this.#document);
		if (!frameWindow) {
			return;
		}
		for (const element of [rootOf(this.#document), contentRootOf(this.#document)]) {
			const color = element && parseCssColor(frameWindow.getComputedStyle(element).backgroundColor);
			if (color) {
				this.#report(color.toString());
				return;
			}
		}
		this.#report(this.#defaultColor);
	}
}
