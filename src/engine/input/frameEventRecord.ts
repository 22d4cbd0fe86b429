import type { IEngineEventReaderView } from "../events/EngineEvent.ts";
import type { EngineEventTarget } from "../events/EngineEventTarget.ts";
import type {
	IEngineEventMediaResource,
	MouseEngineEventRecord,
	MousePositionRecord,
	PointerEngineEventRecord,
} from "../events/inputEvents.ts";
import { getReaderDocumentEventState } from "./inputSources.ts";
import type { PointerReport } from "./PointerTracking.ts";

/** Where a frame shows its content in the reader page, and how much it is enlarged there. */
export interface FramePlacement {
	readonly left: number;
	readonly top: number;
	readonly scale: number;
}

/** Read at each event: the reader may have zoomed and panned since the last one. */
export function getFramePlacement(frameWindow: Window): FramePlacement {
	const frame = frameWindow.frameElement;
	if (!frame) {
		return { left: 0, top: 0, scale: 1 };
	}
	const { left, top, width } = frame.getBoundingClientRect();
	return { left, top, scale: frameWindow.innerWidth > 0 ? width / frameWindow.innerWidth : 1 };
}

/** What the event inside the frame can't tell. */
export interface FrameEventContext {
	readonly placement: FramePlacement;
	readonly readerView: IEngineEventReaderView;
	readonly target: EngineEventTarget | null;
	readonly mediaResource: IEngineEventMediaResource | null;
}

/** Record of the engine event that tells of a click inside a frame. */
export function createFrameMouseEventRecord(
	event: MousePositionRecord & { readonly isTrusted: boolean; readonly defaultPrevented: boolean },
	context: FrameEventContext,
): MouseEngineEventRecord {
	return {
		...toReaderPagePosition(event, context.placement),
		cancelable: true,
		isTrusted: event.isTrusted,
		mediaResource: context.mediaResource,
		readerDocumentEventState: getReaderDocumentEventState(event.defaultPrevented),
		readerView: context.readerView,
		target: context.target,
		userGenerated: event.isTrusted,
	};
}

/** The same for one step of a pointer. */
export function createFramePointerEventRecord(
	report: PointerReport,
	context: FrameEventContext,
): PointerEngineEventRecord {
	return {
		...createFrameMouseEventRecord({ ...report, defaultPrevented: report.isDefaultPrevented }, context),
		cancelable: report.cancelable,
		isPrimary: report.isPrimary,
		pointerId: report.pointerId,
		pointerType: report.pointerType,
	};
}

function toReaderPagePosition(
	{ buttons, clientX, clientY, ctrlKey, metaKey, screenX, screenY }: MousePositionRecord,
	{ left, top, scale }: FramePlacement,
): MousePositionRecord {
	const x = clientX * scale + left;
	const y = clientY * scale + top;
	return {
		buttons,
		clientX: x,
		clientY: y,
		ctrlKey,
		metaKey,
		pageX: x + window.scrollX,
		pageY: y + window.scrollY,
		screenX,
		screenY,
	};
}
