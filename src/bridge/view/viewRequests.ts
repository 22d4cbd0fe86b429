/*
 * Builds the table of requests that the host waits on, in two groups: moving and reading in the
 * view, and transforms. A request reads its fields and returns a value or a promise, which
 * ViewChannel awaits before it answers; one that returns nothing is answered without fields. Page
 * lookups go through PageProgression, so they also work while pages are being counted anew, if the
 * last timeline still holds. Navigation first tries to attach the view to its element.
 */
import type { Length, LengthUnit } from "../../core/util/LengthUtils.ts";
import type { LocatorInput } from "../../engine/contracts/publication.ts";
import { EngineError, EngineErrorType } from "../../engine/EngineError.ts";
import { BackgroundWork } from "../../engine/support/BackgroundWork.ts";
import type { ReaderView } from "../../engine/view/ReaderView.ts";
import { type Rect, VisibleContentRects } from "../../engine/view/VisibleContentRects.ts";
import type { BridgePayload } from "../envelopes.ts";
import { readNumber, readOptionalRecord, readRecord, readText } from "../payloadFields.ts";
import type { MainViewElement } from "./MainViewElement.ts";
import type { PageProgression } from "./PageProgression.ts";
import type { ViewFocus } from "./ViewFocus.ts";

/** Answers a record with the fields of the response, or nothing for a response without any. */
type ViewRequest = (payload: BridgePayload) => unknown;

interface ViewRequestParts {
	element: MainViewElement;
	focus: ViewFocus;
	pageProgression: PageProgression;
	view: ReaderView;
}

/** What the host asks of the view, by message type. */
export function createViewRequests(parts: ViewRequestParts): ReadonlyMap<string, ViewRequest> {
	// The two groups use different names; with a shared one, the transform request would win.
	return new Map(Object.entries({ ...createReadingRequests(parts), ...createTransformRequests(parts.view) }));
}

function createReadingRequests({ element, focus, pageProgression, view }: ViewRequestParts) {
	const requests: Record<string, ViewRequest> = {
		IViewGoToRequest(payload) {
			// The element may have got its size since the last attempt without a resize event. The
			// call does nothing if the view is attached already or the element still has no size,
			// and navigation goes on in either case.
			element.maybeCallRenderTo();
			return view.goTo(payload.locator as LocatorInput, readOptionalRecord(payload, "options"));
		},
		IViewGoToStartRequest() {
			element.maybeCallRenderTo();
			return view.goToStart();
		},
		IViewNextRequest: () => view.next(),
		IViewPreviousRequest: () => view.previous(),
		// Wrapped in a record, since the fields of the answer come from what a request returns.
		IViewScrollByRequest: (payload) => ({ didScroll: view.scrollBy(readLength(payload, "length")) }),
		// Answered once the focus has moved, which waits until the view is at rest. Requests that
		// come meanwhile are answered together with this one.
		IViewFocusOnReadingPositionRequest: (payload) =>
			focus.focusOnReadingPosition(readOptionalRecord(payload, "options") ?? {}),

		async IViewFetchLocatorFromPageIndexRequest(payload) {
			const pageIndex = readNumber(payload, "pageIndex");
			// getTimeline throws if there is no timeline to use; within an async function that
			// becomes a rejection like any other failure.
			return { locator: await pageProgression.getTimeline().fetchLocatorFromPageIndex(pageIndex) };
		},
		async IViewFetchLocatorFromPositionRequest(payload) {
			const record = readRecord(payload, "position");
			// Takes over the two known fields alone, so anything else in the host's record stays
			// behind.
			const position = { offset: readNumber(record, "offset"), pageIndex: readNumber(record, "pageIndex") };
			return { locator: await pageProgression.getTimeline().fetchLocatorFromPosition(position) };
		},
		async IViewFetchPositionFromLocatorRequest(payload) {
			const locator = payload.locator as LocatorInput;
			return { position: await pageProgression.getTimeline().fetchPositionFromLocator(locator) };
		},
		async IViewFetchRectsForVisibleContentRequest(payload) {
			return { result: await fetchRectsForVisibleContent(view, payload) };
		},
	};
	return requests;
}

