import { Logger } from "../../../core/logging/Logger.ts";
import { clamp } from "../../../core/util/clamp.ts";
import { EngineError, EngineErrorType } from "../../EngineError.ts";

/** Turns the share of time that has passed into the share of the way. */
export type EasingFunction = (time: number) => number;

type ControlPoints = readonly [x1: number, y1: number, x2: number, y2: number];

const standardCurve: ControlPoints = [0.4, 0, 0.2, 1];
const precision = 1e-6;

/** Reads a `cubic-bezier(…)` text; any other text is logged and gives the standard curve. */
export function parseEasing(text: string): EasingFunction {
	return cubicBezierEasing(readControlPoints(text));
}

/** Answers when the way has got so far. The way must rise steadily from 0 to 1. */
export function parseInverseEasing(text: string): EasingFunction {
	const [x1, y1, x2, y2] = readControlPoints(text);
	return cubicBezierEasing([y1, x1, y2, x2]);
}

function readControlPoints(text: string): ControlPoints {
	const points = parseControlPoints(text);
	if (!points) {
		Logger.logError(
			new EngineError(EngineErrorType.TRANSFORM_ERROR, `Invalid transform easing function: ${text}`),
		);
	}
	return points ?? standardCurve;
}

function parseControlPoints(text: string): ControlPoints | null {
	const numbers = /^cubic-bezier\((.*)\)$/.exec(text.trim())?.[1]?.split(",") ?? [];
	const [x1, y1, x2, y2] = numbers.map((number) => (number.trim() ? Number(number) : Number.NaN));
	const points = [x1, y1, x2, y2].filter((value): value is number => Number.isFinite(value));
	const isCurveOverTime = [x1, x2].every((x) => x !== undefined && x >= 0 && x <= 1);
	return numbers.length === 4 && points.length === 4 && isCurveOverTime
		? (points as unknown as ControlPoints)
		: null;
}

/** The timing function that CSS defines for these control points. */
function cubicBezierEasing([x1, y1, x2, y2]: ControlPoints): EasingFunction {
	return (time) => {
		if (time <= 0 || time >= 1) {
			return clamp(time, 0, 1);
		}
		// The time rises steadily along the curve, so halving always finds its place.
		let low = 0;
		let high = 1;
		let middle = time;
		for (;;) {
			const difference = curveAt(x1, x2, middle) - time;
			if (Math.abs(difference) < precision || high - low < precision) {
				return curveAt(y1, y2, middle);
			}
			if (difference > 0) {
				high = middle;
			} else {
				low = middle;
			}
			middle = (low + high) / 2;
		}
	};
}

/** One coordinate of the curve from 0 to 1. */
function curveAt(first: number, second: number, t: number): number {
	const rest = 1 - t;
	return 3 * rest * rest * t * first + 3 * rest * t * t * second + t * t * t;
}
