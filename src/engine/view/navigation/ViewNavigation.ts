import { LumestraErrorType } from "../../../core/errors/LumestraError.ts";
import { logFailure } from "../../../core/logging/logFailure.ts";
import { NavigationAction } from "../../../core/readingsystem/viewEnumerations.ts";
import type { IContentLocation } from "../../contracts/content.ts";
import type { IReaderDocument, IReaderPublication } from "../../contracts/publication.ts";
import { EngineError } from "../../EngineError.ts";
import { InternalReaderViewEvent } from "../../events/internalReaderViewEvents.ts";
import { NavigationEndedEngineEvent, NavigationStartedEngineEvent } from "../../events/readerViewEvents.ts";
import { isFailureNotice } from "../pages/CustomContentPage.ts";
import type { ReaderViewModel } from "../ReaderViewModel.ts";
import type { RendererRuntimeEntry } from "../readerViewModelTypes.ts";
import type { NavigationContentRanges } from "../rendererTypes.ts";
import {
	type ContentLocationResolver,
	createContentLocationResolver,
	DocumentEndResolver,
	type NavigationTarget,
	StartContentLocationResolver,
} from "./contentLocationResolvers.ts";
import { NavigationRangeResult } from "./NavigationRangeResult.ts";
import { NavigationEnd, NavigationTask } from "./NavigationTask.ts";
import { findStepTarget, getChapterBefore, getDocumentStep } from "./stepTargets.ts";

export interface GoToOptions {
	/** The reading position is then where the visible content begins, not the target itself. */
	setReadingPositionToVisibleRangeStart?: boolean | undefined;
}

interface NavigationRequest {
	action: NavigationAction;
	target: NavigationTarget | null | undefined;
	/** Looked up only if pages are laid out anew before the step's page is known. */
	lateTarget?: ContentLocationResolver | null;
	dueToRenderingConfigChanged: boolean;
	options?: GoToOptions | null | undefined;
	rangeToKeepInView?: IContentLocation | undefined;
}

/** Where the next visible range should put the reading position. */
export interface ReadingPositionIntent {
	target: IContentLocation | null;
	lateTarget: ContentLocationResolver | null;
	useRangeStart: boolean;
}

const loaderDelayMs = 150;
const noRanges: NavigationContentRanges = { previous: null, visible: null, next: null };

/** The navigations of one view: at most one runs, and a newer one cancels it. */
export class ViewNavigation {
	readonly #model: ReaderViewModel;
	#task: NavigationTask | null = null;
	/** The action that "navigationStarted" told last; null once its end was told. */
	#announcedAction: NavigationAction | null = null;
	#navigationCounter = 0;
	/** Counts recoveries too: a start that finds another number was overtaken. */
	#attempts = 0;
	#rangeResult = new NavigationRangeResult();
	#contentRanges = noRanges;
	#readingPositionIntent: ReadingPositionIntent | null = null;
	#loaderTimer: ReturnType<typeof setTimeout> | null = null;
	#lastEnd: NavigationEnd | null = null;
	/** Since the runtime changed. */
	#hasSucceeded = false;
	/** The last step led back into it. */
	#chapterFromBehind: IReaderDocument | null = null;

	constructor(model: ReaderViewModel) {
		this.#model = model;
	}

	isNavigating(): boolean {
		return this.#task !== null;
	}

	getActiveAction(): NavigationAction | null {
		return this.#announcedAction;
	}

	/** Counts every go-to and every accepted navigation. */
	getCounter(): number {
		return this.#navigationCounter;
	}

	getRangeResult(): NavigationRangeResult {
		return this.#rangeResult;
	}

	/** Answers only once: later reports of the same navigation leave the reader where he is. */
	takeReadingPositionIntent(): ReadingPositionIntent | null {
		const intent = this.#readingPositionIntent;
		this.#readingPositionIntent = null;
		return intent;
	}

	goTo(
		target: NavigationTarget | null | undefined,
		options?: GoToOptions | null,
		dueToRenderingConfigChanged = false,
	): Promise<void> {
		this.#navigationCounter++;
		if (!dueToRenderingConfigChanged) {
			this.#chapterFromBehind = null;
		}
		return this.#start({ action: NavigationAction.GOTO, target, options, dueToRenderingConfigChanged });
	}

