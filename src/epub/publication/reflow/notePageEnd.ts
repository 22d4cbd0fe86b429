import { childNodesOf, isElement, setAttribute } from "../../../core/dom/documentMembers.ts";
import { type ReflowResult, ReflowResultType } from "./reflowTypes.ts";

/** A build setting. Apps must get no such attributes: they are told all that are around a touch. */
declare const LUMESTRA_DEVELOPMENT: boolean | undefined;

/** Has the page say why it ends there, for who looks at pages while developing. */
export function notePageEnd(result: ReflowResult): void {
	if (typeof LUMESTRA_DEVELOPMENT === "boolean" && LUMESTRA_DEVELOPMENT) {
		const [root] = childNodesOf(result.pageContent);
		if (isElement(root)) {
			setAttribute(root, "data-lumestra-page-end", describePageEnd(result));
		}
	}
}

/** Such as "UNFORCED 84 (h2 CustomElementPenalizerPlugin -80, empty 164), else 410": the next best end costs 410. */
export function describePageEnd({ type, forcedBreak, candidateEvaluations }: ReflowResult): string {
	if (forcedBreak) {
		return `${type} (${forcedBreak.position} ${forcedBreak.nodeName.toLowerCase()}: ${forcedBreak.mode})`;
	}
	const [best, next] = (type === ReflowResultType.UNFORCED && candidateEvaluations) || [];
	if (!best) {
		return type;
	}
	const { fragmentation, orphans, widows, shrinkPenalty, whitespacePenalty } = best;
	const costs = [
		...[...fragmentation, ...orphans, ...widows].flatMap(({ entries, nodeName }) =>
			entries.map(({ plugin, penalty }) => ({ name: `${nodeName.toLowerCase()} ${plugin}`, penalty })),
		),
		{ name: "shrink", penalty: shrinkPenalty },
		{ name: "empty", penalty: whitespacePenalty },
	]
		.filter(({ penalty }) => Math.round(penalty) !== 0)
		.map(({ name, penalty }) => `${name} ${Math.round(penalty)}`);
	const reasons = costs.length > 0 ? ` (${costs.join(", ")})` : "";
	return `${type} ${Math.round(best.totalPenalty)}${reasons}${next ? `, else ${Math.round(next.totalPenalty)}` : ""}`;
}