function createTransformRequests(view: ReaderView) {
	// Fetched once, so all requests below work on the same transform manager.
	const transforms = view.getTransformManager();
	const readAnimation = (payload: BridgePayload) => readOptionalRecord(payload, "animationOptions");
	const requests: Record<string, ViewRequest> = {
		IViewApplyTransformRequest(payload) {
			const data = readOptionalRecord(payload, "transformData");
			// Without transformData no numbers are read, and the missing value itself is passed
			// on.
			const transform = data && {
				scale: readNumber(data, "scale"),
				x: readNumber(data, "x"),
				y: readNumber(data, "y"),
			};
			// Not returned, so the answer doesn't wait for the transform. The short forms below do
			// return what they call, and their answers wait for it if it is a promise.
			transforms.applyTransform(transform, readAnimation(payload));
		},
		IViewRemoveActiveTransformRequest: (payload) => transforms.removeActiveTransform(readAnimation(payload)),
		IViewZoomToClientPositionRequest: (payload) =>
			transforms.zoomToClientPosition(
				readNumber(payload, "clientX"),
				readNumber(payload, "clientY"),
				readNumber(payload, "scale"),
				readAnimation(payload),
			),
		// The settings lie under "options" here, not under "animationOptions" as for zooming to a
		// position.
		IViewZoomToClientRectRequest: (payload) =>
			transforms.zoomToClientRect(readRect(payload), readOptionalRecord(payload, "options")),
		// Each coordinate brings its own unit, while the request for a rect below has one unit for
		// all four numbers.
		IViewZoomToPublicationViewportPositionRequest: (payload) =>
			transforms.zoomToPublicationViewportPosition(
				readLength(payload, "x"),
				readLength(payload, "y"),
				readNumber(payload, "scale"),
				readAnimation(payload),
			),
		IViewZoomToPublicationViewportRectRequest: (payload) =>
			transforms.zoomToPublicationViewportRect(
				readRect(payload),
				readText(payload, "unit") as LengthUnit,
				readOptionalRecord(payload, "options"),
			),
		/** Answered before the zoom has ended. */
		IViewZoomToEventPositionRequest(payload) {
			const event = readRecord(payload, "eventData");
			const position = { clientX: readNumber(event, "clientX"), clientY: readNumber(event, "clientY") };
			transforms.zoomToEventPosition(position, readNumber(payload, "scale"), readAnimation(payload));
		},
	};
	return requests;
}

async function fetchRectsForVisibleContent(view: ReaderView, payload: BridgePayload): Promise<object> {
	// The index counts the pages visible now, which may be others than when the host last heard of
	// them. With two pages in view, index 2 finds nothing and fails as outdated.
	const page = view.getVisiblePages()[readNumber(payload, "visiblePageIndex")];
	if (!page) {
		throw new EngineError(EngineErrorType.VISIBLE_PAGE_OUTDATED);
	}
	const publication = page.getReaderDocument().getReaderPublication();
	// The locator is resolved in the publication of that page; without one the view gets null for
	// the location.
	const location = payload.locator
		? await publication.fetchContentLocation(payload.locator as LocatorInput)
		: null;
	const found = await view.fetchRectsForVisibleContent(
		page,
		location,
		readOptionalRecord(payload, "options"),
	);
	// A scrolled chapter has thousands, and to find out their places takes long.
	const work = new BackgroundWork();
	const rects: object[] = [];
	// Converts one rect at a time with a chance to pause after each, so a long list doesn't hold
	// up the page.
	for (const rect of found.rects) {
		rects.push(rect.toJSON());
		await work.rest();
	}
	const { boundingClientRect, contentLocation } = found;
	// The empty list keeps toJSON from converting the rects again in one go. Their converted form
	// has to come after the spread, or the empty list would replace it.
	return { ...new VisibleContentRects(boundingClientRect, contentLocation, []).toJSON(), rects };
}

/**
 * Reads a record of a number and its unit, found under the given name in the payload.
 */
function readLength(payload: BridgePayload, name: string): Length {
	const length = readRecord(payload, name);
	return { unit: readText(length, "unit") as LengthUnit, value: readNumber(length, "value") };
}

/**
 * The numbers carry no unit: whether they are client pixels or another measure depends on the
 * request that reads them.
 */
function readRect(payload: BridgePayload): Rect {
	const rect = readRecord(payload, "rect");
	return {
		x: readNumber(rect, "x"),
		y: readNumber(rect, "y"),
		width: readNumber(rect, "width"),
		height: readNumber(rect, "height"),
	};
}
