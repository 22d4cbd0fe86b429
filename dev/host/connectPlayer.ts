import type { BookHost, LoadResponse } from "./BookHost.ts";
import { connectVoice } from "./connectVoice.ts";
import type { DevHost } from "./DevHost.ts";
import { element, tell } from "./page.ts";

type Timeline = { syncMediaTimelineData: { approximateDurationMs: number; segments: unknown[] } };
type PlayerEvent = {
	event: Record<"approximateElapsedTimeMs" | "newDurationMs" | "oldDurationMs" | "segmentIndex", number>;
};

const playerId = 1;
const ttsSynthesizerId = 1;
const annotationLayerId = 3;
const highlight = (background: string) => ({ rangeStyle: { background } });

/** Plays a book's own narration, or reads it aloud, and shows where the player is. */
export function connectPlayer(host: DevHost) {
	const { player, publication, view } = host;
	const slider = element<HTMLInputElement>("playerTime");
	let isPaused = true;
	/** Sent with each play and pause: events with an older number are out of date. */
	let pausedStateCounter = 0;
	/** Made at its first use: a book that is read silently has no sentence marked. */
	let hasPlayer = false;
	let numberOfSegments = 0;
	/** Behind the last sentence a player that isn't paused turns silent pages. */
	let isAtEnd = false;
	/** Another one for each timeline, so that one that comes too late is known. */
	let timelineId = 0;
	connectVoice(host, ttsSynthesizerId);
	view.notify("CreateAnnotationLayer", { layerId: annotationLayerId });

	const notify = (action: string, fields?: object) => {
		if (!hasPlayer) {
			hasPlayer = true;
			host.engine.notify("CreateSyncMediaPlayer", { options: {}, playerId, syncMediaTimelineId: timelineId });
			view.notify("SetSyncMediaPlayer", { playerId });
			setSound();
		}
		player.notify(action, { playerId, ...fields });
	};
	const setSound = () => {
		if (hasPlayer) {
			notify("SetPlaybackRate", { playbackRate: Number(element<HTMLSelectElement>("speed").value) });
			notify("SetVolume", { volume: Number(element<HTMLInputElement>("volume").value) });
		}
	};
	const tellState = (text: string) => element("playerState").replaceChildren(text);
	const showPaused = (paused: boolean) => {
		isPaused = paused;
		element("play").title = paused ? "Play" : "Pause";
	};
	const setPaused = (paused: boolean) => {
		if (isAtEnd && !paused) {
			tellState("Nothing to play from here on");
		} else {
			showPaused(paused);
			notify(paused ? "Pause" : "Play", { pausedStateCounter: ++pausedStateCounter });
		}
	};
	element("play").onclick = () => setPaused(!isPaused);
	element("previousSentence").onclick = () => notify("SeekToPreviousSegment");
	element("nextSentence").onclick = () => notify("SeekToNextSegment");
	element("speed").onchange = element("volume").oninput = setSound;
	slider.oninput = () =>
		notify("SeekToApproximateElapsedTime", { approximateElapsedTimeMs: slider.valueAsNumber });

	player.on("Ready", () => tellState(""));
	player.on("Waiting", () => tellState("Waiting"));
	player.on("Error", () => tellState("This sound can't be played"));
	for (const event of ["PlayEvent", "PausedEvent"]) {
		player.on(event, (news: { pausedStateCounter: number }) => {
			if (news.pausedStateCounter === pausedStateCounter) {
				showPaused(event === "PausedEvent");
			}
		});
	}
	player.on("TimelinePositionChanged", ({ event }: PlayerEvent) => {
		slider.valueAsNumber = event.approximateElapsedTimeMs;
	});
	player.on("SegmentDurationChanged", ({ event: { newDurationMs, oldDurationMs } }: PlayerEvent) => {
		slider.max = String(Number(slider.max) + newDurationMs - oldDurationMs);
	});
	player.on("SegmentActive", ({ event }: PlayerEvent) => {
		isAtEnd = event.segmentIndex === numberOfSegments;
		if (isAtEnd && !isPaused) {
			setPaused(true);
		}
	});

	/** To be called before the book is closed. */
	const close = () => {
		element("player").hidden = true;
		if (hasPlayer) {
			hasPlayer = false;
			host.engine.notify("DestroySyncMediaPlayer", { playerId });
		}
		publication.notify("DestroySyncMediaTimeline", { syncMediaTimelineId: timelineId++ });
	};
	/** Makes a timeline of sentences, and offers to play it. */
	const open = async (request: string, fields: object) => {
		close();
		const syncMediaTimelineId = timelineId;
		const answer = await publication.request<Timeline>(request, { syncMediaTimelineId, ...fields });
		if (syncMediaTimelineId === timelineId) {
			const { approximateDurationMs, segments } = answer.syncMediaTimelineData;
			numberOfSegments = segments.length;
			isAtEnd = false;
			slider.max = String(approximateDurationMs);
			slider.value = "0";
			showPaused(true);
			element("player").hidden = false;
		}
	};
	/** Offers the narration that the book brings along, if any. */
	const openNarration = async ({ publicationId, readerPublication }: LoadResponse) => {
		const readerDocumentIndexes = readerPublication.spine.flatMap(({ availableSyncMediaFormats }, index) =>
			availableSyncMediaFormats?.includes("EPUB_MEDIA_OVERLAY") ? [index] : [],
		);
		if (readerDocumentIndexes.length > 0) {
			const options = { defaultAudioRendererOptions: {} };
			await open("CreateEpubSyncMediaTimeline", { ...options, publicationId, readerDocumentIndexes });
		}
	};
	/** From the shown page on, with a mark on the sentence and the word. */
	const readAloud = async (book: BookHost) => {
		tell("Getting ready to read");
		await open("CreateTtsSyncMediaTimeline", {
			annotationLayerId,
			contentTransformationOptions: { imageAltTextPrefix: "Picture:" },
			publicationId: book.publicationId,
			readerDocumentIndexes: book.documents.map(({ readerDocumentIndex }) => readerDocumentIndex),
			ttsRendererOptions: {
				segmentHighlightAnnotationOptions: highlight("rgba(60, 130, 255, 0.2)"),
				wordHighlightAnnotationOptions: highlight("rgba(60, 130, 255, 0.3)"),
				wordHighlightEnabled: true,
			},
			ttsSynthesizerId,
		});
		// Making the timeline takes a while, in which the reader may turn pages.
		const place = { locator: book.viewData.readingPosition, timelineId };
		const { timelinePositionData } = await player.request("FetchTimelinePosition", place);
		notify("SeekToTimelinePosition", { timelinePositionData });
		setPaused(false);
	};
	return { close, openNarration, readAloud };
}
