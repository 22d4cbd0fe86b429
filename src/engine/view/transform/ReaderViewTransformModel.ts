/*
 * Keeps the current zoom and position of a view's pages as one matrix and tells listeners when it
 * changes. Requests to zoom to a point or rectangle are turned into untransformed pixels of the
 * renderer element, then into a matrix that puts the point in the centre, which is clamped and
 * animated. At most one animation is held, and a new one aborts the one before. When the renderer
 * runtime changes, the limits are measured again and the matrix returns to identity.
 */
import { LumestraErrorType } from "../../../core/errors/LumestraError.ts";
import { logFailure } from "../../../core/logging/logFailure.ts";
import { ReaderViewGestureType } from "../../../core/readingsystem/viewEnumerations.ts";
import { type Length, type LengthUnit, LengthUtils } from "../../../core/util/LengthUtils.ts";
import { EngineError, EngineErrorType } from "../../EngineError.ts";
import { ReaderViewTransformEngineEvent } from "../../events/readerViewEvents.ts";
import type { IReaderViewModel } from "../readerViewModelTypes.ts";
import type { ActiveTransformData } from "../rendererTypes.ts";
import { parseEasing } from "./cubicBezierEasing.ts";
import { TransformAnimation } from "./TransformAnimation.ts";
import { type IBox, type IPoint, TransformMatrix } from "./TransformMatrix.ts";
import { clampTransform, measureTransformLimits, type TransformLimits } from "./transformLimits.ts";

export interface TransformAnimationSettings {
	durationMs?: number | undefined;
	/** A `cubic-bezier(…)` text. */
	easing?: string | undefined;
}

export interface ZoomToRectOptions {
	maxScaleFactor?: number | undefined;
	animationOptions?: TransformAnimationSettings | undefined;
}

/** Hosts send a box, the page's own rectangles also name their edges. */
export type RectInput = IBox | { left: number; top: number; right: number; bottom: number };

const defaultEasing = "cubic-bezier(0.4, 0.0, 0.2, 1)";

/** How the pages of a view are zoomed and moved. Only a runtime can be transformed, and each starts anew. */
export class ReaderViewTransformModel {
	readonly #model: IReaderViewModel;
	#matrix = TransformMatrix.identity;
	/** Null while there is no runtime. */
	#limits: TransformLimits | null = null;
	#animation: TransformAnimation | null = null;
	#userGestureActive = false;
	/**
	 * What the last event said. Comparing with it keeps repeated or unchanged states from being
	 * emitted again.
	 */
	#announced = { matrix: TransformMatrix.identity, userGestureActive: false, animating: false };

