import { IFrameMessageType, type InitMessage } from "../../scripted/iframeMessages.ts";
import type { HostChannel } from "../HostChannel.ts";
import { overrideMethod, overrideProperty } from "./memberOverride.ts";

/** Lets scripts see the screen as sharp as the page is enlarged, and turns new windows into wishes of the reader. */
export function installWindowShim(host: HostChannel, { baseUrl, scaleFactor }: InitMessage): void {
	// From the frame's own address no relative one leads anywhere.
	Object.defineProperty(document, "baseURI", { value: baseUrl });
	overrideProperty(window, "devicePixelRatio", {
		get: (target, platform) => platform.get(target) * scaleFactor,
	});
	overrideMethod(window, "open", (_target, [url]) => {
		const href = String(url ?? "");
		if (href) {
			host.notify({ type: IFrameMessageType.NAVIGATION_INTENT, href });
		}
	});
}
