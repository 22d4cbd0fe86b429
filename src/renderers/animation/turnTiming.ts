import { BrowserDetector } from "../../core/platform/BrowserDetector.ts";
import { clamp } from "../../core/util/clamp.ts";

export interface DurationOptions {
	animationDurationMs: number | null;
	goToAnimationDurationMs: number | null;
}

export interface TurnDurations {
	turnMs: number;
	/** Of the fade after a jump. */
	goToMs: number;
}

export const easings = {
	leaf: "cubic-bezier(0.455, 0.03, 0.515, 0.955)",
	/** For a page that the finger brings back onto the stack. */
	draggedLeaf: "cubic-bezier(0.25, 0.46, 0.45, 0.94)",
	/** The page is already moving, so it only slows down. */
	swipeAfterDrag: "cubic-bezier(0.0, 0.0, 0.2, 1)",
	swipeFromRest: "cubic-bezier(0.4, 0.0, 0.2, 1)",
	fade: "cubic-bezier(0.0, 0.0, 0.2, 1)",
} as const;

/** For the flip book and the stack. */
export function getLeafDurations(options: DurationOptions): TurnDurations {
	const isMobile = BrowserDetector.isPlatform("mobile");
	const defaultGoToMs = isMobile ? 225 : BrowserDetector.isPlatform("tablet") ? 290 : 160;
	return {
		turnMs: toNumber(options.animationDurationMs) ?? (isMobile ? 375 : 490),
		goToMs: toNumber(options.goToAnimationDurationMs) ?? defaultGoToMs,
	};
}

export function getSwipeDurations(options: DurationOptions): TurnDurations {
	const isMobile = BrowserDetector.isPlatform("mobile");
	return {
		turnMs: Math.round(toNumber(options.animationDurationMs) ?? (isMobile ? 300 : 390)),
		goToMs: Math.round(toNumber(options.goToAnimationDurationMs) ?? (isMobile ? 225 : 290)),
	};
}

/** How long the rest of a swipe takes: the less way is left, the shorter. */
export function getSwipeDuration(
	dragOffset: number,
	stride: number,
	turnMs: number,
	returns: boolean,
): number {
	const [atRest, atFullStride] = returns ? [turnMs / 6, turnMs] : [turnMs, turnMs / 6];
	return Math.round(((atFullStride - atRest) / stride) * Math.abs(dragOffset) + atRest);
}

/** Where a drag that pulls towards nothing gets to. */
export function applyRubberBand(offset: number, elasticity: number): number {
	const exponent = clamp(elasticity, 0, 1);
	return Math.sign(offset) * Math.abs(offset) ** exponent;
}

function toNumber(value: number | null): number | undefined {
	return typeof value === "number" && !Number.isNaN(value) ? value : undefined;
}
