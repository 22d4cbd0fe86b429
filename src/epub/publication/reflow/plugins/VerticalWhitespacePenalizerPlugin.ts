/*
 * Turns the empty share of a page into a penalty by drawing straight lines between the configured
 * stops. The constructor completes the stops once, and each request then works on that fixed list.
 * It takes the first stop at or beyond the ratio and the one before it, and reads the price
 * between the two. Without stops the price is zero.
 */
import { clamp } from "../../../../core/util/clamp.ts";
import type { VerticalWhitespaceOptions } from "../pluginOptions.ts";
import type { ReflowEngineConfig } from "../ReflowEngineConfig.ts";
import type { IReflowPlugin, IWhitespacePenalizer } from "../reflowPluginTypes.ts";

interface Stop {
	whitespaceRatio: number;
	penalty: number;
}

/** Prices the part of a page that stays empty, along lines between stops. */
export class VerticalWhitespacePenalizerPlugin implements IReflowPlugin, IWhitespacePenalizer {
	readonly name = "VerticalWhitespacePenalizerPlugin";
	readonly #stops: readonly Stop[];

	constructor(options: VerticalWhitespaceOptions) {
		this.#stops = completeStops(options.stops);
	}

	install(config: ReflowEngineConfig): void {
		config.whitespacePenalizers.push(this);
	}

	getWhitespacePenalty(whitespaceRatio: number): number {
		const found = this.#stops.findIndex((stop) => stop.whitespaceRatio >= whitespaceRatio);
		const index = found < 0 ? this.#stops.length - 1 : found;
		const stop = this.#stops[index];
		const previous = this.#stops[index - 1];
		// The first stop has none before it to draw a line from, so its own price holds.
		if (!stop || !previous) {
			return stop?.penalty ?? 0;
		}
		return penaltyOnLine(previous, stop, whitespaceRatio);
	}
}

/** Sorts the stops and extends them to cover everything from a full page to an empty one. */
function completeStops(given: readonly Stop[]): Stop[] {
	const stops = given
		.map(({ whitespaceRatio, penalty }) => ({
			whitespaceRatio: clamp(whitespaceRatio, 0, 1),
			penalty,
		}))
		.sort((a, b) => a.penalty - b.penalty);
	const [first] = stops;
	// A single stop at zero gives no slope, so its price stays the same for the whole page.
	if (first && stops.length === 1 && first.whitespaceRatio === 0) {
		return [first, { whitespaceRatio: 1, penalty: first.penalty }];
	}
	if (first && first.whitespaceRatio !== 0) {
		stops.unshift({ whitespaceRatio: 0, penalty: 0 });
	}
	const last = stops[stops.length - 1];
	const beforeLast = stops[stops.length - 2];
	if (last && beforeLast && last.whitespaceRatio !== 1) {
		// Carries the last slope on: a single stop of 100 at 0.5 gets 0 at 0 before it and 200 at
		// 1 after it.
		stops.push({ whitespaceRatio: 1, penalty: penaltyOnLine(beforeLast, last, 1) });
	}
	return stops;
}

function penaltyOnLine(from: Stop, to: Stop, whitespaceRatio: number): number {
	const span = to.whitespaceRatio - from.whitespaceRatio;
	// Two stops at the same ratio make a step, and dividing by their distance would fail.
	if (span === 0) {
		return to.penalty;
	}
	return from.penalty + ((whitespaceRatio - from.whitespaceRatio) / span) * (to.penalty - from.penalty);
}
