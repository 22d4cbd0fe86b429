import { LumestraError, LumestraErrorType } from "../../../core/errors/LumestraError.ts";
import { NavigationAction } from "../../../core/readingsystem/viewEnumerations.ts";
import type { IContentLocation } from "../../contracts/content.ts";
import type { IReaderDocument, IReaderPublication } from "../../contracts/publication.ts";
import { EngineError, EngineErrorType } from "../../EngineError.ts";
import type { RendererRuntimeEntry } from "../readerViewModelTypes.ts";
import type {
	INavigationRangeResult,
	NavigationContentRanges,
	PossibleNavigationActions,
	RendererRuntime,
} from "../rendererTypes.ts";
import type { ContentLocationResolver } from "./contentLocationResolvers.ts";

/** How a task ended. */
export const NavigationEnd = {
	SUCCEEDED: "SUCCEEDED",
	/** Cancelled, or something it needs did not come in time. */
	CANCELED: "CANCELED",
	NO_DOCUMENTS: "NO_DOCUMENTS",
	TARGET_NOT_RESOLVED: "TARGET_NOT_RESOLVED",
	NAVIGATION_FAILED: "NAVIGATION_FAILED",
	TRANSFORM_REMOVAL_FAILED: "TRANSFORM_REMOVAL_FAILED",
} as const;
export type NavigationEnd = (typeof NavigationEnd)[keyof typeof NavigationEnd];

export interface NavigationTaskOptions {
	action: NavigationAction;
	/** Null for a step from where the view is. */
	resolver: ContentLocationResolver | null;
	/** Finds the place of such a step for a new runtime, which can't take it. */
	lateResolver: ContentLocationResolver | null;
	/** The ranges around the view before this navigation. */
	previousRanges: NavigationContentRanges;
	rangeResult: INavigationRangeResult;
	rangeToKeepInView: IContentLocation | undefined;
	hasHostElement: () => boolean;
	/** Whether the book has yet to tell the shape of its pages, which takes long over a slow line. */
	isBookUnknown: () => boolean;
	/** Where this navigation has led by now; null until its runtime told it. */
	getReachedPlace: () => IContentLocation | null;
	/** Called before each attempt, since a new runtime makes the task begin again. */
	onStarted: (target: IContentLocation | null, action: NavigationAction) => void;
	/** Called once, before the promise settles. */
	onEnded: (end: NavigationEnd) => void;
}

/** Hosts may set up a view after they asked it to go somewhere, but not for ever. */
const missingPartTimeoutMs = 5000;

/** One navigation: waits for what it needs, finds its target, and has the runtime show it. */
export class NavigationTask {
	readonly #options: NavigationTaskOptions;
	readonly #promise: Promise<void>;
	#fulfil!: () => void;
	#reject!: (error: unknown) => void;
	#resolver: ContentLocationResolver | null;
	#end: NavigationEnd | null = null;
	#started = false;
	#busy = false;
	#transformRemoval: Promise<void> | null = null;
	#readerDocuments: readonly IReaderDocument[] | null = null;
	#readerPublications: readonly IReaderPublication[] = [];
	#location: IContentLocation | null = null;
	#runtimeEntry: RendererRuntimeEntry | null = null;
	/** Tells a runtime's late answer from that of the present runtime. */
	#generation = 0;
	#watchdog: ReturnType<typeof setTimeout> | undefined;

