import { logFailure } from "../../core/logging/logFailure.ts";
import { waitAtMost } from "../../core/tasks/waitAtMost.ts";
import type { ReaderViewModel } from "./ReaderViewModel.ts";
import type { RendererSwitch } from "./RendererSwitch.ts";

/** Names of older Safari versions. */
interface WebkitFullscreenDocument {
	webkitFullscreenElement?: Element | null;
}

/** The frame of a scripted chapter may answer late, or never. */
const longestPlaceWaitMs = 100;

/** Lays the pages out anew after a change of size or options; many changes in a row cost one run. */
export class ViewRefresh {
	readonly #model: ReaderViewModel;
	readonly #renderers: RendererSwitch;
	#timer: ReturnType<typeof setTimeout> | undefined;
	/** Stays set until a run could do its work. */
	#forced = false;

	constructor(model: ReaderViewModel, renderers: RendererSwitch) {
		this.#model = model;
		this.#renderers = renderers;
	}

	request(force: boolean): void {
		clearTimeout(this.#timer);
		if (this.#model.getHostElement()) {
			this.#forced ||= force;
			const delayMs = this.#forced ? 0 : this.#model.getOptions().refreshDelayMs;
			this.#timer = setTimeout(() => this.#start().catch(logFailure), delayMs);
		}
	}

	/** The next run is a forced one, whatever asks for it. */
	forceNext(): void {
		this.#forced = true;
	}

	destroy(): void {
		clearTimeout(this.#timer);
		this.#timer = undefined;
	}

	async #start(): Promise<void> {
		const timer = this.#timer;
		const { runtime } = this.#renderers.getCurrentEntry() ?? {};
		if (this.#model.isScrolling() && runtime?.tellPlace) {
			await waitAtMost(longestPlaceWaitMs, runtime.tellPlace());
		}
		// A newer request has its own run.
		if (timer === this.#timer) {
			this.#run();
		}
	}

	#run(): void {
		const hostElement = this.#model.getHostElement();
		if (!hostElement || hostElement.clientWidth === 0 || hostElement.clientHeight === 0) {
			return;
		}
		if (!this.#forced && (this.#isPageInFullscreen(hostElement) || !this.#hasNewSize(hostElement))) {
			return;
		}
		this.#forced = false;
		this.#renderers.select(true);
	}

	/** A video that fills the screen changes the view's size for a while, and a new layout would end it. */
	#isPageInFullscreen({ ownerDocument }: HTMLElement): boolean {
		const element =
			ownerDocument.fullscreenElement ?? (ownerDocument as WebkitFullscreenDocument).webkitFullscreenElement;
		const runtime = this.#renderers.getCurrentEntry()?.runtime;
		return Boolean(element && runtime?.getRenderablePageByElement(element));
	}

	#hasNewSize({ clientWidth, clientHeight }: HTMLElement): boolean {
		const current = this.#renderers.getReaderViewDimensions();
		return clientWidth !== current?.width || clientHeight !== current.height;
	}
}
