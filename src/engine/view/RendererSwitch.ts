import { EngineError, EngineErrorType } from "../EngineError.ts";
import { InternalReaderViewEvent } from "../events/internalReaderViewEvents.ts";
import { ActiveRendererChangedEngineEvent } from "../events/readerViewEvents.ts";
import type { ReaderViewModel } from "./ReaderViewModel.ts";
import type { RendererRuntimeEntry } from "./readerViewModelTypes.ts";
import type { Dimensions } from "./renderableTypes.ts";
import type { IRenderer } from "./rendererTypes.ts";
import { RendererTransitionManager } from "./runtime/RendererTransitionManager.ts";
import { type ResponsiveViewRuleInput, toResponsiveViewRule } from "./runtime/ResponsiveViewRule.ts";
import {
	createRendererRuntimeEntry,
	type RendererRuntimeSettings,
} from "./runtime/rendererRuntimeFactory.ts";
import { type AddedRenderer, selectRenderer } from "./runtime/rendererSelection.ts";
import type { ViewActivity } from "./ViewActivity.ts";

/** Chooses the renderer of a view, and gives it a new runtime whenever pages must be laid out anew. */
export class RendererSwitch {
	readonly #model: ReaderViewModel;
	readonly #activity: ViewActivity;
	readonly #transitions: RendererTransitionManager;
	#added: readonly AddedRenderer[] = [];
	/** Undefined while the rules choose; null for no renderer at all. */
	#manualRenderer: IRenderer | null | undefined;
	#activeRenderer: IRenderer | null = null;
	#announcedRenderer: IRenderer | null = null;
	#readerViewDimensions: Dimensions | null = null;

	constructor(model: ReaderViewModel, activity: ViewActivity) {
		this.#model = model;
		this.#activity = activity;
		this.#transitions = new RendererTransitionManager(model);
	}

	getCurrentEntry(): RendererRuntimeEntry | null {
		return this.#transitions.getCurrentEntry();
	}

	/** Size of the host element when the current runtime was made. */
	getReaderViewDimensions(): Dimensions | null {
		return this.#readerViewDimensions;
	}

	getRenderers(): IRenderer[] {
		return this.#added.map(({ renderer }) => renderer);
	}

	getActiveRenderer(): IRenderer | null {
		return this.#activeRenderer ?? this.#manualRenderer ?? null;
	}

	isResponsive(): boolean {
		return this.#manualRenderer === undefined;
	}

	add(renderer: IRenderer, rule: ResponsiveViewRuleInput | null | undefined): void {
		this.#added = [...this.#added, { renderer, rule: toResponsiveViewRule(rule) }];
		this.select(false);
		this.#model.updateCanPerform();
	}

	remove(renderer: IRenderer): void {
		this.#added = this.#added.filter((added) => added.renderer !== renderer);
		if (this.#manualRenderer === renderer) {
			this.#manualRenderer = null;
		}
		this.select(false);
		this.#model.updateCanPerform();
	}

	setManualRenderer(renderer: IRenderer | null): void {
		if (renderer && !this.getRenderers().includes(renderer)) {
			throw new EngineError(
				EngineErrorType.INVALID_RENDERER,
				`Renderer "${renderer.getName()}" has not been added to the ReaderView ` +
					`"${this.#model.getOptions().name}".`,
			);
		}
		this.#manualRenderer = renderer;
		this.select(false);
	}

	setResponsive(responsive: boolean): void {
		this.#manualRenderer = responsive ? undefined : this.getActiveRenderer();
		this.select(false);
	}

	/** Until there is a renderer, one that does may come. */
	usesPageAspectRatio(): boolean {
		const allFixedLayout = this.#hasOnlyFixedPages();
		return (
			this.#added.length === 0 ||
			this.#added.some(({ renderer }) => renderer.usesPageAspectRatio?.(allFixedLayout) ?? true)
		);
	}

