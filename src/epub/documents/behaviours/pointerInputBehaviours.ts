/*
 * Follows pointers inside a document's frame and emits them as engine events. The factory matches
 * the root element once and picks one of two behaviours, by pointer events or by touch and mouse
 * events. Both hand the same kind of report to the factory's emit method, which adds the frame's
 * placement, the target and, for presses, the media resource. Tracking runs between attach and
 * detach.
 */
import { bodyOf, rootOf, windowOf } from "../../../core/dom/documentMembers.ts";
import { BrowserDetector } from "../../../core/platform/BrowserDetector.ts";
import { PointerEngineEvent } from "../../../engine/events/inputEvents.ts";
import { createFramePointerEventRecord, getFramePlacement } from "../../../engine/input/frameEventRecord.ts";
import { addIosZoomPreventer } from "../../../engine/input/iosZoomPreventer.ts";
import { type PointerReport, PointerTracking } from "../../../engine/input/pointerTracking.ts";
import { TouchMouseTracking } from "../../../engine/input/touchMouseTracking.ts";
import { ReadingSystemUtils } from "../../../engine/ReadingSystemUtils.ts";
import { type DocumentEngineEvents, toElement } from "./documentEngineEvents.ts";
import type { IElementBehaviour, IElementBehaviourFactory } from "./ElementBehaviourRegistry.ts";
import { createMediaResourceForElement } from "./MediaResource.ts";

const zoomPreventerZIndex = -10_000_000;

type FrameWindow = NonNullable<Document["defaultView"]>;

/** Chooses how the pointers inside a document are followed. */
export class PointerInputBehaviourFactory implements IElementBehaviourFactory {
	readonly #events: DocumentEngineEvents;
	readonly #reportsMoveLocations: boolean;

	constructor(events: DocumentEngineEvents, reportsMoveLocations: boolean) {
		this.#events = events;
		this.#reportsMoveLocations = reportsMoveLocations;
	}

	matchesElement(element: Element, _localName: string, document: Document): boolean {
		// Both behaviours listen on the window, so a document without one gets none.
		return element === rootOf(document) && windowOf(document) !== null;
	}

	isSingleUse(): boolean {
		return true;
	}

	createBehaviour(element: Element): IElementBehaviour {
		const frameWindow = windowOf(element.ownerDocument) ?? window;
		// Keeps the window at hand, because the frame's placement is read anew for each report.
		const report = (pointer: PointerReport): void => this.#emit(pointer, frameWindow);
		const engine = this.#events.context.getReaderView().getReadingSystemEngine();
		// Touch and mouse events are used when the engine forces them or the frame's window knows
		// no pointer events.
		return ReadingSystemUtils.isTouchEventsForced(engine) || !("onpointerdown" in frameWindow)
			? new TouchMouseBehaviour(frameWindow, report)
			: new PointerEventBehaviour(frameWindow, this.#isMouseSwipeAllowed(), report);
	}

	#isMouseSwipeAllowed(): boolean {
		// Read once, when the behaviour is created: a later change of the option doesn't reach a
		// tracking that exists already.
		return this.#events.context.getReaderViewOptions().gestureOptions.swipeNavigation.pointerTypes.mouse;
	}

	#emit(report: PointerReport, frameWindow: FrameWindow): void {
		const { type, target } = report;
		const isPress = type === "pointerdown" || type === "pointerup";
		const element = isPress ? toElement(target) : null;
		// Locating is spared where nobody needs it: a pointerdown has a location, a pointermove
		// only if the factory was told to report them, and a pointercancel has none.
		const hasLocation = isPress || (type === "pointermove" && this.#reportsMoveLocations);
		const { context, processedDocument } = this.#events;
		const record = createFramePointerEventRecord(report, {
			placement: getFramePlacement(frameWindow),
			readerView: context.getReaderView(),
			target: this.#events.createTarget(target, hasLocation ? this.#events.createLocation(target) : null),
			mediaResource: element && createMediaResourceForElement(element, processedDocument),
		});
		this.#events.emit(new PointerEngineEvent(type, record));
	}
}

/**
 * Leaves the work to the tracking, which gets the frame's window both as the place where pointers
 * start and as the window to follow them in.
 */
export class PointerEventBehaviour implements IElementBehaviour {
	readonly #tracking: PointerTracking;

	constructor(
		frameWindow: FrameWindow,
		isMouseSwipeAllowed: boolean,
		report: (report: PointerReport) => void,
	) {
		this.#tracking = new PointerTracking({
			startTarget: frameWindow,
			window: frameWindow,
			isMouseSwipeAllowed,
			report,
		});
	}

	attach(): void {
		this.#tracking.enable();
	}

	detach(): void {
		this.#tracking.disable();
	}
}

export class TouchMouseBehaviour implements IElementBehaviour {
	readonly #window: FrameWindow;
	readonly #hasTouch: boolean;
	readonly #tracking: TouchMouseTracking;
	#removeZoomPreventer: (() => void) | null = null;

	constructor(frameWindow: FrameWindow, report: (report: PointerReport) => void) {
		this.#window = frameWindow;
		// Decides both about the zoom preventer below and about the touch handler that show sets.
		this.#hasTouch = "ontouchstart" in frameWindow;
		this.#tracking = new TouchMouseTracking({
			startTarget: frameWindow,
			window: frameWindow,
			isContentFrame: true,
			report,
		});
		const body = bodyOf(frameWindow.document);
		// Added at construction rather than in attach, and only for a touch device with iOS whose
		// document has a body.
		if (body && this.#hasTouch && BrowserDetector.isIosDevice()) {
			this.#removeZoomPreventer = addIosZoomPreventer(body, zoomPreventerZIndex);
		}
	}

	attach(): void {
		this.#tracking.enable();
	}

	show(): void {
		if (this.#hasTouch) {
			// iOS sends touches to a frame only when its root has a handler, set after the frame was shown.
			this.#window.setTimeout(() => {
				// Looked up when the timer fires, since the document may have no root by then.
				const root = rootOf(this.#window.document) as HTMLElement | null;
				if (root) {
					root.ontouchstart = () => {};
				}
			}, 0);
		}
	}

	detach(): void {
		this.#tracking.disable();
		this.#removeZoomPreventer?.();
		// Forgotten after the call, so that a second detach doesn't remove it twice.
		this.#removeZoomPreventer = null;
	}
}