	constructor(options: NavigationTaskOptions) {
		this.#options = options;
		this.#resolver = options.resolver;
		this.#promise = new Promise((resolve, reject) => {
			this.#fulfil = resolve;
			this.#reject = reject;
		});
	}

	getPromise(): Promise<void> {
		return this.#promise;
	}

	isRunning(): boolean {
		return this.#end === null;
	}

	/** The removal of the zoom must end before anything is shown. */
	start(transformRemoval: Promise<void> | null): void {
		this.#transformRemoval = transformRemoval;
		this.#started = true;
		this.#step();
	}

	cancel(): void {
		if (this.isRunning()) {
			this.#finish(NavigationEnd.CANCELED, new EngineError(LumestraErrorType.ABORTED));
			this.#resolver?.cancel();
		}
	}

	/** Null while the view has no runtime. */
	setRuntimeEntry(entry: RendererRuntimeEntry | null): void {
		this.#runtimeEntry = entry;
		this.#generation++;
		this.#step();
	}

	setReaderDocuments(
		readerDocuments: readonly IReaderDocument[],
		readerPublications: readonly IReaderPublication[],
	): void {
		if (readerDocuments.length === 0) {
			this.#finish(
				NavigationEnd.NO_DOCUMENTS,
				new EngineError(
					EngineErrorType.READER_DOCUMENTS_EMPTY,
					"You must call setReaderDocuments() with a non-empty array for goTo*() to succeed",
				),
			);
		} else if (this.#readerDocuments) {
			this.cancel();
		} else {
			this.#readerDocuments = readerDocuments;
			this.#readerPublications = readerPublications;
			this.#step();
		}
	}

	#step(): void {
		if (!this.#started || this.#busy || !this.isRunning()) {
			return;
		}
		clearTimeout(this.#watchdog);
		const { action } = this.#options;
		const resolver = this.#resolver;
		if (this.#transformRemoval) {
			const removal = this.#transformRemoval;
			this.#transformRemoval = null;
			this.#waitForTransformRemoval(removal);
		} else if (!this.#location && resolver && this.#readerDocuments) {
			const resolved = resolver.resolve(this.#readerDocuments, this.#readerPublications).then((location) => {
				this.#location = location;
			});
			this.#waitFor(resolved, NavigationEnd.TARGET_NOT_RESOLVED);
		} else if (action === NavigationAction.GOTO && !resolver) {
			this.#finish(NavigationEnd.NAVIGATION_FAILED, unableToNavigateError());
		} else if (this.#runtimeEntry && (this.#location || action !== NavigationAction.GOTO)) {
			this.#perform(this.#runtimeEntry, this.#location);
		} else {
			this.#readAhead();
			this.#watchForMissingPart();
		}
	}

	/** Only the size of the pages may be missing, and documents are read for theirs as they are for their pages. */
	#readAhead(): void {
		const [readerDocument] = this.#location?.getReaderDocuments() ?? [];
		readerDocument?.fetchViewportDimensions().catch(() => {
			// Whoever makes the pages will hear of it.
		});
	}

	#waitFor(work: Promise<void>, failure: NavigationEnd): void {
		this.#busy = true;
		work.then(
			() => this.#stepAgain(),
			(error) => this.#fail(failure, error),
		);
	}

	#waitForTransformRemoval(removal: Promise<void>): void {
		const generation = this.#generation;
		const removed = removal.catch((error) => {
			// A new runtime stops the animation, and begins without a transform.
			if (generation === this.#generation) {
				throw error;
			}
		});
		this.#waitFor(removed, NavigationEnd.TRANSFORM_REMOVAL_FAILED);
	}

	#stepAgain(): void {
		this.#busy = false;
		this.#step();
	}

	#beginAgain(): void {
		this.#resolver ??= this.#options.lateResolver;
		this.#stepAgain();
	}

	#perform(entry: RendererRuntimeEntry, target: IContentLocation | null): void {
		this.#busy = true;
		const generation = this.#generation;
		const action = effectiveAction(
			this.#options.action,
			target,
			this.#options.previousRanges,
			entry.host.getPossibleNavigationActions(),
		);
		this.#options.onStarted(target, action);
		if (!this.isRunning()) {
			return;
		}
		if (generation !== this.#generation) {
			this.#stepAgain();
			return;
		}
		this.#callRuntime(entry, target, action).then(
			() => {
				if (generation !== this.#generation) {
					// A step may have had no target, and must not be lost or taken twice.
					this.#location ??= this.#options.getReachedPlace();
					this.#beginAgain();
				} else {
					this.#finish(NavigationEnd.SUCCEEDED);
				}
			},
			// The generation counts first: a runtime that is replaced usually answers "ABORTED".
			(error) => {
				if (generation !== this.#generation) {
					this.#beginAgain();
				} else {
					this.#fail(NavigationEnd.NAVIGATION_FAILED, error);
				}
			},
		);
	}

	async #callRuntime(
		{ runtime }: RendererRuntimeEntry,
		target: IContentLocation | null,
		action: NavigationAction,
	): Promise<void> {
		const { action: wanted, rangeResult, rangeToKeepInView } = this.#options;
		const isJump =
			action === NavigationAction.GOTO || (wanted === NavigationAction.GOTO && mustScroll(runtime, action));
		if (isJump && target) {
			return runtime.navigateTo(target, rangeResult);
		}
		if (action === NavigationAction.GOTO) {
			throw unableToNavigateError();
		}
		return runtime.navigate(action, rangeResult, target ?? undefined, rangeToKeepInView);
	}

	#watchForMissingPart(): void {
		this.#watchdog = setTimeout(() => this.#failForMissingPart(), missingPartTimeoutMs);
	}

	#failForMissingPart(): void {
		if (!this.#options.hasHostElement()) {
			this.#finish(
				NavigationEnd.CANCELED,
				new EngineError(
					EngineErrorType.INVALID_VIEW_OPERATION,
					"ReaderView.renderTo() has not been called with a valid element",
				),
			);
		} else if (!this.#readerDocuments) {
			this.#finish(
				NavigationEnd.CANCELED,
				new EngineError(
					EngineErrorType.READER_DOCUMENTS_EMPTY,
					"Unable to navigate with no reader documents",
				),
			);
		} else if (this.#options.isBookUnknown()) {
			this.#watchForMissingPart();
		} else {
			this.#finish(
				NavigationEnd.CANCELED,
				new EngineError(
					EngineErrorType.INVALID_RENDERER,
					"No renderer has been set using ReaderView.addRenderer()",
				),
			);
		}
	}

	#fail(end: NavigationEnd, error: unknown): void {
		if (LumestraError.isLumestraAbortedError(error)) {
			this.cancel();
		} else {
			this.#finish(end, error);
		}
	}

	#finish(end: NavigationEnd, error?: unknown): void {
		if (!this.isRunning()) {
			return;
		}
		clearTimeout(this.#watchdog);
		this.#end = end;
		this.#options.onEnded(end);
		if (end === NavigationEnd.SUCCEEDED) {
			this.#fulfil();
		} else {
			this.#reject(error);
		}
	}
}

