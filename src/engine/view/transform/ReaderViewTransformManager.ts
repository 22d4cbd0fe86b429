/*
 * Passes the zoom and move requests of hosts on to the transform model, which holds all state and
 * does the calculation. Two of the calls return nothing: they check at once whether a transform is
 * possible, throw if not, and send later failures to the log. The other zoom calls and the removal
 * return the model's promise, so there the caller has to handle a rejection.
 */
import { logFailure } from "../../../core/logging/logFailure.ts";
import type { Length, LengthUnit } from "../../../core/util/LengthUtils.ts";
import type { ActiveTransformData } from "../rendererTypes.ts";
import {
	cannotTransformError,
	type ReaderViewTransformModel,
	type RectInput,
	type TransformAnimationSettings,
	type ZoomToRectOptions,
} from "./ReaderViewTransformModel.ts";
import { TransformMatrix } from "./TransformMatrix.ts";

/** How hosts zoom and move the pages of a view. */
export class ReaderViewTransformManager {
	readonly #transformModel: ReaderViewTransformModel;

	constructor(transformModel: ReaderViewTransformModel) {
		this.#transformModel = transformModel;
	}

	/** Throws when the view can't be transformed now; null removes the transform. */
	applyTransform(
		transform: { scale: number; x: number; y: number } | null,
		settings?: TransformAnimationSettings | null,
	): void {
		this.#requireCanTransform();
		const target = transform
			? TransformMatrix.of(transform.scale, transform.x, transform.y)
			: TransformMatrix.identity;
		// The target is clamped here because animateTo takes its target as it is. Nobody receives
		// this promise, so a rejection, such as the one when a later change aborts the animation,
		// must be caught here.
		this.#transformModel.animateTo(this.#transformModel.clamp(target), settings).catch(logFailure);
	}

	canTransform(): boolean {
		return this.#transformModel.canTransform();
	}

	getActiveTransform(): ActiveTransformData | null {
		return this.#transformModel.getActiveTransform();
	}

	removeActiveTransform(settings?: TransformAnimationSettings | null): Promise<void> {
		// The model's force argument is left out, so a host can't remove a transform during a
		// navigation or a renderer transition; that promise rejects unless there is nothing to
		// remove.
		return this.#transformModel.removeActiveTransform(settings);
	}

	zoomToClientPosition(
		clientX: number,
		clientY: number,
		scale: number,
		settings?: TransformAnimationSettings | null,
	): Promise<void> {
		return this.#transformModel.zoomToClientPosition(clientX, clientY, scale, settings);
	}

	zoomToClientRect(rect: RectInput, options?: ZoomToRectOptions | null): Promise<void> {
		return this.#transformModel.zoomToClientRect(rect, options);
	}

	/** Throws when the view can't be transformed now. */
	zoomToEventPosition(
		event: { readonly clientX: number; readonly clientY: number },
		scale: number,
		settings?: TransformAnimationSettings | null,
	): void {
		// Checked before the call below, since that one reports the same condition only by a
		// rejection, which would end in the log and not reach the caller.
		this.#requireCanTransform();
		this.zoomToClientPosition(event.clientX, event.clientY, scale, settings).catch(logFailure);
	}

	zoomToPublicationViewportPosition(
		x: Length,
		y: Length,
		scale: number,
		settings?: TransformAnimationSettings | null,
	): Promise<void> {
		return this.#transformModel.zoomToPublicationViewportPosition(x, y, scale, settings);
	}

	zoomToPublicationViewportRect(
		rect: RectInput,
		unit: LengthUnit,
		options?: ZoomToRectOptions | null,
	): Promise<void> {
		return this.#transformModel.zoomToPublicationViewportRect(rect, unit, options);
	}

	#requireCanTransform(): void {
		if (!this.canTransform()) {
			throw cannotTransformError();
		}
	}
}
