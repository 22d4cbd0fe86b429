import { RenderableState } from "../../../core/readingsystem/viewEnumerations.ts";
import type { PageStream } from "../pages/PageStream.ts";
import type { IReaderViewModel } from "../readerViewModelTypes.ts";
import type { IRenderableDocumentPage } from "../renderableTypes.ts";
import { PaintGate } from "./PaintGate.ts";
import { RenderingCheck } from "./RenderingCheck.ts";

/** A runtime that doesn't tell when it has shown or loaded its pages is taken to have done so after this time. */
const settleMs = 2000;

type PageLoad = Promise<IRenderableDocumentPage>;

/**
 * Watches one runtime's pages, so that those the reader sees render first and the view knows when all have
 * rendered. Every way out ends both rendering states: background work and assistive technology wait for that.
 */
export class RenderingProgress {
	readonly #model: IReaderViewModel;
	readonly #pageStream: PageStream;
	readonly #visibleCheck: RenderingCheck;
	readonly #offscreenCheck: RenderingCheck;
	readonly #gate = new PaintGate();
	readonly #visibleLoads = new Set<PageLoad>();
	readonly #offscreenLoads = new Set<PageLoad>();
	readonly #visiblePages = new Set<IRenderableDocumentPage>();
	/** What the runtime said since its last load. */
	#visiblePagesKnown = false;
	#pageLoadingComplete = false;
	#holdOffscreenRendering = true;
	#renderedVisibleContent = false;
	#transitionRunning = false;
	#settleTimer: ReturnType<typeof setTimeout> | undefined;

