import { bodyOf, rootOf } from "../../../../core/dom/documentMembers.ts";
import { isWebKit } from "../../../../core/platform/isWebKit.ts";
import {
	type ActivePointer,
	type PointerReport,
	PointerTracking,
} from "../../../../engine/input/PointerTracking.ts";
import { findScrolling, isSideways } from "../../../../engine/input/scrollingBoxes.ts";
import { TouchMouseTracking } from "../../../../engine/input/TouchMouseTracking.ts";
import { IFrameMessageType, type InitMessage } from "../../scripted/iframeMessages.ts";
import { isIos } from "../appleSystem.ts";
import type { HostChannel } from "../HostChannel.ts";
import { overrideMethod } from "../platform/memberOverride.ts";
import type { DocumentEventInterceptor } from "./DocumentEventInterceptor.ts";
import { createWindowFields, getNodePosition, noPosition } from "./eventFields.ts";
import { guardAgainstIosZoom } from "./iosZoomGuard.ts";

type PointerOptions = Pick<
	InitMessage,
	"forceTouchEvents" | "includeContentLocationInPointerMoveEvents" | "isMouseSwipeNavigationAllowed"
>;

/** Browsers scroll texts in them, and move the handles of sliders and players. */
const controls = "audio, input, textarea, video";

/** Tells how pointers go down, move and are lifted. */
export class PointerReporter {
	readonly #interceptor: DocumentEventInterceptor;
	readonly #host: HostChannel;
	readonly #reportsMovePositions: boolean;
	readonly #tracking: PointerTracking | TouchMouseTracking;
	#lastTarget: EventTarget | null = null;
	#isTouchTaken = false;
	/** The same before the tracking captures the pointer. */
	#isPressTaken = false;
	/** Browsers would scroll under the finger. */
	#isDrawing = false;

	constructor(interceptor: DocumentEventInterceptor, host: HostChannel, options: PointerOptions) {
		this.#interceptor = interceptor;
		this.#host = host;
		this.#reportsMovePositions = options.includeContentLocationInPointerMoveEvents;
		const inputWindow = interceptor.createInputWindow();
		const parts = {
			startTarget: inputWindow,
			window: inputWindow,
			report: (report: PointerReport) => this.#report(report),
		};
		if (!options.forceTouchEvents && "onpointerdown" in window) {
			const isMouseSwipeAllowed = options.isMouseSwipeNavigationAllowed;
			this.#tracking = new PointerTracking({
				...parts,
				...(!isWebKit() && { isGestureActive: isForReader }),
				isMouseSwipeAllowed,
			});
			// Books keep what is dragged from the reader in several ways. Touch events follow those of the pointer.
			interceptor.addHandler(
				"pointerdown",
				() => {
					this.#isTouchTaken = false;
				},
				"capture",
			);
			interceptor.addHandler("pointerdown", (event) => {
				this.#isDrawing = interceptor.isProcessed(event) && isDrawingArea(event.target);
				this.#isPressTaken = this.#isTouchTaken || this.#isDrawing;
			});
			overrideMethod(window.Element.prototype, "setPointerCapture", (_element, args, platform) => {
				this.#isTouchTaken = true;
				platform(...args);
			});
			for (const type of ["touchstart", "touchmove"]) {
				interceptor.addHandler(type, (event) => {
					if (this.#isDrawing && type === "touchmove") {
						event.preventDefault();
					}
					this.#isTouchTaken ||= event.defaultPrevented;
				});
			}
			return;
		}
		this.#tracking = new TouchMouseTracking({ ...parts, isContentFrame: true });
		const body = bodyOf(document);
		if (body && isIos()) {
			guardAgainstIosZoom(body, interceptor);
		}
	}

	/** Pointers that go down from now on are reported. */
	show(): void {
		this.#tracking.enable();
		const root = rootOf(document);
		if (root && this.#tracking instanceof TouchMouseTracking) {
			// iOS sends touches to a frame only when its root listens to them, since after the frame was shown.
			this.#interceptor.runUnobserved(() => root.addEventListener("touchstart", () => {}));
		}
	}

	#report(report: PointerReport): void {
		const { type, domEvent, target, cancelable, isDefaultPrevented, ...place } = report;
		if (type === "pointerdown") {
			this.#isTouchTaken = this.#isPressTaken;
		}
		const hasPosition =
			type === "pointerdown" ||
			type === "pointerup" ||
			(type === "pointermove" && this.#reportsMovePositions);
		const isSameTarget = type === "pointermove" && target === this.#lastTarget;
		this.#lastTarget = target;
		this.#host.notify({
			type: IFrameMessageType.POINTER_EVENT,
			engineEventType: type,
			engineEventDef: {
				...place,
				...createWindowFields(domEvent, this.#interceptor),
				...(hasPosition ? getNodePosition(target) : noPosition),
				defaultPrevented: isDefaultPrevented || this.#isTouchTaken || isSlider(target),
				href: "",
				nodeData: isSameTarget ? undefined : this.#interceptor.getNodeData(domEvent),
			},
		});
	}
}

/** Whether neither the browser nor something in the document has a use for a finger that moves over this place. */
function isForReader(target: EventTarget | null, finger?: ActivePointer): boolean {
	const root = rootOf(document);
	if (!root || !finger || !(target instanceof Element) || Element.prototype.closest.call(target, controls)) {
		return false;
	}
	const isAcross = isSideways(finger);
	const isPanned = !isAcross && getComputedStyle(root).touchAction !== "none";
	return !isPanned && findScrolling(target, isAcross) !== "scrolling";
}

/** Browsers move its handle without preventing anything. */
function isSlider(target: EventTarget | null): boolean {
	return target instanceof Element && Element.prototype.matches.call(target, "input[type=range]");
}

/** A canvas with a `touch-action`. Its value tells nothing: the reader puts its own into the book's styles. */
function isDrawingArea(target: EventTarget | null): boolean {
	return (
		target instanceof Element &&
		Element.prototype.matches.call(target, "canvas") &&
		getComputedStyle(target).touchAction !== "auto"
	);
}