/** A jump to what the reader sees or to its neighbours is a step, where the runtime can take it. */
function effectiveAction(
	wanted: NavigationAction,
	target: IContentLocation | null,
	ranges: NavigationContentRanges,
	possible: PossibleNavigationActions,
): NavigationAction {
	let action = wanted;
	if (wanted === NavigationAction.GOTO && target) {
		if (ranges.visible?.contains(target)) {
			action = NavigationAction.CURRENT;
		} else if (ranges.next?.contains(target)) {
			action = NavigationAction.NEXT_CONTENT_RANGE;
		} else if (ranges.previous?.contains(target)) {
			action = NavigationAction.PREVIOUS_CONTENT_RANGE;
		}
	}
	const isPossible: Record<NavigationAction, boolean> = {
		CURRENT: possible.current,
		GOTO: true,
		NEXT_CONTENT_RANGE: possible.nextContentRange,
		NEXT_RENDERABLE_PAGE: possible.nextRenderablePage,
		PREVIOUS_CONTENT_RANGE: possible.previousContentRange,
		PREVIOUS_RENDERABLE_PAGE: possible.previousRenderablePage,
	};
	return isPossible[action] ? action : NavigationAction.GOTO;
}

function unableToNavigateError(): EngineError {
	return new EngineError(
		EngineErrorType.UNABLE_TO_PERFORM_NAVIGATION,
		"Navigation task unable to perform navigation.",
	);
}

/** A step by a screen may end short of the jump's target, and what is in view isn't known while the reader scrolls. */
function mustScroll(runtime: RendererRuntime, action: NavigationAction): boolean {
	const scrollState = runtime.getScrollState?.() ?? null;
	return scrollState !== null && (action !== NavigationAction.CURRENT || scrollState.scrolling);
}
