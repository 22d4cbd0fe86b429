/*
 * Adapts a document's events object to the interface by which the engine's input code asks about a
 * frame. An event is first located, and identify then takes that location to build the target.
 * Ranges go another way, through DOM positions to a content location, and the way selected text is
 * read depends on whether the document is reflowable.
 */
import type { SelectableContent } from "../../../engine/input/FrameSelection.ts";
import type { FrameContent, FrameWindow } from "../../../engine/input/frameContent.ts";
import { domPositionFromPoint } from "../dom/domPositions.ts";
import { type DocumentEngineEvents, toElement } from "./DocumentEngineEvents.ts";
import { getPlacedText } from "./getPlacedText.ts";
import { getTextWithoutReadings } from "./getTextWithoutReadings.ts";
import { createMediaResourceForElement } from "./MediaResource.ts";

/** Moves come a hundred times a second, and nobody asks what picture they cross. */
const typesWithMedia: ReadonlySet<string> = new Set(["click", "dblclick", "pointerdown", "pointerup"]);

/** Where and what the elements of a document are, for those who listen to its frame. */
export function createDocumentFrameContent(
	window: FrameWindow,
	events: DocumentEngineEvents,
	locatesMoves: boolean,
): FrameContent & SelectableContent {
	const { context, locatorContext, processedDocument } = events;
	return {
		context,
		window,
		locatesMoves,
		locate: ({ target }) => events.createLocation(target),
		identify({ target, type }, location) {
			// For other types, such as pointermove, the element stays null, and with it the media
			// resource.
			const element = typesWithMedia.has(type) ? toElement(target) : null;
			return {
				target: events.createTarget(target, location),
				mediaResource: element && createMediaResourceForElement(element, processedDocument),
			};
		},
		locateRange({ startContainer, startOffset, endContainer, endOffset, collapsed }) {
			const start = domPositionFromPoint(startContainer, startOffset);
			// A collapsed range is located by its start alone; without a position for the start
			// the result is null.
			const end = collapsed ? null : domPositionFromPoint(endContainer, endOffset);
			return start && locatorContext.createContentLocationFromPreparedDom(start, end, processedDocument);
		},
		getSelectedText: processedDocument.getReaderDocument().isReflowable()
			? getTextWithoutReadings
			: getPlacedText,
	};
}