	constructor(model: IReaderViewModel) {
		this.#model = model;
		model.addEngineEventListener("activeRendererRuntimeConfigChanged", () => this.#startAnew());
		model.addEngineEventListener("activeGestureTypeChanged", () => {
			this.#userGestureActive = model.getActiveGestureType() === ReaderViewGestureType.PAN_ZOOM;
			this.#announce();
		});
	}

	/**
	 * Besides a measured runtime this needs a view that is neither navigating nor changing its
	 * renderer. The answer can change from one moment to the next, so ask right before a
	 * transform.
	 */
	canTransform(): boolean {
		return (
			this.#limits !== null &&
			this.#model.getCurrentRuntimeEntry() !== null &&
			!this.#model.isNavigating() &&
			!this.#model.isRendererTransitioning()
		);
	}

	isAnimating(): boolean {
		return this.#animation !== null;
	}

	getMatrix(): TransformMatrix {
		return this.#matrix;
	}

	/**
	 * Null means that nothing is going on at all. During a gesture or an animation there is data
	 * even if the matrix is identity at that moment.
	 */
	getActiveTransform(): ActiveTransformData | null {
		const animating = this.isAnimating();
		if (this.#matrix.isIdentity() && !animating && !this.#userGestureActive) {
			return null;
		}
		const { a: scale, e: x, f: y } = this.#matrix;
		return { animating, x, y, scale, userGestureActive: this.#userGestureActive };
	}

	/** Scrolled text isn't zoomed, and a zoom that nobody sees would keep swipes from changing the chapter. */
	clamp(matrix: TransformMatrix): TransformMatrix {
		const isZoomable = this.#model.getCurrentRuntimeEntry()?.host.isPanZoomAllowed();
		return this.#limits && isZoomable ? clampTransform(matrix, this.#limits) : TransformMatrix.identity;
	}

	/** Follows a gesture, without animation. */
	setMatrix(matrix: TransformMatrix): void {
		if (matrix.isValid()) {
			this.#matrix = matrix;
			this.#announce();
		} else {
			logFailure(invalidTransformError());
		}
	}

	/** Rejects with "ABORTED" when another change comes before the end. */
	animateTo(target: TransformMatrix, settings?: TransformAnimationSettings | null): Promise<void> {
		// Both checks come before the abort, so a request that can't be carried out leaves a
		// running animation alone. Only the limits are tested, not canTransform, which is what
		// lets a forced removal work during a navigation.
		if (!target.isValid()) {
			return Promise.reject(invalidTransformError());
		}
		if (!this.#limits) {
			return Promise.reject(cannotTransformError());
		}
		this.#abortAnimation();
		const durationMs = settings?.durationMs ?? this.#defaultDurationMs(target);
		// A hidden page gets no animation frames, and a navigation may be waiting for the end.
		if (this.#matrix.equals(target) || !(durationMs > 0) || document.hidden) {
			this.#matrix = target;
			this.#announce();
			return Promise.resolve();
		}
		return new Promise((resolve, reject) => {
			const animation = new TransformAnimation({
				from: this.#matrix,
				to: target,
				easing: parseEasing(settings?.easing ?? defaultEasing),
				durationMs,
				onFrame: (matrix, done) => {
					this.#matrix = matrix;
					if (done) {
						// Cleared before the announcement, so that the last event says the
						// animation is over. Code that awaits the promise still runs after that
						// event, since promise callbacks wait until the present call has ended.
						this.#animation = null;
						resolve();
					}
					this.#announce();
				},
				onAbort: () => reject(new EngineError(LumestraErrorType.ABORTED)),
			});
			// Stored before it plays, so that the first frame is already announced as part of an
			// animation.
			this.#animation = animation;
			animation.play();
		});
	}

	/** `force` is for the view itself, which has to remove the transform while it navigates. */
	removeActiveTransform(settings?: TransformAnimationSettings | null, force = false): Promise<void> {
		// With nothing to remove this succeeds even when the view can't be transformed. An
		// identity matrix alone isn't enough, because an animation may just be starting from it.
		if (this.#matrix.isIdentity() && !this.#animation) {
			return Promise.resolve();
		}
		return force || this.canTransform()
			? this.animateTo(TransformMatrix.identity, settings)
			: Promise.reject(cannotTransformError());
	}

	/** Brings what is at a position of the page to the centre. */
	async zoomToClientPosition(
		clientX: number,
		clientY: number,
		scale: number,
		settings?: TransformAnimationSettings | null,
	): Promise<void> {
		const element = this.#model.getCurrentRuntimeEntry()?.runtime.getRendererElement();
		if (!element) {
			throw cannotTransformError();
		}
		// This rectangle includes the present transform.
		const { x, y } = element.getBoundingClientRect();
		// Dividing by the present scale gives the position in untransformed pixels. At scale 2,
		// with the element's left edge at -100, a clientX of 300 gives (300 + 100) / 2 = 200.
		const point = { x: (clientX - x) / this.#matrix.a, y: (clientY - y) / this.#matrix.d };
		return this.#showAtCentre(this.#requireLimits(), point, scale, settings);
	}

	async zoomToClientRect(rect: RectInput, options?: ZoomToRectOptions | null): Promise<void> {
		const { bounds, maxScaleFactor } = this.#requireLimits();
		const { x, y, width, height } = toBox(rect);
		const scale = fittingScale(
			bounds,
			{ width: width / this.#matrix.a, height: height / this.#matrix.d },
			options?.maxScaleFactor ?? maxScaleFactor,
		);
		return this.zoomToClientPosition(x + width / 2, y + height / 2, scale, options?.animationOptions);
	}

	/** Percentages are of the area that shows pages. */
	async zoomToPublicationViewportPosition(
		x: Length,
		y: Length,
		scale: number,
		settings?: TransformAnimationSettings | null,
	): Promise<void> {
		const limits = this.#requireLimits();
		const { displayRect } = limits;
		// The lengths count from the corner of the display area, the point from that of the
		// renderer element. If the area starts at 100 and is 600 wide, 50 percent gives 100 + 300
		// = 400.
		const point = {
			x: displayRect.x + LengthUtils.getLengthAsCssPixels(x, displayRect.width),
			y: displayRect.y + LengthUtils.getLengthAsCssPixels(y, displayRect.height),
		};
		return this.#showAtCentre(limits, point, scale, settings);
	}

	async zoomToPublicationViewportRect(
		rect: RectInput,
		unit: LengthUnit,
		options?: ZoomToRectOptions | null,
	): Promise<void> {
		const limits = this.#requireLimits();
		const { bounds, displayRect, maxScaleFactor } = limits;
		const { x, y, width, height } = toBox(rect);
		// Each axis has its own reference length, so equal percentages can mean different pixel
		// sizes across and down.
		const horizontal = (value: number) =>
			LengthUtils.getLengthAsCssPixels({ value, unit }, displayRect.width);
		const vertical = (value: number) => LengthUtils.getLengthAsCssPixels({ value, unit }, displayRect.height);
		const centre = {
			x: displayRect.x + horizontal(x + width / 2),
			y: displayRect.y + vertical(y + height / 2),
		};
		const scale = fittingScale(
			bounds,
			{ width: horizontal(width), height: vertical(height) },
			options?.maxScaleFactor ?? maxScaleFactor,
		);
		return this.#showAtCentre(limits, centre, scale, options?.animationOptions);
	}

	/**
	 * Ends a running animation, whose promise rejects, and drops the limits, after which
	 * canTransform is false. No event is emitted.
	 */
	destroy(): void {
		this.#abortAnimation();
		this.#limits = null;
	}

	#showAtCentre(
		{ rendererBox }: TransformLimits,
		point: IPoint,
		scale: number,
		settings: TransformAnimationSettings | null | undefined,
	): Promise<void> {
		// Moves the origin to the centre, scales, then moves the point to the origin. For a box
		// 800 wide, scale 3 and point 200, the offset is 400 - 3 * 200 = -200, and the point lands
		// at 200 * 3 - 200 = 400. Clamping may then shift it off the centre, as near an edge.
		const target = TransformMatrix.of(scale, rendererBox.width / 2, rendererBox.height / 2);
		return this.animateTo(this.clamp(target.translate(-point.x, -point.y)), settings);
	}

	/**
	 * Throws, but the callers are async methods, so their callers see a rejected promise.
	 */
	#requireLimits(): TransformLimits {
		if (!this.#limits || !this.canTransform()) {
			throw cannotTransformError();
		}
		return this.#limits;
	}

	#defaultDurationMs(target: TransformMatrix): number {
		const { removeTransformAnimationDurationMs } = this.#model.getOptions().transformManagerOptions;
		// Without a duration from the caller, only the way back to identity is animated; any other
		// target is reached at once.
		return target.isIdentity() ? removeTransformAnimationDurationMs : 0;
	}

	#startAnew(): void {
		this.#abortAnimation();
		const entry = this.#model.getCurrentRuntimeEntry();
		this.#limits = entry
			? measureTransformLimits(
					{
						rendererElement: entry.runtime.getRendererElement(),
						containerElement: entry.host.getReaderViewElement(),
						displayRect: entry.runtime.getDisplayRect(),
					},
					this.#model.getOptions(),
				)
			: null;
		// The old matrix belonged to the former runtime's element. It is reset without animation
		// and announced last, when listeners can already use the new limits.
		this.#matrix = TransformMatrix.identity;
		this.#announce();
	}

