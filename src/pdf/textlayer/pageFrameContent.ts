/*
 * Makes the object through which the frame's listeners ask about a page: where a pointer or a
 * range lies, what the input is aimed at and which text is selected. Positions in the frame are
 * first moved to count from the root's corner, and PagePlaces then turns them into content
 * locations.
 */
import { EngineEventTargetFrameworkComponent } from "../../core/readingsystem/engineEventEnumerations.ts";
import type { IContentLocation } from "../../engine/contracts/content.ts";
import type { EngineEventTarget } from "../../engine/events/EngineEventTarget.ts";
import type { SelectableContent } from "../../engine/input/FrameSelection.ts";
import type { FrameContent, FrameWindow } from "../../engine/input/frameContent.ts";
import type { PdfRect } from "../PdfFragmentSelector.ts";
import type { TextLayerParts } from "./PdfTextLayerFrame.ts";
import { getSelectionText, measureSelectedColumns } from "./selectionText.ts";

/** Where things are on a page, for those who listen to the frame of its text. */
export function createPageFrameContent(
	window: FrameWindow,
	{ context, places, readerDocument }: TextLayerParts,
): FrameContent & SelectableContent {
	// A function, so that each question measures the root anew and no old position is used.
	const getOrigin = () => window.document.documentElement.getBoundingClientRect();
	return {
		context,
		window,
		// A getter, so that the option is looked up each time it is asked for.
		get locatesMoves() {
			return readerDocument.getReaderPublication().getCurrentOptions()
				.includeContentLocationInPointerMoveEvents;
		},
		locate({ pageX, pageY }) {
			// Input without a position gets the location of the reader document. A coordinate of 0
			// is a real position and passes this test.
			if (pageX === undefined || pageY === undefined) {
				return readerDocument.getContentLocation();
			}
			const { left, top } = getOrigin();
			return places.createContentLocation({ x: pageX - left, y: pageY - top, width: 0, height: 0 });
		},
		identify: (_input, location) => ({ target: createPageEventTarget(location), mediaResource: null }),
		locateRange(range) {
			const { left, top } = getOrigin();
			const toPage = ({ x, y, width, height }: PdfRect) => ({ x: x - left, y: y - top, width, height });
			// A caret has no text to measure, so its own box gives the location. Any other range
			// gives a list of rectangles, each moved to page coordinates, and these make one text
			// location.
			return range.collapsed
				? places.createContentLocation(toPage(range.getBoundingClientRect()))
				: places.createTextLocation(measureSelectedColumns(range).map(toPage));
		},
		// getRangeAt(0) throws if the selection has no range, so the caller must make sure that
		// there is one.
		getSelectedText: (selection) => getSelectionText(selection.getRangeAt(0)),
	};
}

/** A page has no elements of its own to tell of. */
export function createPageEventTarget(contentLocation: IContentLocation | null): EngineEventTarget {
	return {
		contentLocation,
		frameworkComponent: EngineEventTargetFrameworkComponent.READER_DOCUMENT,
		mediaType: "",
		nodeData: null,
	};
}
