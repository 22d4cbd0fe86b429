import { MediaType } from "../../../core/io/MediaType.ts";
import { MediaSourceStreamController } from "./MediaSourceStreamController.ts";
import type { Mp3StreamDescriptor } from "./Mp3StreamDescriptor.ts";

/** Feeds a media source with an MP3 file while an element has it open. */
export class MediaSourceAttachment {
	readonly #element: HTMLMediaElement;
	readonly #mediaSource: MediaSource;
	readonly #descriptor: Mp3StreamDescriptor;
	#sourceBuffer: SourceBuffer | null = null;
	#controller: MediaSourceStreamController | null = null;

	constructor(element: HTMLMediaElement, mediaSource: MediaSource, descriptor: Mp3StreamDescriptor) {
		this.#element = element;
		this.#mediaSource = mediaSource;
		this.#descriptor = descriptor;
		if ("streaming" in mediaSource) {
			// A managed source doesn't open while its sound might be sent to another device.
			element.disableRemotePlayback = true;
		}
		mediaSource.addEventListener("sourceopen", this.#attach);
		mediaSource.addEventListener("sourceclose", this.#detach);
	}

	destroy(): void {
		this.#mediaSource.removeEventListener("sourceopen", this.#attach);
		this.#mediaSource.removeEventListener("sourceclose", this.#detach);
		this.#detach();
	}

	/** An ended source opens again when audio is removed from it. */
	readonly #attach = () => {
		if (this.#sourceBuffer) {
			return;
		}
		this.#mediaSource.duration = this.#descriptor.getDurationMs() / 1000;
		this.#sourceBuffer = this.#mediaSource.addSourceBuffer(MediaType.AUDIO_MPEG);
		this.#controller = new MediaSourceStreamController(
			this.#element,
			this.#mediaSource,
			this.#sourceBuffer,
			this.#descriptor,
		);
	};

	readonly #detach = () => {
		this.#controller?.destroy();
		this.#controller = null;
		if (this.#sourceBuffer && this.#mediaSource.sourceBuffers.length > 0) {
			this.#mediaSource.removeSourceBuffer(this.#sourceBuffer);
		}
		this.#sourceBuffer = null;
	};
}
