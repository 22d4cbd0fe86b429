/*
 * Fans calls out to a player's bindings and sums up their answers. It remembers rate, volume, mute
 * and view, so that a binding added late is brought level with the others. Pages reach the
 * bindings in two ways: those already loaded are walked through when a binding or view is added,
 * and later ones come through the view's events.
 */
import type { ISyncMediaObjectRenderer } from "../contracts/timelines.ts";
import type { RenderablePageInternalEvent } from "../events/internalReaderViewEvents.ts";
import { unwrapSpreadSlotPage } from "../view/pages/SpreadSlotPage.ts";
import type { IReaderViewModel } from "../view/readerViewModelTypes.ts";
import type { IRenderableDocumentPage } from "../view/renderableTypes.ts";
import type { SyncMediaRendererBinding } from "./SyncMediaRendererBinding.ts";

/** The renderers of one player. All share its sound settings and the loaded pages of its view. */
export class SyncMediaRendererBindings {
	/**
	 * Replaced, never changed in place, so a loop in tellAll finishes over the list it began with,
	 * even if a call adds or removes a binding.
	 */
	#bindings: readonly SyncMediaRendererBinding[] = [];
	#viewModel: IReaderViewModel | null = null;
	#playbackRate = 1;
	#volume = 1;
	#muted = false;

	add(binding: SyncMediaRendererBinding): void {
		this.#bindings = [...this.#bindings, binding];
		binding.setVolume(this.#volume);
		binding.setMuted(this.#muted);
		binding.setPlaybackRate(this.#playbackRate);
		this.#forEachLoadedPage((page) => binding.bindPage(page));
	}

	/**
	 * Answers false for an unknown renderer and leaves the list as it was. If a renderer was added
	 * twice, only its first binding goes.
	 */
	remove(renderer: ISyncMediaObjectRenderer): boolean {
		const binding = this.#bindings.find((candidate) => candidate.getRenderer() === renderer);
		this.#bindings = this.#bindings.filter((other) => other !== binding);
		binding?.destroy();
		return binding !== undefined;
	}

	destroy(): void {
		const bindings = this.#bindings;
		// Emptied first, so that a call to tellAll during the teardown reaches no binding.
		this.#bindings = [];
		for (const binding of bindings) {
			binding.destroy();
		}
	}

	getRenderers(): ISyncMediaObjectRenderer[] {
		return this.#bindings.map((binding) => binding.getRenderer());
	}

	tellAll(call: (binding: SyncMediaRendererBinding) => void): void {
		for (const binding of this.#bindings) {
			call(binding);
		}
	}

	/** Never without a renderer, like `havePlayedSegment`. */
	areReady(): boolean {
		return this.#bindings.length > 0 && this.#bindings.every((binding) => binding.isReady());
	}

	/**
	 * `every` is true for an empty list. Without the length check, removing the last renderer
	 * would count as finishing the segment, since the core tries to advance right after a removal.
	 */
	havePlayedSegment(segmentIndex: number): boolean {
		return (
			this.#bindings.length > 0 && this.#bindings.every((binding) => binding.hasPlayedSegment(segmentIndex))
		);
	}

	/** The first one that tells where it is while it renders the segment. */
	findClock(segmentIndex: number): SyncMediaRendererBinding | null {
		// The order of adding decides between several. With null, the core ignores reported
		// positions, and its own moves only by seeks and from segment to segment.
		return this.#bindings.find((binding) => binding.reportsPositionIn(segmentIndex)) ?? null;
	}

	getPlaybackRate(): number {
		return this.#playbackRate;
	}

	setPlaybackRate(rate: number): void {
		this.#playbackRate = rate;
		this.tellAll((binding) => binding.setPlaybackRate(rate));
	}

	getVolume(): number {
		return this.#volume;
	}

	setVolume(volume: number): void {
		this.#volume = volume;
		this.tellAll((binding) => binding.setVolume(volume));
	}

	isMuted(): boolean {
		return this.#muted;
	}

	setMuted(muted: boolean): void {
		this.#muted = muted;
		this.tellAll((binding) => binding.setMuted(muted));
	}

	/**
	 * The old view's pages must be unbound before the field changes, because the walk through
	 * loaded pages reads it. Null just unbinds; the same view again unbinds and rebinds its pages.
	 */
	bindToView(viewModel: IReaderViewModel | null): void {
		this.#viewModel?.removeEngineEventListener("renderablePageLoaded", this.#bindPage);
		this.#viewModel?.removeEngineEventListener("renderablePageUnloaded", this.#unbindPage);
		this.#forEachLoadedPage((page) => this.#unbindPage({ page }));
		this.#viewModel = viewModel;
		viewModel?.addEngineEventListener("renderablePageLoaded", this.#bindPage);
		viewModel?.addEngineEventListener("renderablePageUnloaded", this.#unbindPage);
		this.#forEachLoadedPage((page) => this.#bindPage({ page }));
	}

	/**
	 * A field rather than a method, so that removing the listener hands over the very function
	 * that was added.
	 */
	readonly #bindPage = ({ page }: Pick<RenderablePageInternalEvent, "page">) =>
		this.tellAll((binding) => binding.bindPage(unwrapSpreadSlotPage(page)));

	readonly #unbindPage = ({ page }: Pick<RenderablePageInternalEvent, "page">) =>
		this.tellAll((binding) => binding.unbindPage(unwrapSpreadSlotPage(page)));

	#forEachLoadedPage(call: (page: IRenderableDocumentPage) => void): void {
		for (const page of this.#viewModel?.getLoadedPageTracker().getPages() ?? []) {
			call(unwrapSpreadSlotPage(page));
		}
	}
}
