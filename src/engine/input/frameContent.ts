import type { IContentLocation } from "../contracts/content.ts";
import type { EngineEvent } from "../events/EngineEvent.ts";
import type { EngineEventTarget } from "../events/EngineEventTarget.ts";
import type { IEngineEventMediaResource } from "../events/inputEvents.ts";
import type { IRenderableDocumentContext } from "../view/renderableTypes.ts";
import { type FrameEventContext, getFramePlacement } from "./frameEventRecord.ts";

export type FrameWindow = NonNullable<Document["defaultView"]>;

/** What the reader does in a frame. Keys have no position. */
export interface FrameInput {
	readonly type: string;
	readonly target: EventTarget | null;
	readonly pageX?: number;
	readonly pageY?: number;
}

export interface FrameHit {
	readonly target: EngineEventTarget;
	readonly mediaResource: IEngineEventMediaResource | null;
}

/** What a format tells of the content that it shows in a frame. */
export interface FrameContent {
	readonly context: IRenderableDocumentContext;
	readonly window: FrameWindow;
	/** Whether moving pointers are located too. */
	readonly locatesMoves: boolean;
	/** Where this is; null outside of the content. */
	locate(input: FrameInput): IContentLocation | null;
	/** What was hit there. */
	identify(input: FrameInput, location: IContentLocation | null): FrameHit;
}

/** Hears one kind of input in a frame, from its making to its end. */
export interface FrameListener {
	/** To be called whenever the frame is shown. */
	show?(): void;
	destroy(): void;
}

export function createFrameEventContext(
	content: FrameContent,
	input: FrameInput,
	location: IContentLocation | null,
): FrameEventContext {
	return {
		...content.identify(input, location),
		placement: getFramePlacement(content.window),
		readerView: content.context.getReaderView(),
	};
}

/** Every listener has been called when this returns. */
export function emitEngineEvent(event: EngineEvent, context: IRenderableDocumentContext): void {
	context.getReaderView().getReadingSystemEngine().getEventBus().emit(event);
}
