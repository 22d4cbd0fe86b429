import { RuntimePlatform } from "../../core/platform/RuntimePlatform.ts";
import { ReaderDocumentEventState } from "../../core/readingsystem/engineEventEnumerations.ts";
import type { EngineEventDispatcher } from "../events/EngineEventDispatcher.ts";
import { PointerEngineEvent } from "../events/inputEvents.ts";
import type { ReaderView } from "../view/ReaderView.ts";
import type { ReaderViewPropertyStore } from "../view/ReaderViewPropertyStore.ts";
import type { RendererRuntime } from "../view/rendererTypes.ts";
import type { PointerReport } from "./PointerTracking.ts";
import { touchActionValue } from "./touchAction.ts";

/** Turns one kind of input on the reader page into engine events. */
export interface InputSource {
	enable(): void;
	disable(): void;
}

export interface InputSourceParts {
	/** The element that the runtime draws in. */
	readerViewElement: HTMLElement;
	/** That element, or the whole page. */
	listenerTarget: Element;
	window: Window;
	readerView: ReaderView;
	runtime: RendererRuntime;
	dispatcher: EngineEventDispatcher;
	properties: ReaderViewPropertyStore;
}

export function getReaderDocumentEventState(isDefaultPrevented: boolean): ReaderDocumentEventState {
	return isDefaultPrevented
		? ReaderDocumentEventState.DEFAULT_PREVENTED
		: ReaderDocumentEventState.NOT_PROCESSED;
}

export function emitPointerEngineEvent(
	report: PointerReport,
	{ readerView, dispatcher }: InputSourceParts,
): void {
	const { type, domEvent, target, isDefaultPrevented, ...position } = report;
	const hasTarget = target !== null && (type === "pointerdown" || type === "pointerup");
	const event = new PointerEngineEvent(
		type,
		{
			...position,
			mediaResource: null,
			readerDocumentEventState: getReaderDocumentEventState(isDefaultPrevented),
			readerView,
			target: hasTarget ? dispatcher.getEngineEventTargetForTopFrameEvent(target) : null,
			userGenerated: report.isTrusted,
		},
		domEvent,
	);
	readerView.getReadingSystemEngine().getEventBus().emit(event);
}

/** Must be set before a touch begins, or the browser takes the touch for a pan of its own. */
export function applyTouchAction(
	element: HTMLElement,
	runtime: Pick<RendererRuntime, "isNativePanXAllowed" | "isNativePanYAllowed">,
): void {
	element.style.touchAction = touchActionValue(
		RuntimePlatform.isCssDeclarationSupported("touch-action", "pan-x"),
		runtime.isNativePanXAllowed(),
		runtime.isNativePanYAllowed(),
	);
}
