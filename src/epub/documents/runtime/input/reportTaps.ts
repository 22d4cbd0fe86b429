import { IFrameMessageType } from "../../scripted/iframeMessages.ts";
import type { HostChannel } from "../HostChannel.ts";

/**
 * Tells of the reader's taps and keys in a way that the book's scripts can't copy: they don't know the key, and no event of
 * theirs is trusted. So this stands apart from the other listeners, whose parts they can get hold of.
 */
export function reportTaps(host: HostChannel, inputKey: string): void {
	for (const type of ["pointerup", "keydown", "click"]) {
		window.addEventListener(
			type,
			(event) => {
				if (event.isTrusted && !(event as KeyboardEvent).repeat) {
					host.notify({ type: IFrameMessageType.TAP, inputKey, isClick: type === "click" });
				}
			},
			true,
		);
	}
}
