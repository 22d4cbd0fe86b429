/*
 * Plays no media, but keeps the state a test wants to see: the active segment, whether it is
 * playing, the bound pages and a log of calls. The player drives it through the runtime, and the
 * answers go back through the callbacks at the chosen pace. State lives on the renderer and not on
 * the runtime, so a second runtime would share it and replace the callbacks that `finish` uses.
 */
import { SyncMediaObjectRefType } from "../../src/core/readingsystem/syncMediaEnumerations.ts";
import type {
	ISyncMediaObjectRenderer,
	ISyncMediaObjectRendererRuntime,
	ISyncMediaObjectRendererRuntimeCallbacks,
	ISyncMediaTimeline,
} from "../../src/engine/contracts/timelines.ts";
import type { IRenderableDocumentPage } from "../../src/engine/view/renderableTypes.ts";

/** How a fake runtime does its work: inside the call, a microtask later, or in a timer. */
export type Pace = "at once" | "microtask" | "timer";

export interface FakeSyncMediaRendererOptions {
	pace?: Pace;
	reportsPosition?: boolean;
	/** Has nothing to render, so it finishes every segment by itself. */
	silent?: boolean;
}

/** Renders nothing, and lists what the player tells it. */
export class FakeSyncMediaRenderer implements ISyncMediaObjectRenderer {
	readonly #options: FakeSyncMediaRendererOptions;
	readonly calls: string[] = [];
	readonly pages = new Set<IRenderableDocumentPage>();
	/**
	 * Unset until createRuntime has run, so `finish` must not be called earlier.
	 */
	callbacks!: ISyncMediaObjectRendererRuntimeCallbacks;
	activeSegmentIndex = 0;
	playing = false;

	constructor(options: FakeSyncMediaRendererOptions = {}) {
		this.#options = options;
	}

	createRuntime(
		_timeline: ISyncMediaTimeline,
		callbacks: ISyncMediaObjectRendererRuntimeCallbacks,
	): ISyncMediaObjectRendererRuntime {
		this.callbacks = callbacks;
		// Logs the name and the value as one string, such as "rate 1.5" or "muted true".
		const note = (name: string) => (value: unknown) => void this.calls.push(`${name} ${value}`);
		const finishSilently = () => {
			if (this.#options.silent && this.playing) {
				this.finish();
			}
		};
		return {
			bindRenderableDocumentPage: (page) => void this.pages.add(page),
			unbindRenderableDocumentPage: (page) => void this.pages.delete(page),
			destroy: () => {},
			getSegmentTargets: () => [],
			onSyncMediaPlayerPauseStateChanged: note("player paused"),
			pause: () => {
				this.playing = false;
			},
			play: () => {
				this.playing = true;
				finishSilently();
			},
			seekToTimelinePosition: (position) => {
				this.calls.push(`seek ${position.getSegmentIndex()}:${position.getOffsetWithinSegmentMs()}`);
				this.activeSegmentIndex = position.getSegmentIndex();
				// A seek also stops playback, so the player has to call play again once the
				// runtime has said it is ready. The seek is logged as segment and offset, for
				// example "seek 2:500".
				this.playing = false;
				this.#work(() => callbacks.onRuntimeReady());
			},
			setActiveSegmentIndex: (segmentIndex) => {
				this.activeSegmentIndex = segmentIndex;
				// Keeps a silent renderer going: if the player answers a finished segment by
				// setting the next one, that one finishes too, until playback is paused.
				finishSilently();
			},
			setMuted: note("muted"),
			setPlaybackRate: note("rate"),
			setVolume: note("volume"),
			willCallPlaybackPositionUpdated: () => this.#options.reportsPosition ?? false,
		};
	}

	destroyRuntime(): void {
		this.calls.push("destroyed");
	}

	getSupportedMediaObjectRefType(): SyncMediaObjectRefType {
		return SyncMediaObjectRefType.AUDIO;
	}

	finish(): void {
		// Read before the work is put off, so a delayed report names the segment that was active
		// at the call, even if another has become active since.
		const segmentIndex = this.activeSegmentIndex;
		this.#work(() => this.callbacks.onActiveSegmentFinished(segmentIndex));
	}

	#work(work: () => void): void {
		switch (this.#options.pace ?? "at once") {
			case "at once":
				work();
				break;
			case "microtask":
				queueMicrotask(work);
				break;
			case "timer":
				setTimeout(work);
				break;
		}
	}
}
