/*
 * Has a book spoken by a synthesizer and leaves the playing to the shared PlayerControls. start
 * runs in a fixed order: close the former timeline, register a synthesizer, have the new timeline
 * made, open it, seek, play. Progress notifications fill the progress text in the meantime.
 */
import type { LoadResponse } from "./BookHost.ts";
import { createHostSynthesizer } from "./createHostSynthesizer.ts";
import type { DevHost } from "./DevHost.ts";
import { type PlayerControls, type TimelineData, timelineId } from "./PlayerControls.ts";

/**
 * The search uses layer 2 and the marks use layer 1, so this number has to stay different from
 * both.
 */
const layerId = 3;

/** Reads the open book aloud from the shown page on, and marks the sentence and the word. */
export class ReadAloudControls {
	readonly #host: DevHost;
	readonly #player: PlayerControls;
	readonly #progress = document.getElementById("readAloudProgress") as HTMLElement;
	#hasLayer = false;
	#synthesizerId = 0;

	constructor(host: DevHost, player: PlayerControls) {
		this.#host = host;
		this.#player = player;
		host.listen(({ progress, type }) => {
			if (type === "IReaderPublicationSyncMediaTimelineCreateProgressNotification") {
				this.#progress.textContent = `${Math.round(Number(progress) * 100)} %`;
			}
		});
	}

	/** Making the timeline takes a while, in which the reader may turn pages: the position is asked for afterwards. */
	async start(
		{ publicationId, readerPublication }: LoadResponse,
		getReadingPosition: () => unknown,
	): Promise<void> {
		// Comes first because the new timeline takes the same id as the former one. It also
		// outdates a narration that is still being requested.
		this.#player.close();
		if (!this.#hasLayer) {
			// The layer is made once and serves all later runs.
			this.#hasLayer = true;
			this.#host.notify("VIEW", "IViewCreateAnnotationLayerNotification", { layerId });
			this.#host.notify("ANNOTATION_LAYER", "IAnnotationLayerSetLayerOptionsNotification", {
				layerId,
				layerOptions: { layerStyle: { "mix-blend-mode": "multiply" } },
			});
		}
		// The synthesizer and the timeline request have to name the same number, so it is raised
		// before both.
		this.#synthesizerId++;
		createHostSynthesizer(this.#host, this.#synthesizerId);
		// The progress text is cleared on failure too. The error still reaches the caller, and
		// nothing is opened.
		const { syncMediaTimelineData } = await this.#createTimeline(publicationId, readerPublication).finally(
			() => {
				this.#progress.textContent = "";
			},
		);
		// open resets the player's end flag, without which setPaused(false) could refuse to play.
		// The seek is awaited so that playing is requested after it.
		this.#player.open(syncMediaTimelineData);
		await this.#player.seekTo(getReadingPosition());
		this.#player.setPaused(false);
	}

	#createTimeline(
		publicationId: number,
		readerPublication: LoadResponse["readerPublication"],
	): Promise<{ syncMediaTimelineData: TimelineData }> {
		return this.#host.request<{ syncMediaTimelineData: TimelineData }>(
			"READER_PUBLICATION",
			"IReaderPublicationCreateTtsSyncMediaTimelineRequest",
			{
				annotationLayerId: layerId,
				contentTransformationOptions: { imageAltTextPrefix: "Picture:" },
				publicationId,
				readerDocumentIndexes: readerPublication.spine.map((_, index) => index),
				syncMediaTimelineId: timelineId,
				ttsRendererOptions: {
					segmentHighlightAnnotationOptions: { rangeStyle: { background: "#d6e6ff" } },
					wordHighlightAnnotationOptions: { rangeStyle: { background: "#9cc2ff" } },
					wordHighlightEnabled: true,
				},
				ttsSynthesizerId: this.#synthesizerId,
			},
		);
	}
}