	#abortAnimation(): void {
		const animation = this.#animation;
		// The field is emptied before the abort, so isAnimating is already false when the abort
		// handler runs. Nothing is announced here; callers that go on set the next state and
		// announce that.
		this.#animation = null;
		animation?.abort();
	}

	#announce(): void {
		const announced = this.#announced;
		const animating = this.isAnimating();
		if (
			announced.matrix.equals(this.#matrix) &&
			announced.userGestureActive === this.#userGestureActive &&
			announced.animating === animating
		) {
			return;
		}
		// Recorded before the event goes out, so that a listener that changes the transform again
		// is compared with this state and not with an older one.
		this.#announced = { matrix: this.#matrix, userGestureActive: this.#userGestureActive, animating };
		this.#model.emit(
			new ReaderViewTransformEngineEvent({
				readerView: this.#model.getReaderView(),
				transform: this.getActiveTransform(),
			}),
		);
	}
}

export function cannotTransformError(): EngineError {
	return new EngineError(EngineErrorType.TRANSFORM_ERROR, "ReaderView cannot be transformed at this moment.");
}

function invalidTransformError(): EngineError {
	return new EngineError(EngineErrorType.TRANSFORM_ERROR, "The transform is not a valid 2D transform");
}

function toBox(rect: RectInput): IBox {
	// A DOMRect has both forms and is used as it is; the operator also finds properties that are
	// inherited, as its x is. Edges of 10 and 110 become a width of 100.
	return "x" in rect
		? rect
		: { x: rect.left, y: rect.top, width: rect.right - rect.left, height: rect.bottom - rect.top };
}

/** Never below 1: a large rectangle is shown as far as the page shows it. */
function fittingScale(
	bounds: IBox,
	{ width, height }: { width: number; height: number },
	maxScaleFactor: number,
): number {
	// The tighter side decides: bounds of 800 by 600 and a rectangle of 200 by 300 give min(4, 2),
	// so 2 unless the maximum is lower. A width of zero gives Infinity and leaves the choice to
	// the height and the maximum. Sizes may be negative when edges are swapped, hence the absolute
	// values.
	return Math.max(
		1,
		Math.min(bounds.width / Math.abs(width), bounds.height / Math.abs(height), maxScaleFactor),
	);
}
