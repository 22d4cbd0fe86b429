/*
 * Turns the DOM events of a media element into engine events, each with a snapshot of the
 * element's state. Construction reports the element as visible and catches up on what it is
 * already doing; `destroy` reports it as gone and stops listening. The flags in between let
 * repeated DOM events through only when they change something.
 */
import type {
	PublicationMediaElementEngineEventType,
	PublicationMediaElementState,
} from "../../../engine/events/documentEvents.ts";

/** From here on the element can play without waiting. */
const haveFutureData = 3;

const timeReportIntervalMs = 1000;

const domEventTypes = ["canplay", "play", "pause", "seeked", "timeupdate", "waiting"] as const;

export type ReportMediaElementEvent = (
	type: PublicationMediaElementEngineEventType,
	state: PublicationMediaElementState,
) => void;

/** Tells how an audio or video element is doing, for as long as its page is shown. */
export class MediaElementEventTracker {
	readonly #element: HTMLMediaElement;
	readonly #report: ReportMediaElementEvent;
	#isReady = false;
	#isPaused = true;
	/**
	 * Lets the first `timeupdate` through, whatever the clock says.
	 */
	#lastTimeReport = Number.NEGATIVE_INFINITY;

	constructor(element: HTMLMediaElement, report: ReportMediaElementEvent) {
		this.#element = element;
		this.#report = report;
		this.dispatchMediaElementEvent("mediaElementInsideVisiblePages");
		if (element.readyState >= haveFutureData) {
			this.#isReady = true;
			this.dispatchMediaElementEvent("mediaElementReady");
		}
		// An element that already plays sends no further `play` event, so its state is reported
		// here.
		if (!element.paused) {
			this.#isPaused = false;
			this.dispatchMediaElementEvent("mediaElementPlay");
		}
		for (const type of domEventTypes) {
			element.addEventListener(type, this);
		}
	}

	destroy(): void {
		this.dispatchMediaElementEvent("mediaElementOutsideVisiblePages");
		for (const type of domEventTypes) {
			this.#element.removeEventListener(type, this);
		}
	}

	dispatchMediaElementEvent(type: PublicationMediaElementEngineEventType): void {
		const { currentTime, duration, readyState, paused } = this.#element;
		// Times go from seconds to whole milliseconds: 12.3456 becomes 12346. A duration that
		// isn't known yet is NaN and stays so.
		this.#report(type, {
			currentTimeMs: Math.round(1000 * currentTime),
			durationMs: Math.round(1000 * duration),
			ready: readyState >= haveFutureData,
			paused,
		});
	}

	handleEvent(event: Event): void {
		switch (event.type as (typeof domEventTypes)[number]) {
			case "canplay":
				// Only `waiting` clears the flag, so a `canplay` that follows a mere seek isn't
				// reported again.
				if (!this.#isReady) {
					this.#isReady = true;
					this.dispatchMediaElementEvent("mediaElementReady");
				}
				break;
			case "play":
				if (this.#isPaused) {
					this.#isPaused = false;
					this.dispatchMediaElementEvent("mediaElementPlay");
				}
				break;
			case "pause":
				if (!this.#isPaused) {
					this.#isPaused = true;
					// The exact time goes first and past the one-second limit, as the last
					// `timeupdate` may have been held back.
					this.dispatchMediaElementEvent("mediaElementCurrentTimeChanged");
					this.dispatchMediaElementEvent("mediaElementPaused");
				}
				break;
			case "seeked":
				this.dispatchMediaElementEvent("mediaElementCurrentTimeChanged");
				this.dispatchMediaElementEvent("mediaElementSeeked");
				break;
			case "timeupdate":
				this.#reportTime();
				break;
			case "waiting":
				if (this.#isReady) {
					this.#isReady = false;
					this.dispatchMediaElementEvent("mediaElementWaiting");
				}
				break;
		}
	}

	#reportTime(): void {
		// The clock may be set back while a long sound plays.
		const now = performance.now();
		// With reports at 0 ms, an update at 250 ms is dropped and one at 1100 ms passes, from
		// which the next second counts.
		if (now - this.#lastTimeReport > timeReportIntervalMs) {
			this.#lastTimeReport = now;
			this.dispatchMediaElementEvent("mediaElementCurrentTimeChanged");
		}
	}
}
