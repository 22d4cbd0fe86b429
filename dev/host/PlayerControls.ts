/*
 * Ties the play button, the seek slider and the sound settings of the page to one sync media
 * player, which is driven by notifications through the host. Timeline data reaches open from
 * openNarration or from a caller that made its own timeline. That only prepares the panel: the
 * player is created by the first command that goes through #notify. Events come back through
 * host.listen to #handleEvent, which updates the slider, the button and the state text. Since the
 * ids of player and timeline are fixed, close has to run before another timeline is made.
 */
import type { LoadResponse } from "./BookHost.ts";
import type { DevHost } from "./DevHost.ts";

export interface TimelineData {
	approximateDurationMs: number;
	segments: unknown[];
}

const playerId = 1;
export const timelineId = 1;

const control = <T extends HTMLElement>(id: string) => document.getElementById(id) as T;

/** Plays the narration of a book, and shows where it is. */
export class PlayerControls {
	readonly #host: DevHost;
	readonly #panel = control("player");
	readonly #playButton = control<HTMLButtonElement>("play");
	readonly #slider = control<HTMLInputElement>("playerTime");
	readonly #speed = control<HTMLSelectElement>("speed");
	readonly #volume = control<HTMLInputElement>("volume");
	readonly #state = control("playerState");
	#paused = true;
	/** Sent with each play and pause: events with an older number are out of date. */
	#pausedStateCounter = 0;
	#isOpen = false;
	/** Made at its first use: a book that is read silently has no sentence marked. */
	#hasPlayer = false;
	#numberOfSegments = 0;
	/** Behind the last sentence a player that isn't paused turns silent pages. */
	#isAtEnd = false;
	/** Of the books opened so far, only the last one gets its narration. */
	#books = 0;

	constructor(host: DevHost) {
		this.#host = host;
		this.#playButton.onclick = () => this.setPaused(!this.#paused);
		control("previousSentence").onclick = () => this.#notify("SeekToPreviousSegment");
		control("nextSentence").onclick = () => this.#notify("SeekToNextSegment");
		this.#slider.oninput = () =>
			this.#notify("SeekToApproximateElapsedTime", { approximateElapsedTimeMs: Number(this.#slider.value) });
		// Without a player nothing is sent, as #notify would create one. The choice isn't lost:
		// #createPlayer reads both controls.
		this.#speed.onchange = () => this.#hasPlayer && this.#setSpeed();
		this.#volume.oninput = () => this.#hasPlayer && this.#setVolume();
		host.listen((notification) => {
			if (notification.playerId === playerId) {
				this.#handleEvent(notification);
			}
		});
	}

