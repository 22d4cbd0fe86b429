/*
 * Supplies what an engine event about a page needs: the place under a pointer, the context with
 * its target, and the way to the event bus. A handler gets the location first, puts it into a
 * context, makes its event from that and emits it last. No state is kept between the calls.
 */
import { EngineEventTargetFrameworkComponent } from "../../core/readingsystem/engineEventEnumerations.ts";
import type { EngineEvent } from "../../engine/events/EngineEvent.ts";
import type { EngineEventTarget } from "../../engine/events/EngineEventTarget.ts";
import { type FrameEventContext, getFramePlacement } from "../../engine/input/frameEventRecord.ts";
import type { PdfContentLocation } from "../location/PdfContentLocation.ts";
import type { FrameWindow, TextLayerParts } from "./PdfTextLayerFrame.ts";

/** The place on the page under a pointer. */
export function createPointerLocation(
	{ pageX, pageY }: { pageX: number; pageY: number },
	frameWindow: FrameWindow,
	{ places }: TextLayerParts,
): PdfContentLocation {
	// Places count from the upper left corner of the root. The box has no width or height because
	// a pointer is a point.
	const { left, top } = frameWindow.document.documentElement.getBoundingClientRect();
	return places.createContentLocation({ x: pageX - left, y: pageY - top, width: 0, height: 0 });
}

/**
 * The location may be null, for an event that tells no place; the target then carries the null on.
 */
export function createFrameEventContext(
	frameWindow: FrameWindow,
	{ context }: TextLayerParts,
	contentLocation: PdfContentLocation | null,
): FrameEventContext {
	return {
		mediaResource: null,
		placement: getFramePlacement(frameWindow),
		readerView: context.getReaderView(),
		target: createPageEventTarget(contentLocation),
	};
}

/** A page has no elements of its own to tell of. */
export function createPageEventTarget(contentLocation: PdfContentLocation | null): EngineEventTarget {
	return {
		contentLocation,
		frameworkComponent: EngineEventTargetFrameworkComponent.READER_DOCUMENT,
		mediaType: "",
		nodeData: null,
	};
}

export function emitEngineEvent(event: EngineEvent, { context }: Pick<TextLayerParts, "context">): void {
	context.getReaderView().getReadingSystemEngine().getEventBus().emit(event);
}
