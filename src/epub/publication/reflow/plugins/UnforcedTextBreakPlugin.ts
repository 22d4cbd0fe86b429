/*
 * Proposes page ends inside and before a run of text, and charges for too few lines on either side
 * of them. The options decide which penalizer lists the object joins, and installing also stores
 * the config that the search for breaks needs. The candidates are not held back by the line rules,
 * which only add a second place to search. The penalty methods then judge a break by line counts
 * from the same options.
 */
import { isText } from "../../../../core/dom/documentMembers.ts";
import type { BreakPoint } from "../breaks/BreakPoint.ts";
import { ScopeBreakPoint } from "../breaks/ScopeBreakPoint.ts";
import type { LineRule, UnforcedTextBreakOptions } from "../pluginOptions.ts";
import type { ReflowEngineConfig } from "../ReflowEngineConfig.ts";
import type {
	IFragmentationPenalizer,
	IOrphanTextPenalizer,
	IReflowPlugin,
	IUnforcedBreakDetector,
	IWidowTextPenalizer,
} from "../reflowPluginTypes.ts";
import { RangeScope } from "../scopes/RangeScope.ts";
import type { ReflowScope } from "../scopes/ReflowScope.ts";
import { isLonelyPart } from "./isLonelyPart.ts";
import { isLonelyTitle } from "./isLonelyTitle.ts";
import { findTextBreaks } from "./TextBreakFinder.ts";

/** Lets a page end inside a paragraph, and prices the lines that it leaves on either side. */
export class UnforcedTextBreakPlugin
	implements
		IReflowPlugin,
		IUnforcedBreakDetector,
		IFragmentationPenalizer,
		IOrphanTextPenalizer,
		IWidowTextPenalizer
{
	readonly name = "UnforcedTextBreakPlugin";
	#config: ReflowEngineConfig | undefined;
	readonly #options: UnforcedTextBreakOptions;

	constructor(options: UnforcedTextBreakOptions) {
		this.#options = options;
	}

	install(config: ReflowEngineConfig): void {
		const { orphans, widows, loneWidowNotFragmented, textFragmentationPenalty } = this.#options;
		this.#config = config;
		config.unforcedBreakDetectors.push(this);
		// Both widow rules are served by one entry in the list, and getWidowTextPenalty picks
		// between them for each break.
		if (isSet(widows) || isSet(loneWidowNotFragmented)) {
			config.widowTextPenalizers.push(this);
		}
		if (isSet(orphans)) {
			config.orphanTextPenalizers.push(this);
		}
		if (textFragmentationPenalty !== 0) {
			config.fragmentationPenalizers.push(this);
		}
	}

	isUnforcedBreakDetectorFor(scope: ReflowScope): boolean {
		return scope instanceof RangeScope;
	}

	/** After the last word that fits, where enough lines are left for the next page, and before the run. */
	getUnforcedBreakPointCandidates(scope: ReflowScope, shrinkingEnabled: boolean): (ScopeBreakPoint | null)[] {
		const beforeScope = ScopeBreakPoint.beforeScope(scope, shrinkingEnabled);
		const config = this.#config;
		if (!config || !(scope instanceof RangeScope)) {
			return [beforeScope];
		}
		const lineHeight = scope.getLineHeightInClientRectPx();
		const { top, bottom, height } = scope.getBoundingClientRect();
		const limit = scope.getClientRectBottomLimit(shrinkingEnabled);
		const space = limit - top;
		// Where no more than one line has room, nothing inside the run is searched.
		if (space <= lineHeight) {
			return [beforeScope];
		}
		const candidates = findTextBreaks(scope, limit, shrinkingEnabled, config);
		const linesBefore = countLines(this.#options.orphans, "orphans", scope);
		const linesAfter = countLines(this.#options.widows, "widows", scope);
		// Half a line is let off, since the last line may measure less: with two lines on each
		// side and 20 px a line, the run must be higher than 70 px.
		const isSplittable = height > (linesBefore + linesAfter) * lineHeight - lineHeight / 2;
		if (isSplittable && space > linesBefore * lineHeight) {
			const heightAfter = linesAfter * lineHeight - lineHeight / 2;
			// Raises the limit until the next page gets its lines. A run of 200 px with room for
			// 190 would leave 10, but two lines of 20 px ask for 30, so the limit moves up to 170.
			// If more than that is left over anyway, the limit stays where the first search had
			// it.
			const heightLeft = space > height ? heightAfter : Math.max(height - space, heightAfter);
			candidates.push(...findTextBreaks(scope, bottom - heightLeft, shrinkingEnabled, config));
		}
		return [...candidates, beforeScope];
	}

	getFragmentationPenalty(node: Node): number {
		return isText(node) ? this.#options.textFragmentationPenalty : 0;
	}

	getOrphanTextPenalty(scope: RangeScope, fragmented: boolean, breakPoint: BreakPoint): number {
		const rule = this.#options.orphans;
		const minLines = countLines(rule, "orphans", scope);
		// One line on the page already meets such a rule, so there is nothing to charge.
		if (minLines < 2) {
			return 0;
		}
		// A cut run is judged by the height of its part before the break. A whole one has no such
		// part, and only counts as an orphan when it is a title or a single line parted from its
		// block.
		const isOrphan = fragmented
			? isLowerThan(scope.getTextHeightBefore(breakPoint), minLines, scope)
			: isLonelyTitle(scope, breakPoint) || isLonelyPart(scope, breakPoint, "previous");
		return isOrphan ? rule.penalty : 0;
	}

	getWidowTextPenalty(scope: RangeScope, fragmented: boolean, breakPoint: BreakPoint): number {
		// The whole run moves on and no leaf comes after it, so it may stand nearly alone on its
		// page. Such a run has a rule of its own.
		const isLast = !fragmented && !scope.getNextLeaf(true);
		const rule = isLast ? this.#options.loneWidowNotFragmented : this.#options.widows;
		const minLines = countLines(rule, "widows", scope);
		if (minLines < 2) {
			return 0;
		}
		if (!fragmented && !isLast) {
			return isLonelyPart(scope, breakPoint, "next") ? rule.penalty : 0;
		}
		const height = fragmented ? scope.getTextHeightAfter(breakPoint) : scope.getBoundingClientRect().height;
		return isLowerThan(height, minLines, scope) ? rule.penalty : 0;
	}
}

function isSet(rule: LineRule): boolean {
	// The number from the styles is known only for a given run, so a rule that reads it counts as
	// set.
	return rule.minLinesFromCss || rule.minLines !== 0;
}

function countLines(rule: LineRule, property: "orphans" | "widows", scope: RangeScope): number {
	return rule.minLinesFromCss ? scope.parent.rfElement.getStyleAsNumber(property) : rule.minLines;
}

/** Half a line less than asked: the glyphs of the last line do not fill its height. */
function isLowerThan(height: number, lines: number, scope: RangeScope): boolean {
	// Two lines of 20 px are missed below 30 px: a single line of 20 falls short, while two that
	// measure 36 pass.
	return height < (lines - 0.5) * scope.getLineHeightInClientRectPx();
}