	/** Offers the narration that the book brings along, if any. */
	async openNarration({ publicationId, readerPublication }: LoadResponse): Promise<void> {
		// Maps each document to its index or to nothing: if only the second and third have a media
		// overlay, the result is [1, 2].
		const readerDocumentIndexes = readerPublication.spine.flatMap(({ availableSyncMediaFormats }, index) =>
			availableSyncMediaFormats?.includes("EPUB_MEDIA_OVERLAY") ? [index] : [],
		);
		// Remembered before the wait. close raises the number, so an answer that comes after it
		// doesn't open the panel.
		const book = this.#books;
		if (readerDocumentIndexes.length > 0) {
			const { syncMediaTimelineData } = await this.#host.request<{ syncMediaTimelineData: TimelineData }>(
				"READER_PUBLICATION",
				"IReaderPublicationCreateEpubSyncMediaTimelineRequest",
				{
					defaultAudioRendererOptions: {},
					publicationId,
					readerDocumentIndexes,
					syncMediaTimelineId: timelineId,
				},
			);
			if (book === this.#books) {
				this.open(syncMediaTimelineData);
			}
		}
	}

	/** To be called before the book is closed. */
	close(): void {
		// Raised even if nothing is open, since a narration may still be on its way.
		this.#books++;
		if (this.#isOpen) {
			this.#isOpen = false;
			this.#panel.hidden = true;
			if (this.#hasPlayer) {
				this.#hasPlayer = false;
				this.#host.notify("READING_SYSTEM_ENGINE", "IReadingSystemEngineDestroySyncMediaPlayerNotification", {
					playerId,
				});
			}
			this.#host.notify("READER_PUBLICATION", "IReaderPublicationDestroySyncMediaTimelineNotification", {
				syncMediaTimelineId: timelineId,
			});
		}
	}

	setPaused(paused: boolean): void {
		// Only playing is refused at the end. Pausing has to pass, because #handleEvent pauses
		// there itself.
		if (this.#isAtEnd && !paused) {
			this.#state.textContent = "Nothing to play from here on";
			return;
		}
		this.#pausedStateCounter++;
		// The button changes at once, without waiting for the player to confirm.
		this.#showPaused(paused);
		this.#notify(paused ? "Pause" : "Play", { pausedStateCounter: this.#pausedStateCounter });
	}

	/** Goes to the sentence at a place of the book. */
	async seekTo(locator: unknown): Promise<void> {
		// Looks the place up in the timeline with the shared id, so one must have been made
		// before.
		const { timelinePositionData } = await this.#host.request(
			"SYNC_MEDIA_TIMELINE",
			"ISyncMediaFetchTimelinePositionRequest",
			{ locator, timelineId },
		);
		this.#notify("SeekToTimelinePosition", { timelinePositionData });
	}

	/** Offers to play the timeline that was made last. */
	open({ approximateDurationMs, segments }: TimelineData): void {
		this.#isOpen = true;
		this.#numberOfSegments = segments.length;
		this.#isAtEnd = false;
		this.#slider.max = String(approximateDurationMs);
		this.#slider.value = "0";
		this.#showPaused(true);
		this.#panel.hidden = false;
	}

	#handleEvent({ event, pausedStateCounter, type }: { type: string; [field: string]: unknown }): void {
		const { approximateElapsedTimeMs, newDurationMs, oldDurationMs, segmentIndex } = (event ?? {}) as Record<
			string,
			number
		>;
		switch (type) {
			case "ISyncMediaPlayEventNotification":
			case "ISyncMediaPausedEventNotification":
				if (pausedStateCounter === this.#pausedStateCounter) {
					this.#showPaused(type === "ISyncMediaPausedEventNotification");
				}
				break;
			case "ISyncMediaTimelinePositionChangedNotification":
				this.#slider.value = String(approximateElapsedTimeMs);
				break;
			case "ISyncMediaSegmentActiveNotification":
				// Indexes count from 0, so with 12 segments 11 is the last sentence and 12 lies
				// behind it.
				this.#isAtEnd = segmentIndex === this.#numberOfSegments;
				if (this.#isAtEnd && !this.#paused) {
					this.setPaused(true);
				}
				break;
			case "ISyncMediaSegmentDurationChangedNotification":
				// Corrects the total by the difference: 60000 with a segment that grows from 2000
				// to 2500 gives 60500. The slider holds strings, which + would join without
				// Number.
				this.#slider.max = String(Number(this.#slider.max) + Number(newDurationMs) - Number(oldDurationMs));
				break;
			case "ISyncMediaReadyNotification":
				this.#state.textContent = "";
				break;
			case "ISyncMediaWaitingNotification":
				this.#state.textContent = "Waiting";
				break;
			case "ISyncMediaErrorNotification":
				this.#state.textContent = "This sound can't be played";
				break;
		}
	}

	#showPaused(paused: boolean): void {
		this.#paused = paused;
		this.#playButton.textContent = paused ? "Play" : "Pause";
	}

	#createPlayer(): void {
		// Set before anything is sent: #setSpeed and #setVolume go through #notify, which would
		// otherwise call this method again without end.
		this.#hasPlayer = true;
		this.#host.notify("READING_SYSTEM_ENGINE", "IReadingSystemEngineCreateSyncMediaPlayerNotification", {
			options: {},
			playerId,
			syncMediaTimelineId: timelineId,
		});
		this.#host.notify("VIEW", "IViewSetSyncMediaPlayerNotification", { playerId });
		this.#setSpeed();
		this.#setVolume();
	}

	#setSpeed(): void {
		this.#notify("SetPlaybackRate", { playbackRate: Number(this.#speed.value) });
	}

	#setVolume(): void {
		this.#notify("SetVolume", { volume: Number(this.#volume.value) });
	}

	/**
	 * The action is the middle of the message name: "Pause" is sent as
	 * "ISyncMediaPauseNotification".
	 */
	#notify(action: string, fields: object = {}): void {
		if (!this.#hasPlayer) {
			this.#createPlayer();
		}
		this.#host.notify("SYNC_MEDIA_TIMELINE", `ISyncMedia${action}Notification`, { playerId, ...fields });
	}
}
