/*
 * Creates and destroys the runtimes that highlight narrated text, and names the kind of media
 * object reference they handle. The renderer holds no state, so one instance can serve several
 * timelines.
 */
import { PublicationType } from "../../../core/publication/enumerations.ts";
import { SyncMediaObjectRefType } from "../../../core/readingsystem/syncMediaEnumerations.ts";
import type {
	ISyncMediaObjectRenderer,
	ISyncMediaObjectRendererRuntime,
	ISyncMediaObjectRendererRuntimeCallbacks,
	ISyncMediaTimeline,
	SyncMediaObjectRendererOptions,
} from "../../../engine/contracts/timelines.ts";
import {
	EpubFormatAdapterError,
	EpubFormatAdapterErrorType,
} from "../../documents/EpubFormatAdapterError.ts";
import { EpubMediaOverlayTextRuntime } from "./EpubMediaOverlayTextRuntime.ts";

/** Lights up what a media overlay reads. */
export class EpubMediaOverlayTextRenderer implements ISyncMediaObjectRenderer {
	/** Throws for a timeline of another format. */
	createRuntime(
		timeline: ISyncMediaTimeline,
		callbacks: ISyncMediaObjectRendererRuntimeCallbacks,
		options: SyncMediaObjectRendererOptions,
	): EpubMediaOverlayTextRuntime {
		// Checked before the runtime is created, because its constructor casts the spine to EPUB
		// reader documents without a test of its own.
		const type = timeline.getReaderPublication().getSourcePublication().getType();
		if (type !== PublicationType.EPUB) {
			throw new EpubFormatAdapterError(
				EpubFormatAdapterErrorType.MEDIA_OVERLAY_RENDERER_ERROR,
				`Incompatible ReaderPublication, expected ${PublicationType.EPUB}, actual: ${type}`,
			);
		}
		return new EpubMediaOverlayTextRuntime(timeline, callbacks, options);
	}

	destroyRuntime(runtime: ISyncMediaObjectRendererRuntime): void {
		// Runtimes of other renderers are passed over without an error. For its own, destroy
		// clears the highlights and makes pending seeks void.
		if (runtime instanceof EpubMediaOverlayTextRuntime) {
			runtime.destroy();
		}
	}

	getSupportedMediaObjectRefType(): SyncMediaObjectRefType {
		return SyncMediaObjectRefType.EPUB_MEDIA_OVERLAY_TEXT;
	}
}
