/*
 * Turns the ranges measured around the view into the one place a step leads to, or throws a
 * navigation error where that side has no range. A step back takes the previous range as it is,
 * while a step forward first checks that it would move the reader on.
 */
import { NavigationAction } from "../../core/readingsystem/viewEnumerations.ts";
import type { IContentLocation } from "../../engine/contracts/content.ts";
import { RendererError, RendererErrorType } from "../RendererError.ts";
import type { ScrolledContentRanges } from "./scrolledContentRanges.ts";

export function createNavigationError(message: string): RendererError {
	return new RendererError(RendererErrorType.NAVIGATION_FAILED, message);
}

/** The place that a step to the previous or next range leads to. */
export function getStepTarget(
	action: typeof NavigationAction.PREVIOUS_CONTENT_RANGE | typeof NavigationAction.NEXT_CONTENT_RANGE,
	{ previous, visible, next, middle }: ScrolledContentRanges,
): IContentLocation {
	if (action === NavigationAction.PREVIOUS_CONTENT_RANGE) {
		if (!previous) {
			throw createNavigationError("navigate to previous failed because there is no previous range.");
		}
		return previous;
	}
	if (!next) {
		throw createNavigationError("navigate to next failed because there is no next range.");
	}
	const nextStart = next.collapseToStart();
	// A next range with the same start as the view or its middle range would lead back to where
	// the reader already is, so the step goes to the end of what is seen instead.
	const wouldStay = [visible, middle].some((range) => range?.collapseToStart().equals(nextStart));
	const seen = visible ?? middle;
	return wouldStay && seen ? seen.collapseToEnd() : next;
}
