/*
 * Holds the last read-aloud target and whether playback runs, and passes both on through whichever
 * send function is connected. What is set while nothing is connected isn't lost: the next
 * connection gets it, the playing state first and then the target.
 */
import type { IMediaOverlayHighlighter, MediaOverlayTextTarget } from "../../contracts.ts";
import { getTargetElementId } from "../behaviours/mediaOverlayMarks.ts";
import { IFrameMessageType, type SendPageNotification } from "./iframeMessages.ts";

/** Has a scripted document mark what is read aloud. Each time it is loaded it is told anew. */
export class ScriptedSyncMediaProxy implements IMediaOverlayHighlighter {
	#send: SendPageNotification | null = null;
	#target: MediaOverlayTextTarget | null = null;
	#isPlaying = false;
	#isDestroyed = false;

	/** Null while the document isn't there. */
	setConnection(send: SendPageNotification | null): void {
		if (this.#isDestroyed) {
			return;
		}
		this.#send = send;
		if (this.#isPlaying) {
			this.#sendPlaying();
		}
		if (this.#target) {
			this.#sendTarget();
		}
	}

	setActiveSegment(target: MediaOverlayTextTarget | null): void {
		// Targets are compared by identity, so an equal one in a new object is sent again.
		if (!this.#isDestroyed && target !== this.#target) {
			this.#target = target;
			this.#sendTarget();
		}
	}

	setPaused(paused: boolean): void {
		this.#isPlaying = !paused;
		this.#sendPlaying();
	}

	/**
	 * With the flag set no later connection is accepted, so setPaused finds nothing to send
	 * through.
	 */
	destroy(): void {
		this.#isDestroyed = true;
		this.#send = null;
	}

	#sendPlaying(): void {
		this.#send?.({ type: IFrameMessageType.SYNC_MEDIA_PLAYING, playing: this.#isPlaying });
	}

	#sendTarget(): void {
		const elemId = getTargetElementId(this.#target);
		this.#send?.({ type: IFrameMessageType.SYNC_MEDIA_ACTIVE_ELEMENT, elemId });
	}
}
