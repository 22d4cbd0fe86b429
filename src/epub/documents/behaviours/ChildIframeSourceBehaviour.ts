/*
 * Decides once, on construction, which address a frame may load, then sets it on show and takes it
 * away on hide. A refused address stays null, and showing then leaves the frame untouched.
 */
import { getAttribute, removeAttribute, setAttribute } from "../../../core/dom/documentMembers.ts";
import { Logger } from "../../../core/logging/Logger.ts";
import type { IRemoteResourcePolicy } from "../../contracts.ts";
import { childFrameRights, findChildFrameAddress } from "../childFrames.ts";
import type { IElementBehaviour } from "./ElementBehaviourRegistry.ts";

export const iframeSourceAttribute = "data-lumestra-iframe-src";

/** Loads a frame of the document only while the page is shown. */
export class ChildIframeSourceBehaviour implements IElementBehaviour {
	readonly #iframe: Element;
	readonly #address: string | null;

	constructor(iframe: Element, remotePolicy: IRemoteResourcePolicy) {
		this.#iframe = iframe;
		const src = getAttribute(iframe, iframeSourceAttribute) ?? "";
		this.#address = findChildFrameAddress(src, iframe.baseURI, window.location.origin, remotePolicy);
		if (src && this.#address === null) {
			Logger.logWarning(`Left a frame empty that may not load ${src.slice(0, 200)}`);
		}
	}

	show(): void {
		if (this.#address !== null) {
			// Comes before the address, because sandbox flags take effect when the frame
			// navigates; set afterwards, they would not bind the document already loading.
			setAttribute(this.#iframe, "sandbox", childFrameRights.join(" "));
			setAttribute(this.#iframe, "src", this.#address);
		}
	}

	hide(): void {
		removeAttribute(this.#iframe, "src");
	}
}
