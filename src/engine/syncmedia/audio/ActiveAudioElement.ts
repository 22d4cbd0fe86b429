import { Logger } from "../../../core/logging/Logger.ts";
import { BrowserDetector } from "../../../core/platform/BrowserDetector.ts";
import { EngineError, EngineErrorType } from "../../EngineError.ts";
import { canPlayThrough, loadingEvents } from "./canPlayThrough.ts";

/** A pause that moves the position further is a platform's fault. At a higher rate it may move by more. */
const pauseToleranceS = 0.2;

const eventTypes = [...loadingEvents, "ended", "pause", "play", "seeked", "waiting"];

/** The one element that a runtime plays at a time. The settings pass from each to the next. */
export class ActiveAudioElement {
	readonly #onEvent: (type: string) => void;
	/** Its elements say they are ready when they aren't, until their next event. */
	readonly #isEdgeHtml = BrowserDetector.isRenderingEngine("EdgeHTML");
	#element: HTMLAudioElement | null = null;
	#playbackRate = 1;
	#volume = 1;
	#isMuted = false;

	constructor(onEvent: (type: string) => void) {
		this.#onEvent = onEvent;
	}

	get(): HTMLAudioElement | null {
		return this.#element;
	}

	setMuted(muted: boolean): void {
		this.#isMuted = muted;
		this.#applySettings();
	}

	setPlaybackRate(rate: number): void {
		this.#playbackRate = rate;
		this.#applySettings();
	}

	setVolume(volume: number): void {
		this.#volume = volume;
		this.#applySettings();
	}

	/** Takes the place of the element before, paused at this time. Answers whether it can play at once. */
	switchTo(element: HTMLAudioElement, time: number): boolean {
		this.leave();
		this.#element = element;
		for (const type of eventTypes) {
			element.addEventListener(type, this.#handleEvent);
		}
		if (this.#isEdgeHtml || !isSameTime(element.currentTime, time)) {
			element.currentTime = time;
		}
		return this.isReady() && !this.#isEdgeHtml;
	}

	leave(): void {
		const element = this.#element;
		this.#element = null;
		if (element) {
			for (const type of eventTypes) {
				element.removeEventListener(type, this.#handleEvent);
			}
			element.pause();
		}
	}

	isReady(): boolean {
		return this.#element !== null && canPlayThrough(this.#element) && !this.#element.seeking;
	}

	/** Fails when the platform refuses. */
	async play(): Promise<void> {
		this.#applySettings();
		if (this.#element?.paused) {
			await this.#element.play();
		}
	}

	/** Answers the time at which it paused when the platform has lost that, else null. */
	pause(): number | null {
		const element = this.#element;
		if (!element || element.paused) {
			return null;
		}
		const before = element.currentTime;
		element.pause();
		const after = element.currentTime;
		if (Math.abs(after - before) <= pauseToleranceS * Math.max(this.#playbackRate, 1)) {
			return null;
		}
		Logger.logWarning(
			new EngineError(
				EngineErrorType.SYNC_MEDIA_PAUSE_BUG_MITIGATED,
				`Audio element pause() bug detected and mitigated! (currentTime before: ${before} s, after: ${after} s)`,
			),
		);
		return before;
	}

	readonly #handleEvent = ({ type }: Event) => this.#onEvent(type);

	#applySettings(): void {
		if (this.#element) {
			// Loading has set the rate back.
			this.#element.playbackRate = this.#playbackRate;
			this.#element.volume = this.#volume;
			this.#element.muted = this.#isMuted;
		}
	}
}

/** Elements keep their time in other units, and answer it with another last digit. */
function isSameTime(one: number, other: number): boolean {
	return Math.abs(one - other) <= Math.max(Math.abs(one), Math.abs(other)) * Number.EPSILON;
}
