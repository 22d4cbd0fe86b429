import type { StyleDescription } from "../animation/styleProperties.ts";

interface BookState {
	transformOrigin: string;
	/** In widths of a page from the left edge of the book, before the turn. */
	turning: { x: string; rotationY: string };
	opacity: string;
	zIndex: string;
	/** Where the page lies when nothing turns. */
	restingX: string;
}

const spineOnRight = "100% 0%";
const spineOnLeft = "0% 0%";

/**
 * Pages by their distance from the left page in view. Those at -1 and 2 are the backs of the visible leaves: folded
 * onto the other half, where only their reverse would show.
 */
const states: Readonly<Record<number, BookState>> = {
	[-2]: {
		transformOrigin: spineOnRight,
		turning: { x: "0%", rotationY: "0deg" },
		opacity: "0.999",
		zIndex: "5",
		restingX: "0%",
	},
	[-1]: {
		transformOrigin: spineOnLeft,
		turning: { x: "100%", rotationY: "-180deg" },
		opacity: "0.999",
		zIndex: "8",
		restingX: "0%",
	},
	0: {
		transformOrigin: spineOnRight,
		turning: { x: "0%", rotationY: "0deg" },
		opacity: "1",
		zIndex: "10",
		restingX: "0%",
	},
	1: {
		transformOrigin: spineOnLeft,
		turning: { x: "100%", rotationY: "0deg" },
		opacity: "1",
		zIndex: "10",
		restingX: "100%",
	},
	2: {
		transformOrigin: spineOnRight,
		turning: { x: "0%", rotationY: "180deg" },
		opacity: "0.999",
		zIndex: "8",
		restingX: "100%",
	},
	3: {
		transformOrigin: spineOnLeft,
		turning: { x: "100%", rotationY: "0deg" },
		opacity: "0.999",
		zIndex: "5",
		restingX: "100%",
	},
};

/** How a page begins or ends a turn. All states name the same transform functions, or a half turn would lose its way. */
export function getTurningState(distance: -1 | 0 | 1 | 2): StyleDescription {
	const state = states[distance];
	return state
		? { transformOrigin: state.transformOrigin, transform: state.turning, opacity: state.opacity }
		: {};
}

export function getRestingState(distance: number): StyleDescription {
	const state = states[distance];
	return state
		? {
				transformOrigin: state.transformOrigin,
				transform: { x: state.restingX, y: "0" },
				opacity: state.opacity,
				zIndex: state.zIndex,
			}
		: { transformOrigin: spineOnLeft, transform: { x: "-2000%" }, zIndex: "1" };
}
