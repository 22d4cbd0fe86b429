import { bodyOf } from "../../../core/dom/documentMembers.ts";
import { IFrameMessageType } from "../scripted/iframeMessages.ts";
import type { HostChannel } from "./HostChannel.ts";

/** Tells once that scripts put something into the body or took something out: positions are no longer the book's. */
export function reportContentChange(host: HostChannel): void {
	const body = bodyOf(document);
	if (!body) {
		return;
	}
	const observer = new MutationObserver((records) => {
		if (records.some(({ addedNodes, removedNodes }) => addedNodes.length + removedNodes.length > 0)) {
			observer.disconnect();
			host.notify({ type: IFrameMessageType.DOCUMENT_CHANGED });
		}
	});
	observer.observe(body, { childList: true, subtree: true });
}
