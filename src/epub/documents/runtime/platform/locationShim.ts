import { elementById } from "../../../../core/dom/documentMembers.ts";
import { IFrameMessageType } from "../../scripted/iframeMessages.ts";
import type { HostChannel } from "../HostChannel.ts";

/** Serves scripts that name a part of the document by `location`. The page puts this function around it in their texts. */
export function installLocationShim(host: HostChannel): void {
	const goToPart = (link: string) => {
		showHash(link);
		// A script may also do so while the chapter loads, to which the reader has come back at another place.
		const { userActivation } = navigator as { userActivation?: { readonly isActive: boolean } };
		if (userActivation?.isActive !== false && elementById(document, link.slice(1))) {
			host.notify({ type: IFrameMessageType.NAVIGATION_INTENT, href: link });
		}
	};
	const partLocation = {
		set hash(name: unknown) {
			goToPart(`#${String(name).replace(/^#/, "")}`);
		},
		set href(url: unknown) {
			const link = String(url);
			if (link.startsWith("#")) {
				goToPart(link);
			} else {
				location.href = link;
			}
		},
	};
	Object.defineProperty(window, "lumestraLocation", {
		value: (target: unknown) => (target === location ? partLocation : target),
	});
}

/** Scripts change what they show by it. A new entry of the history would take the way back from the app. */
export function showHash(link: string): void {
	const { hash, href: oldURL } = location;
	// WebKit lets the address be written a hundred times in half a minute only, and many links are mere buttons.
	if (link !== (hash || "#")) {
		history.replaceState(history.state, "", link);
		if (location.hash !== hash) {
			window.dispatchEvent(new HashChangeEvent("hashchange", { oldURL, newURL: location.href }));
		}
	}
}
