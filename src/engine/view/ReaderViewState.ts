/*
 * Gathers what a reader view can say about itself into one plain record. The cheap fields are
 * asked of the view or its transform manager on each call, while three costly pieces come from a
 * cache that fills on demand. Nothing here notices a change: the owner has to drop a piece when
 * its source changes, before the next record is built, or the old value goes out again.
 */
import type {
	NavigationAction,
	ReaderViewGestureType,
	ReaderViewPageProgressionDirection,
} from "../../core/readingsystem/viewEnumerations.ts";
import type { ReaderView } from "./ReaderView.ts";
import type { ActiveTransformData, ScrollState } from "./rendererTypes.ts";
import type { VisiblePageData } from "./VisiblePage.ts";

/** What hosts read after every "readerViewStateDataChanged". */
export interface ReaderViewData {
	activeNavigationAction: NavigationAction | null;
	activeTransform: ActiveTransformData | null;
	activeRendererName: string | null;
	activeGestureType: ReaderViewGestureType | null;
	allowedGestureTypes: readonly ReaderViewGestureType[];
	atStart: boolean;
	atEnd: boolean;
	canPerformGoTo: boolean;
	canPerformNext: boolean;
	canPerformPrevious: boolean;
	canTransform: boolean;
	contentSelectionEnabled: boolean;
	destroyed: boolean;
	offscreenContentRendering: boolean;
	pageProgressionDirection: ReaderViewPageProgressionDirection | null;
	readingPosition: unknown;
	responsiveRendererSelectionEnabled: boolean;
	scriptedContentDocumentEventHandlersEnabled: boolean;
	scrollState: ScrollState | null;
	name: string;
	visibleContentRendering: boolean;
	visiblePages: readonly VisiblePageData[];
	visibleRange: unknown;
}

type CostlyPiece = "readingPosition" | "visiblePages" | "visibleRange";

/** The state record. Its locators are costly to write, so they are kept until their place changes. */
export class ReaderViewState {
	readonly #readerView: ReaderView;
	/**
	 * A piece that is absent here is computed by the next toJSON call. The mapped type ties each
	 * key to the type of the same field in the record.
	 */
	#kept: { [Piece in CostlyPiece]?: ReaderViewData[Piece] } = {};

	constructor(readerView: ReaderView) {
		this.#readerView = readerView;
	}

	forget(piece: CostlyPiece): void {
		delete this.#kept[piece];
	}

	forgetAll(): void {
		this.#kept = {};
	}

	/**
	 * JSON.stringify calls this method by its name, so the state object can be serialised
	 * directly.
	 */
	toJSON(): ReaderViewData {
		const view = this.#readerView;
		const transformManager = view.getTransformManager();
		const kept = this.#kept;
		// Only null or undefined sets off the computing. A missing position becomes null, so it is
		// asked for again on each call until there is one; a found one stays until forgotten.
		kept.readingPosition ??= view.getReadingPosition()?.toJSON() ?? null;
		// An empty list counts as kept: with no visible pages, [] is stored and handed out until
		// the piece is forgotten. Records built in between share the same array.
		kept.visiblePages ??= view.getVisiblePages().map((page) => page.toJSON());
		kept.visibleRange ??= view.getVisibleRange()?.toJSON() ?? null;
		return {
			activeNavigationAction: view.getActiveNavigationAction(),
			activeTransform: transformManager.getActiveTransform(),
			activeRendererName: view.getActiveRenderer()?.getName() ?? null,
			activeGestureType: view.getActiveGestureType(),
			allowedGestureTypes: view.getAllowedGestureTypes(),
			atStart: view.isAtStart(),
			atEnd: view.isAtEnd(),
			canPerformGoTo: view.canPerformGoTo(),
			canPerformNext: view.canPerformNext(),
			canPerformPrevious: view.canPerformPrevious(),
			canTransform: transformManager.canTransform(),
			contentSelectionEnabled: view.isContentSelectionEnabled(),
			destroyed: view.isDestroyed(),
			offscreenContentRendering: view.isOffscreenContentRendering(),
			pageProgressionDirection: view.getPageProgressionDirection(),
			readingPosition: kept.readingPosition,
			responsiveRendererSelectionEnabled: view.isResponsiveRendererSelectionEnabled(),
			scriptedContentDocumentEventHandlersEnabled: view.isScriptedContentDocumentEventHandlersEnabled(),
			scrollState: view.getScrollState(),
			name: view.getName(),
			visibleContentRendering: view.isVisibleContentRendering(),
			visiblePages: kept.visiblePages,
			visibleRange: kept.visibleRange,
		};
	}
}
