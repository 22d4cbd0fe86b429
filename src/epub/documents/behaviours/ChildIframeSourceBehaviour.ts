import { getAttribute, removeAttribute, setAttribute } from "../../../core/dom/documentMembers.ts";
import { Logger } from "../../../core/logging/Logger.ts";
import { URL } from "../../../core/url/URL.ts";
import type { IElementBehaviour } from "./ElementBehaviourRegistry.ts";

export const iframeSourceAttribute = "data-lumestra-iframe-src";

const allowedSchemes: ReadonlySet<string> = new Set(["http:", "https:", "data:"]);

/** Loads a frame of the document only while the page is shown. */
export class ChildIframeSourceBehaviour implements IElementBehaviour {
	readonly #iframe: Element;

	constructor(iframe: Element) {
		this.#iframe = iframe;
	}

	show(): void {
		const src = getAttribute(this.#iframe, iframeSourceAttribute);
		if (!src) {
			return;
		}
		if (isForeign(src, this.#iframe.baseURI)) {
			setAttribute(this.#iframe, "src", src);
		} else {
			Logger.logWarning(`Skipped a frame that could reach into the reader: ${src}`);
		}
	}

	hide(): void {
		removeAttribute(this.#iframe, "src");
	}
}

/**
 * Whether the browser keeps the frame's scripts away from the reader page. A frame of the page's own origin, and
 * a script address in any disguise, would run beside the native bridge.
 */
function isForeign(src: string, base: string): boolean {
	const url = URL.parse(src, URL.parse(base) ?? undefined);
	return url !== null && allowedSchemes.has(url.protocol) && url.origin !== window.location.origin;
}
