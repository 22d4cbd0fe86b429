/*
 * Decides whether a gesture may start or go on, and keeps the one in progress. The answer combines
 * the allowed types, the state of the view and what the host of the current runtime permits.
 * Withdrawing the permission of a running gesture ends it, and for a swipe also starts a
 * navigation.
 */
import { logFailure } from "../../core/logging/logFailure.ts";
import { NavigationAction, ReaderViewGestureType } from "../../core/readingsystem/viewEnumerations.ts";
import { ActiveGestureTypeChangedEngineEvent } from "../events/readerViewEvents.ts";
import type { IReaderViewModel } from "./readerViewModelTypes.ts";

/** Which gesture is in progress and which may begin. There is at most one at a time. */
export class ViewGestures {
	readonly #model: IReaderViewModel;
	/**
	 * A function, so that the transform is looked up when a swipe is asked about.
	 */
	readonly #hasTransform: () => boolean;
	#allowedTypes: readonly ReaderViewGestureType[] = [
		ReaderViewGestureType.PAN_ZOOM,
		ReaderViewGestureType.SWIPE_NAVIGATION,
	];
	#activeType: ReaderViewGestureType | null = null;

	constructor(model: IReaderViewModel, hasTransform: () => boolean) {
		this.#model = model;
		this.#hasTransform = hasTransform;
	}

	getActiveType(): ReaderViewGestureType | null {
		return this.#activeType;
	}

	setActiveType(newGestureType: ReaderViewGestureType | null): void {
		const oldGestureType = this.#activeType;
		if (newGestureType !== oldGestureType) {
			this.#activeType = newGestureType;
			const readerView = this.#model.getReaderView();
			this.#model.emit(
				new ActiveGestureTypeChangedEngineEvent({ readerView, newGestureType, oldGestureType }),
			);
		}
	}

	getAllowedTypes(): readonly ReaderViewGestureType[] {
		return this.#allowedTypes;
	}

	setAllowedTypes(types: readonly ReaderViewGestureType[]): void {
		// A copy, so later changes to the caller's array don't reach in here.
		this.#allowedTypes = [...types];
		// Read before setActiveType clears it, since the swipe check below still needs the old
		// type.
		const activeType = this.#activeType;
		if (activeType && !types.includes(activeType)) {
			this.setActiveType(null);
			if (activeType === ReaderViewGestureType.SWIPE_NAVIGATION) {
				// Pages that have followed the finger go back into place.
				this.#model.navigate(NavigationAction.CURRENT).catch(logFailure);
			}
		}
	}

	isAllowed(type: ReaderViewGestureType): boolean {
		const model = this.#model;
		const host = model.getCurrentRuntimeEntry()?.host;
		if (
			!host ||
			model.isNavigating() ||
			model.isRendererTransitioning() ||
			!this.#allowedTypes.includes(type)
		) {
			return false;
		}
		// With PAN_ZOOM active, PAN_ZOOM passes without asking the host again and SWIPE_NAVIGATION
		// is refused. A navigation or transition has already refused both above.
		if (this.#activeType) {
			return type === this.#activeType;
		}
		// A swipe over zoomed pages moves them about instead of turning them.
		return type === ReaderViewGestureType.PAN_ZOOM
			? host.isPanZoomAllowed()
			: host.isSwipeNavigationGestureAllowed() && !this.#hasTransform();
	}
}