	navigate(
		action: NavigationAction,
		targetLocation?: IContentLocation,
		rangeToKeepInView?: IContentLocation,
	): Promise<void> {
		if (!this.#model.canPerform(action)) {
			return Promise.reject(new EngineError(LumestraErrorType.ABORTED));
		}
		this.#navigationCounter++;
		const target = targetLocation ?? this.#findStepTarget(action);
		const chapterBefore = getChapterBefore(this.#model, action);
		this.#chapterFromBehind = chapterBefore;
		return this.#start({
			action,
			target,
			lateTarget:
				target || this.#readingPositionIntent || !chapterBefore
					? null
					: new DocumentEndResolver(chapterBefore),
			dueToRenderingConfigChanged: false,
			rangeToKeepInView,
		});
	}

	/** A runtime was made, replaced or taken away. */
	handleRuntimeChange(entry: RendererRuntimeEntry | null): void {
		if (entry) {
			this.#lastEnd = null;
			this.#hasSucceeded = false;
		}
		if (this.#task) {
			this.#task.setRuntimeEntry(entry);
		} else if (entry) {
			const { target, lateTarget, useRangeStart } = this.#readingPositionIntent ?? this.#getMissedEnd() ?? {};
			const position =
				target ??
				lateTarget ??
				this.#model.getReadingPosition() ??
				this.#model.getVisiblePages()[0]?.getStartContentLocation();
			if (position) {
				const options = { setReadingPositionToVisibleRangeStart: useRangeStart };
				this.goTo(position, options, true).catch(logFailure);
			}
		} else {
			this.#readingPositionIntent = null;
		}
	}

	handleReaderDocuments(
		readerDocuments: readonly IReaderDocument[],
		readerPublications: readonly IReaderPublication[],
	): void {
		this.#task?.setReaderDocuments(readerDocuments, readerPublications);
	}

	cancel(): void {
		this.#task?.cancel();
	}

	hideLoader(): void {
		if (this.#loaderTimer !== null) {
			clearTimeout(this.#loaderTimer);
			this.#loaderTimer = null;
		}
		const hostElement = this.#model.getHostElement();
		if (hostElement) {
			this.#model.getContents().loading.removeFrom(hostElement);
		}
	}

	/** Ends what runs; reports of a runtime that is still being taken down go nowhere. */
	destroy(): void {
		this.cancel();
		this.#rangeResult.destroy();
	}

	/** Who turned back to a chapter that couldn't be had still wants to see its end. */
	#getMissedEnd(): ReadingPositionIntent | null {
		const chapter = this.#chapterFromBehind;
		const isMissing = this.#model
			.getVisiblePages()
			.some((page) => page.getReaderDocument() === chapter && isFailureNotice(page));
		return chapter && isMissing
			? { target: null, lateTarget: new DocumentEndResolver(chapter), useRangeStart: true }
			: null;
	}

	/** Scrolled text tells late where it has gone, and until then the reading position is the one before. */
	#getPlace(): IContentLocation | null {
		return this.#readingPositionIntent?.target ?? this.#model.getReadingPosition();
	}

	#findStepTarget(action: NavigationAction): IContentLocation | undefined {
		const isTold = this.#readingPositionIntent === null;
		return findStepTarget(this.#model, action, {
			ranges: this.#contentRanges,
			place: this.#getPlace(),
			isTold,
		});
	}

	#start(request: NavigationRequest): Promise<void> {
		const model = this.#model;
		const resolver = createContentLocationResolver(request.target);
		const attempt = ++this.#attempts;
		// A listener of these events may go elsewhere, or end the view.
		const isOvertaken = () => attempt !== this.#attempts || model.isDestroyed();
		this.cancel();
		const previousRanges = this.#contentRanges;
		const rangeResult = isOvertaken() ? null : this.#replaceRangeResult();
		if (!rangeResult || isOvertaken()) {
			return Promise.reject(new EngineError(LumestraErrorType.ABORTED));
		}
		const task = new NavigationTask({
			action: request.action,
			resolver,
			lateResolver: request.lateTarget ?? null,
			previousRanges,
			rangeResult,
			rangeToKeepInView: request.rangeToKeepInView,
			hasHostElement: () => model.getHostElement() !== null,
			isBookUnknown: () => model.getPageAspectRatio() === null,
			getReachedPlace: () => (this.#readingPositionIntent ? null : model.getReadingPosition()),
			onStarted: (target, action) => {
				if (task === this.#task) {
					this.#handleStart(request, target, action);
				}
			},
			onEnded: (end) => {
				if (task === this.#task) {
					this.#handleEnd(request, end);
				}
			},
		});
		this.#task = task;
		model.emit(new InternalReaderViewEvent("activeNavigationTaskChanged"));
		task.setRuntimeEntry(model.getCurrentRuntimeEntry());
		if (model.getReaderDocuments().length > 0) {
			task.setReaderDocuments(model.getReaderDocuments(), model.getReaderPublications());
		}
		model.setActiveGestureType(null);
		if (!task.isRunning()) {
			return task.getPromise();
		}
		const removesTransform = model.getOptions().transformManagerOptions.removeTransformOnNavigation;
		const transformRemoval = removesTransform
			? model.getTransformModel().removeActiveTransform(null, true)
			: null;
		model.updateCanPerform();
		task.start(transformRemoval);
		return task.getPromise();
	}

	#replaceRangeResult(): NavigationRangeResult {
		const model = this.#model;
		this.#rangeResult.destroy();
		const rangeResult = new NavigationRangeResult();
		this.#rangeResult = rangeResult;
		this.#contentRanges = noRanges;
		rangeResult.addVisibleRangeListener((report) => model.applyVisibleRangeReport(report));
		model.emit(new InternalReaderViewEvent("navigationRangeResultChanged"));
		rangeResult.addNavigationRangeResultListener((ranges) => {
			this.#contentRanges = ranges;
			model.updateCanPerform();
		});
		return rangeResult;
	}

	#handleStart(request: NavigationRequest, target: IContentLocation | null, action: NavigationAction): void {
		if (action === NavigationAction.GOTO) {
			this.#showLoaderSoon();
		}
		this.#readingPositionIntent = {
			target: target ?? this.#readingPositionIntent?.target ?? null,
			lateTarget: request.lateTarget ?? null,
			useRangeStart:
				request.options?.setReadingPositionToVisibleRangeStart ??
				// Only the renderer knows the first place to read in a document, and on the last page of a chapter.
				(Boolean(request.lateTarget) || getDocumentStep(this.#model, request.action) !== null),
		};
		if (action !== this.#announcedAction) {
			const replacedOngoingNavigation = this.#announcedAction !== null;
			this.#announcedAction = action;
			this.#model.emit(
				new NavigationStartedEngineEvent({
					readerView: this.#model.getReaderView(),
					navigationAction: action,
					dueToRenderingConfigChanged: request.dueToRenderingConfigChanged,
					replacedOngoingNavigation,
				}),
			);
		}
	}

	#showLoaderSoon(): void {
		if (this.#loaderTimer !== null || !this.#model.getHostElement()) {
			return;
		}
		this.#loaderTimer = setTimeout(() => {
			this.#loaderTimer = null;
			const hostElement = this.#model.getHostElement();
			if (this.#task && hostElement) {
				this.#model.getContents().loading.renderTo(hostElement);
			}
		}, loaderDelayMs);
	}

	#handleEnd(request: NavigationRequest, end: NavigationEnd): void {
		this.hideLoader();
		// A book that opens at a place which no longer exists is the host's business.
		const hasShownPages = this.#hasSucceeded || this.#model.getReadingPosition() !== null;
		const mayRecover =
			end !== this.#lastEnd &&
			(end === NavigationEnd.NAVIGATION_FAILED ||
				(end === NavigationEnd.TARGET_NOT_RESOLVED && hasShownPages));
		this.#lastEnd = end;
		if (end === NavigationEnd.SUCCEEDED) {
			this.#hasSucceeded = true;
		} else {
			this.#readingPositionIntent = null;
		}
		if (mayRecover) {
			this.#recover(request);
			return;
		}
		this.#task = null;
		this.#model.emit(new InternalReaderViewEvent("activeNavigationTaskChanged"));
		const endedAction = this.#announcedAction;
		if (endedAction) {
			this.#announcedAction = null;
			this.#model.emit(
				new NavigationEndedEngineEvent({
					readerView: this.#model.getReaderView(),
					navigationAction: endedAction,
				}),
			);
		}
		this.#model.updateCanPerform();
	}

	/** Takes the reader back to where he was. It takes the failed navigation's place, so no end is told. */
	#recover({ options, dueToRenderingConfigChanged }: NavigationRequest): void {
		const readingPosition = this.#model.getReadingPosition();
		this.#start({
			action: NavigationAction.GOTO,
			target: readingPosition?.getLocator() ?? new StartContentLocationResolver(),
			options: readingPosition ? options : null,
			dueToRenderingConfigChanged,
		}).catch(logFailure);
	}
}
