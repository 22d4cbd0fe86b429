/*
 * Turns DOM events on annotation elements into engine events. One set of listeners on the given
 * element serves all annotations below it: handleEvent() reads the id from the event's target,
 * looks up the annotation and sends a mouse or pointer event through the engine's event bus.
 * Entering and leaving pass through the annotation's pointerPresence first, because one annotation
 * can consist of several elements. The owner must call destroy() to take the listeners off again.
 */
import { BrowserDetector } from "../../core/platform/BrowserDetector.ts";
import type { IReaderViewAnnotationLayer } from "../contracts/annotations.ts";
import {
	ReaderViewAnnotationMouseEngineEvent,
	type ReaderViewAnnotationMouseEngineEventRecord,
	type ReaderViewAnnotationMouseEngineEventType,
	ReaderViewAnnotationPointerEngineEvent,
	type ReaderViewAnnotationPointerEngineEventType,
} from "../events/annotationEvents.ts";
import type { PointerRecord } from "../events/inputEvents.ts";
import { getReaderDocumentEventState } from "../input/inputSources.ts";
import { copyMousePosition } from "../input/PointerTracking.ts";
import { ReadingSystemUtils } from "../ReadingSystemUtils.ts";
import { LongPressContextMenuEmulator } from "./LongPressContextMenuEmulator.ts";
import type { ReaderViewAnnotation } from "./ReaderViewAnnotation.ts";

/**
 * The capture flag is kept with the type because removeEventListener() finds a listener only with
 * the same flag it was added with.
 */
type Listening = readonly [type: string, capture: boolean];

const clicks: readonly Listening[] = [
	["contextmenu", false],
	["click", false],
];
// These don't bubble, so they are caught on their way down.
const pointerMoves: readonly Listening[] = [
	["pointerenter", true],
	["pointerleave", true],
];
const mouseMoves: readonly Listening[] = [
	["mouseenter", true],
	["mouseleave", true],
];

/** Hears what a pointer does on the annotations of one page, and tells the engine's listeners. */
export class AnnotationInput {
	readonly #layer: IReaderViewAnnotationLayer;
	readonly #element: HTMLElement;
	readonly #findAnnotation: (id: number) => ReaderViewAnnotation | undefined;
	readonly #listening: readonly Listening[];
	readonly #longPress: LongPressContextMenuEmulator | null;

	constructor(
		layer: IReaderViewAnnotationLayer,
		element: HTMLElement,
		findAnnotation: (id: number) => ReaderViewAnnotation | undefined,
	) {
		this.#layer = layer;
		this.#element = element;
		this.#findAnnotation = findAnnotation;
		// Either pointer or mouse events, but not both: a browser that sends both would otherwise
		// report each entering and leaving twice.
		this.#listening = [...clicks, ...("onpointerenter" in element ? pointerMoves : mouseMoves)];
		for (const [type, capture] of this.#listening) {
			element.addEventListener(type, this, capture);
		}
		const engine = layer.getReaderView().getReadingSystemEngine();
		// Null except on iOS, where the emulator stands in for the missing event. It has to listen
		// to the same kind of input as the views, touch or pointer events, hence the second
		// argument.
		this.#longPress = isLongPressEmulated()
			? new LongPressContextMenuEmulator(element, ReadingSystemUtils.isTouchEventsForced(engine))
			: null;
	}

	destroy(): void {
		this.#longPress?.destroy();
		for (const [type, capture] of this.#listening) {
			this.#element.removeEventListener(type, this, capture);
		}
	}

	handleEvent(event: Event): void {
		if (event.type === "contextmenu") {
			// The platform's menu would be about the elements that annotations are made of.
			event.preventDefault();
		}
		const element = event.target as HTMLElement;
		// The id that AnnotationDrawing wrote on the element leads back to the annotation: "12"
		// becomes 12. A target without an id gives NaN, and an event for which no annotation is
		// found ends here.
		const annotation = this.#findAnnotation(Number.parseInt(element.dataset.id ?? "", 10));
		if (!annotation) {
			return;
		}
		switch (event.type) {
			case "click":
				this.#emitMouseEvent("annotationClick", annotation, event as MouseEvent);
				break;
			case "contextmenu":
				// A finger that rests on a mark while another one zooms the page is no long press.
				if (!this.#layer.getReaderView().getActiveGestureType()) {
					this.#emitMouseEvent("annotationContextMenu", annotation, event as MouseEvent);
				}
				break;
			case "pointerenter":
			case "mouseenter":
				// The event goes out only if enter() confirms it, so the pointer's way from one
				// rectangle to the next of the same annotation can be told from a real arrival.
				if (annotation.pointerPresence.enter(element)) {
					this.#emitPointerEvent("annotationPointerEnter", annotation, event as MouseEvent);
				}
				break;
			// Only "pointerleave" and "mouseleave" come here, as no other types are listened to. A
			// new type in the lists above needs a case of its own.
			default:
				annotation.pointerPresence.leave(element, () => {
					// Tested inside the callback and not before it, because the annotation may
					// have been destroyed by the time the callback runs.
					if (!annotation.isDestroyed()) {
						this.#emitPointerEvent("annotationPointerLeave", annotation, event as MouseEvent);
					}
				});
		}
	}

	#emitMouseEvent(
		type: ReaderViewAnnotationMouseEngineEventType,
		annotation: ReaderViewAnnotation,
		event: MouseEvent,
	): void {
		this.#emit(new ReaderViewAnnotationMouseEngineEvent(type, this.#createRecord(annotation, event), event));
	}

	#emitPointerEvent(
		type: ReaderViewAnnotationPointerEngineEventType,
		annotation: ReaderViewAnnotation,
		event: MouseEvent & Partial<PointerRecord>,
	): void {
		// Plain mouse events lack these fields. They are reported as a primary pointer of type
		// "mouse" with the id -1, so listeners get a complete record either way.
		const { isPrimary = true, pointerId = -1, pointerType = "mouse" } = event;
		const record = { ...this.#createRecord(annotation, event), isPrimary, pointerId, pointerType };
		this.#emit(new ReaderViewAnnotationPointerEngineEvent(type, record, event));
	}

	#emit(event: ReaderViewAnnotationMouseEngineEvent): void {
		this.#layer.getReaderView().getReadingSystemEngine().getEventBus().emit(event);
	}

	#createRecord(
		annotation: ReaderViewAnnotation,
		event: MouseEvent,
	): ReaderViewAnnotationMouseEngineEventRecord {
		// An event that a script dispatched has isTrusted false, and therefore counts as not
		// generated by the user either.
		return {
			...copyMousePosition(event),
			annotation,
			annotationLayer: this.#layer,
			cancelable: event.cancelable,
			isTrusted: event.isTrusted,
			readerDocumentEventState: getReaderDocumentEventState(event.defaultPrevented),
			readerView: this.#layer.getReaderView(),
			userGenerated: event.isTrusted,
		};
	}
}

/** iOS sends no "contextmenu" for a press on plain elements. */
export function isLongPressEmulated(): boolean {
	return BrowserDetector.isIosDevice();
}