	constructor(model: IReaderViewModel, pageStream: PageStream) {
		this.#model = model;
		this.#pageStream = pageStream;
		this.#visibleCheck = new RenderingCheck(
			() => this.#getPagesInState(RenderableState.VISIBLE),
			() => this.#onVisiblePagesRendered(),
		);
		this.#offscreenCheck = new RenderingCheck(
			() => this.#getPagesInState(RenderableState.ATTACHED_TO_DOM),
			() => model.setOffscreenContentRendering(false),
		);
	}

	/** Whether all that the runtime showed has rendered at least once. */
	hasRenderedVisibleContent(): boolean {
		return this.#renderedVisibleContent;
	}

	/** Null when he has it, and while he turns pages, since those beside it are wanted then. */
	waitUntilReaderHasPage(): Promise<void> | null {
		return this.#gate.isOpen() ? null : new Promise((resolve) => this.#gate.run(resolve));
	}

	addLoad(load: PageLoad, visible: boolean): void {
		clearTimeout(this.#settleTimer);
		this.#pageLoadingComplete = false;
		this.#registerLoad(load, visible);
	}

	isHeldBack(load: PageLoad): boolean {
		return this.#holdOffscreenRendering && !this.#visibleLoads.has(load);
	}

	/** Loads that failed end here too. */
	endLoad(load: PageLoad): void {
		if (this.#visibleLoads.delete(load)) {
			this.#tryVisibleCheck();
		}
		if (this.#offscreenLoads.delete(load)) {
			this.#tryOffscreenCheck();
		}
		this.#armSettleTimer();
	}

	setLoadVisibility(load: PageLoad, visible: boolean): void {
		if (visible && this.#offscreenLoads.delete(load)) {
			this.#registerLoad(load, true);
			this.#gate.open();
			this.#tryOffscreenCheck();
		} else if (!visible && this.#visibleLoads.delete(load)) {
			this.#registerLoad(load, false);
			this.#tryVisibleCheck();
		} else {
			return;
		}
		this.#armSettleTimer();
	}

	onPageStateChanged(page: IRenderableDocumentPage): void {
		const visible = page.getState() === RenderableState.VISIBLE;
		if (visible !== this.#visiblePages.has(page)) {
			if (visible) {
				this.#visiblePages.add(page);
				if (page.isRenderingPaused()) {
					page.setRenderingPaused(false);
				}
			} else {
				this.#visiblePages.delete(page);
				if (this.#holdOffscreenRendering && !page.isRenderingCompleted() && !page.isRenderingPaused()) {
					page.setRenderingPaused(true);
				}
			}
			this.#tryVisibleCheck();
			this.#armSettleTimer();
		}
		if (page.getState() === RenderableState.ATTACHED_TO_DOM && !page.isRenderingCompleted()) {
			this.#model.setOffscreenContentRendering(true);
			this.#tryOffscreenCheck();
			this.#armSettleTimer();
		}
	}

	forgetPage(page: IRenderableDocumentPage): void {
		this.#visiblePages.delete(page);
	}

	notifyVisiblePagesUpdated(): void {
		this.#visiblePagesKnown = true;
		this.#visibleCheck.cancel();
		// He may turn faster than the pages beside his own are drawn.
		if (this.#getPagesInState(RenderableState.VISIBLE).some((page) => !page.isRenderingCompleted())) {
			this.#model.setVisibleContentRendering(true);
		}
		this.#tryVisibleCheck();
	}

	notifyPageLoadingComplete(): void {
		this.#pageLoadingComplete = true;
		this.#offscreenCheck.cancel();
		this.#tryOffscreenCheck();
	}

	notifyTransitionStarted(): void {
		this.#transitionRunning = true;
		this.#stopChecks();
		this.#gate.open();
		this.#model.setRendererTransitioning(true);
	}

	notifyTransitionFinished(): void {
		this.#transitionRunning = false;
		this.#gate.close();
		// The checks were held back; they run as if the runtime had just reported.
		this.#tryVisibleCheck();
		this.#tryOffscreenCheck();
		this.#armSettleTimer();
		this.#model.setRendererTransitioning(false);
	}

	/** For good. */
	stop(): void {
		this.#stopChecks();
		this.#holdOffscreenRendering = true;
		this.#gate.open();
	}

	#stopChecks(): void {
		clearTimeout(this.#settleTimer);
		this.#visibleCheck.cancel();
		this.#offscreenCheck.cancel();
	}

	#registerLoad(load: PageLoad, visible: boolean): void {
		if (visible) {
			this.#visiblePagesKnown = false;
			this.#holdOffscreenRendering = true;
			this.#visibleLoads.add(load);
			this.#visibleCheck.cancel();
			this.#model.setVisibleContentRendering(true);
		} else {
			this.#offscreenLoads.add(load);
			this.#offscreenCheck.cancel();
			this.#model.setOffscreenContentRendering(true);
		}
	}

	#tryVisibleCheck(): void {
		if (!this.#transitionRunning && this.#visibleLoads.size === 0 && this.#visiblePagesKnown) {
			this.#visibleCheck.schedule();
		}
	}

	#tryOffscreenCheck(): void {
		if (!this.#transitionRunning && this.#offscreenLoads.size === 0 && this.#pageLoadingComplete) {
			this.#offscreenCheck.schedule();
		}
	}

	/** Begins the wait anew. */
	#armSettleTimer(): void {
		clearTimeout(this.#settleTimer);
		const waitsForVisiblePages = this.#visibleLoads.size === 0 && !this.#visiblePagesKnown;
		const waitsForLoadingComplete = this.#offscreenLoads.size === 0 && !this.#pageLoadingComplete;
		if (!this.#transitionRunning && (waitsForVisiblePages || waitsForLoadingComplete)) {
			this.#settleTimer = setTimeout(() => {
				if (!this.#visiblePagesKnown && this.#visibleLoads.size === 0) {
					this.#visibleCheck.schedule();
				}
				if (!this.#pageLoadingComplete && this.#offscreenLoads.size === 0) {
					this.#offscreenCheck.schedule();
				}
			}, settleMs);
		}
	}

	#onVisiblePagesRendered(): void {
		this.#holdOffscreenRendering = false;
		this.#renderedVisibleContent = true;
		this.#model.setVisibleContentRendering(false);
		this.#gate.openAfterPaint();
		this.#gate.run(() => this.#resumeOffscreenPages());
	}

	#resumeOffscreenPages(): void {
		for (const page of this.#pageStream.getLoadedPages()) {
			// A listener of the event, or a page that resumes, may have made the reader wait for others.
			if (!this.#holdOffscreenRendering && page.isRenderingPaused()) {
				page.setRenderingPaused(false);
			}
		}
	}

	#getPagesInState(state: RenderableState): IRenderableDocumentPage[] {
		return this.#pageStream.getLoadedPages().filter((page) => page.getState() === state);
	}
}