	/**
	 * Makes a new runtime when another renderer is due, or in any case when forced. Answers false as long as the
	 * view lacks something that every runtime needs.
	 */
	select(force: boolean): boolean {
		this.#model.fetchMissingPageAspectRatio();
		const settings = this.#getRuntimeSettings();
		const manual = this.#manualRenderer;
		if (settings && (force || !manual || manual !== this.#activeRenderer)) {
			const chosen = selectRenderer(this.#added, {
				allFixedLayout: this.#hasOnlyFixedPages(),
				pageAspectRatio: settings.pageAspectRatio,
				readerViewDimensions: settings.readerViewDimensions,
			});
			const isDue = manual !== undefined || !this.#activeRenderer || chosen !== this.#activeRenderer;
			if (force || (isDue && !this.#model.isScrolling())) {
				this.#switchTo(manual === undefined ? chosen : manual, settings);
			} else if (isDue) {
				// A refresh first finds out where the reader has scrolled to.
				this.#model.refresh(true);
			}
		}
		this.announceActiveRenderer();
		return settings !== null;
	}

	announceActiveRenderer(): void {
		const newActiveRenderer = this.getActiveRenderer();
		const oldActiveRenderer = this.#announcedRenderer;
		if (newActiveRenderer !== oldActiveRenderer) {
			this.#announcedRenderer = newActiveRenderer;
			const readerView = this.#model.getReaderView();
			this.#model.emit(
				new ActiveRendererChangedEngineEvent({ readerView, newActiveRenderer, oldActiveRenderer }),
			);
		}
	}

	/** Ends all runtimes. */
	tearDown(): void {
		this.#transitions.destroyAllEntries();
		this.#model.emit(new InternalReaderViewEvent("activeRendererRuntimeConfigChanged"));
		this.#activeRenderer = null;
		this.#activity.reset();
	}

	/** For a view that is gone. */
	forget(): void {
		this.#added = [];
		this.#manualRenderer = undefined;
	}

	#hasOnlyFixedPages(): boolean {
		return !this.#model.getReaderDocuments().some((document) => document.isReflowable());
	}

	/** Null as long as something is missing that every runtime needs. */
	#getRuntimeSettings(): RendererRuntimeSettings | null {
		const model = this.#model;
		const hostElement = model.getHostElement();
		const pageAspectRatio = model.getPageAspectRatio();
		const pageProgressionDirection = model.getPageProgressionDirection();
		if (
			model.isDestroyed() ||
			!hostElement ||
			pageAspectRatio === null ||
			!pageProgressionDirection ||
			model.getReaderDocuments().length === 0
		) {
			return null;
		}
		const readerViewDimensions = { width: hostElement.clientWidth, height: hostElement.clientHeight };
		if (readerViewDimensions.width === 0 || readerViewDimensions.height === 0) {
			// A hidden view would cut its chapters into millions of tiny pages.
			model.refreshWhenDisplayed();
			return null;
		}
		const contents = model.getContents();
		return {
			contentOnEmptyPage: contents.emptyPage,
			contentOnLoadError: contents.loadError,
			contentOnLoading: contents.loading,
			hostElement,
			pageAspectRatio,
			pageProgressionDirection,
			readerViewDimensions,
		};
	}

	#switchTo(renderer: IRenderer | null, settings: RendererRuntimeSettings): void {
		const { loading, rendererMissing } = this.#model.getContents();
		loading.removeFrom(settings.hostElement);
		rendererMissing?.removeFrom(settings.hostElement);
		this.#activeRenderer = renderer;
		// The pages under the finger go, and the new runtime must not take their last word for the end of a swipe.
		this.#model.setActiveGestureType(null);
		this.#activity.reset();
		if (this.#model.getHostElement() !== settings.hostElement) {
			// A listener took the view elsewhere.
			return;
		}
		if (renderer) {
			const entry = createRendererRuntimeEntry(this.#model, renderer, settings);
			this.#readerViewDimensions = settings.readerViewDimensions;
			this.#transitions.setCurrentEntry(entry);
			this.#activity.setScrollHeight(undefined);
			this.#model.emit(new InternalReaderViewEvent("activeRendererRuntimeConfigChanged"));
		} else {
			this.#model.tearDown();
			rendererMissing?.renderTo(settings.hostElement);
		}
	}
}
