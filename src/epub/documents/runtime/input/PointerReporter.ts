import { bodyOf, rootOf } from "../../../../core/dom/documentMembers.ts";
import { type PointerReport, PointerTracking } from "../../../../engine/input/pointerTracking.ts";
import { TouchMouseTracking } from "../../../../engine/input/touchMouseTracking.ts";
import { IFrameMessageType, type InitMessage } from "../../scripted/iframeMessages.ts";
import { isIos } from "../appleSystem.ts";
import type { HostChannel } from "../HostChannel.ts";
import type { DocumentEventInterceptor } from "./DocumentEventInterceptor.ts";
import { createPlaceFields, getNodePosition, noPosition } from "./eventFields.ts";
import { guardAgainstIosZoom } from "./iosZoomGuard.ts";

type PointerOptions = Pick<
	InitMessage,
	"forceTouchEvents" | "includeContentLocationInPointerMoveEvents" | "isMouseSwipeNavigationAllowed"
>;

/** Tells how pointers go down, move and are lifted. */
export class PointerReporter {
	readonly #interceptor: DocumentEventInterceptor;
	readonly #host: HostChannel;
	readonly #reportsMovePositions: boolean;
	readonly #tracking: PointerTracking | TouchMouseTracking;
	#lastTarget: EventTarget | null = null;
	#isTouchTaken = false;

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
			this.#tracking = new PointerTracking({ ...parts, isMouseSwipeAllowed });
			// Books keep what is dragged from the reader by touch events as well, which follow those of the pointer.
			for (const type of ["touchstart", "touchmove"]) {
				interceptor.addHandler(type, (event) => {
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
		const { type, domEvent, target } = report;
		this.#isTouchTaken &&= type !== "pointerdown";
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
				...createPlaceFields(report, domEvent, this.#interceptor),
				...(hasPosition ? getNodePosition(target) : noPosition),
				defaultPrevented: report.isDefaultPrevented || this.#isTouchTaken || isSlider(target),
				href: "",
				isPrimary: report.isPrimary,
				nodeData: isSameTarget ? undefined : this.#interceptor.getNodeData(domEvent),
				pointerId: report.pointerId,
				pointerType: report.pointerType,
			},
		});
	}
}

/** Browsers move its handle without preventing anything. */
function isSlider(target: EventTarget | null): boolean {
	return target instanceof Element && Element.prototype.matches.call(target, "input[type=range]");
}
