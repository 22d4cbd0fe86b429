import { findAll, getAttribute, removeAttribute } from "../../../core/dom/documentMembers.ts";
import type { IRemoteResourcePolicy } from "../../contracts.ts";
import { iframeSourceAttribute } from "../behaviours/ChildIframeSourceBehaviour.ts";
import { findChildFrameAddress } from "../childFrames.ts";
import type { IProcessedDocument } from "../preparation/IProcessedDocument.ts";

/** Else the reader's script in the document fills them, and browsers connect to a server before a policy stops the frame. */
export function emptyRefusedFrames(document: IProcessedDocument, remotePolicy: IRemoteResourcePolicy): void {
	const documentUrl = document.getContentUrl().href;
	for (const iframe of findAll(document.getRootElement(), `iframe[${iframeSourceAttribute}]`)) {
		const src = getAttribute(iframe, iframeSourceAttribute) ?? "";
		if (findChildFrameAddress(src, documentUrl, location.origin, remotePolicy) === null) {
			removeAttribute(iframe, iframeSourceAttribute);
		}
	}
}
