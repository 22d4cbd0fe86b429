/*
 * Holds the busy flags and the scroll height of one view and turns their changes into engine
 * events through the emit function it was given. A new value is stored before its event goes out,
 * so a listener that asks back already gets it. Setting the value that is already held is silent.
 * When a runtime goes, the flags return to idle through the same methods, so listeners hear of
 * that too.
 */
import {
	type EngineEvent,
	type PlainReaderViewEngineEventType,
	ReaderViewEngineEvent,
} from "../events/EngineEvent.ts";
import { RendererScrollEngineEvent } from "../events/readerViewEvents.ts";
import type { ReaderView } from "./ReaderView.ts";
import type { ScrollInfo } from "./rendererTypes.ts";

/** What a view is busy with. Each change is told once. */
export class ViewActivity {
	readonly #readerView: ReaderView;
	readonly #emit: (event: EngineEvent) => void;
	#offscreenContentRendering = false;
	#visibleContentRendering = false;
	#rendererTransitioning = false;
	#scrolling = false;
	/**
	 * Undefined while no height is known; reset leaves it as it is.
	 */
	#scrollHeight: number | undefined;

	constructor(readerView: ReaderView, emit: (event: EngineEvent) => void) {
		this.#readerView = readerView;
		this.#emit = emit;
	}

	isOffscreenContentRendering(): boolean {
		return this.#offscreenContentRendering;
	}

	isVisibleContentRendering(): boolean {
		return this.#visibleContentRendering;
	}

	isRendererTransitioning(): boolean {
		return this.#rendererTransitioning;
	}

	isScrolling(): boolean {
		return this.#scrolling;
	}

	setOffscreenContentRendering(rendering: boolean): void {
		if (rendering !== this.#offscreenContentRendering) {
			this.#offscreenContentRendering = rendering;
			// Each direction has its own event: true says that the work began, false that it is
			// over.
			this.#tell(rendering ? "offscreenContentRendering" : "offscreenContentRendered");
		}
	}

	setVisibleContentRendering(rendering: boolean): void {
		if (rendering !== this.#visibleContentRendering) {
			this.#visibleContentRendering = rendering;
			this.#tell(rendering ? "visibleContentRendering" : "visibleContentRendered");
		}
	}

	setRendererTransitioning(transitioning: boolean): void {
		if (transitioning !== this.#rendererTransitioning) {
			this.#rendererTransitioning = transitioning;
			this.#tell(transitioning ? "rendererTransitionStarted" : "rendererTransitionEnded");
		}
	}

	startScroll(): void {
		if (!this.#scrolling) {
			this.#scrolling = true;
			this.#tell("rendererScrollStarted");
		}
	}

	/** Null for a cancelled scroll. */
	endScroll(info: ScrollInfo | null): void {
		// An end without a start is dropped along with any info it carries, so a second report of
		// the same end emits nothing.
		if (!this.#scrolling) {
			return;
		}
		this.#scrolling = false;
		if (info) {
			this.#emit(new RendererScrollEngineEvent({ readerView: this.#readerView, ...info }));
		} else {
			this.#tell("rendererScrollCanceled");
		}
	}

	setScrollHeight(height: number | undefined): void {
		// With 800 held, another 800 is silent, while 900 or undefined emits once.
		if (height !== this.#scrollHeight) {
			this.#scrollHeight = height;
			this.#tell("rendererScrollHeightChanged");
		}
	}

	/** For the work of a runtime that goes away. */
	reset(): void {
		// A scroll in progress is told as cancelled, not as finished. An idle view emits nothing
		// here.
		this.endScroll(null);
		this.setOffscreenContentRendering(false);
		this.setVisibleContentRendering(false);
		this.setRendererTransitioning(false);
	}

	#tell(type: PlainReaderViewEngineEventType): void {
		this.#emit(new ReaderViewEngineEvent(type, { readerView: this.#readerView }));
	}
}
