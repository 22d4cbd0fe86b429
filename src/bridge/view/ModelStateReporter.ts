/*
 * Builds the message that tells the host the state of the view, with four flags for the parts that
 * differ from the message before. The reporter remembers those four parts from its last call,
 * compares the new ones with them by content, and then keeps the new ones for the next call. Equal
 * data in new objects therefore counts as unchanged.
 */
import type { LocatorJson } from "../../core/locators/Locator.ts";
import type { ReaderViewData } from "../../engine/view/ReaderViewState.ts";
import type { BridgePayload } from "../envelopes.ts";

type ComparedState = Pick<
	ReaderViewData,
	"activeTransform" | "readingPosition" | "visiblePages" | "visibleRange"
>;

/** Tells the host the state of the view, and which of its larger parts are others than last time. */
export class ModelStateReporter {
	/**
	 * Starts as a view with nothing in it: a first state with one visible page and no transform
	 * sets visiblePagesChanged but not activeTransformChanged.
	 */
	#last: ComparedState = {
		activeTransform: null,
		readingPosition: null,
		visiblePages: [],
		visibleRange: null,
	};

	/**
	 * Call it once for each message that is sent. A message made and dropped would move the
	 * baseline on and hide its changes from the host.
	 */
	createMessage(viewData: ReaderViewData): BridgePayload {
		const last = this.#last;
		const { activeRendererName, activeTransform, readingPosition, visiblePages, visibleRange } = viewData;
		this.#last = { activeTransform, readingPosition, visiblePages, visibleRange };
		// Null is kept apart because Number(null) is 0, which would read as the id of a renderer.
		return {
			type: "IViewModelStateDataChangedNotification",
			// The host names renderers by number, the engine by text.
			activeRendererId: activeRendererName === null ? null : Number(activeRendererName),
			activeTransformChanged: !isSameTransform(activeTransform, last.activeTransform),
			readingPositionChanged: !isSameLocator(readingPosition, last.readingPosition),
			viewData,
			visiblePagesChanged: !isSameList(visiblePages, last.visiblePages, isSamePage),
			visibleRangeChanged: !isSameLocator(visibleRange, last.visibleRange),
		};
	}
}

function isSameLocator(one: unknown, other: unknown): boolean {
	const [a, b] = [one, other] as (LocatorJson | null)[];
	// Two missing locators are the same; a missing one and a present one are not.
	if (!a || !b) {
		return !a && !b;
	}
	return a.sourceUrl === b.sourceUrl && isSameList(a.selectors, b.selectors, (x, y) => x === y);
}

/** Whether a gesture or an animation moves the pages makes no difference. */
function isSameTransform(a: ComparedState["activeTransform"], b: ComparedState["activeTransform"]): boolean {
	return a && b ? a.x === b.x && a.y === b.y && a.scale === b.scale : a === b;
}

type VisiblePageData = ComparedState["visiblePages"][number];

function isSamePage(a: VisiblePageData, b: VisiblePageData): boolean {
	return (
		a.readerDocumentIndexInSpine === b.readerDocumentIndexInSpine &&
		a.pageIndexInReflowedDocument === b.pageIndexInReflowedDocument &&
		a.pageSpreadSlot === b.pageSpreadSlot &&
		isSameLocator(a.rangeLocator, b.rangeLocator)
	);
}

function isSameList<T>(a: readonly T[], b: readonly T[], isSame: (a: T, b: T) => boolean): boolean {
	// Without the length check, [p1] would pass as the same as [p1, p2]. Order counts too.
	return a.length === b.length && a.every((item, index) => isSame(item, b[index] as T));
}
