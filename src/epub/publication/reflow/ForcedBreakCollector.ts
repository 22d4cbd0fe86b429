import { nodeNameOf, ownerDocumentOf } from "../../../core/dom/documentMembers.ts";
import { ForcedBreakPoint } from "./breaks/ForcedBreakPoint.ts";
import {
	type BreakPlace,
	climbToEnd,
	climbToNumberedStart,
	climbToStart,
	placeAfter,
	placeBefore,
} from "./breaks/placement.ts";
import { pathFromRoot } from "./dom/domSteps.ts";
import { describeAttributes } from "./dom/nodes.ts";
import type { ReflowEngineConfig } from "./ReflowEngineConfig.ts";
import { type ReflowRunState, WalkState } from "./ReflowRunState.ts";
import type { ForcedBreakInfo } from "./reflowTypes.ts";
import type { RootScope } from "./scopes/RootScope.ts";

export const removedMarkerText = "ReflowEngine: Removed forced-break marker: ";
export const usedMarkerText = "ReflowEngine - Used forced-break marker: ";

/** Comments keep the child indexes around a marker as they were: positions in the book depend on them. */
export function replaceMarker(marker: Element, text: string): void {
	const comment = Document.prototype.createComment.call(ownerDocumentOf(marker), text + nodeNameOf(marker));
	Element.prototype.replaceWith.call(marker, comment);
}

/** Collects the page ends that the book or the host demands, until the page is full. */
export class ForcedBreakCollector {
	#uselessMarker: Element | null = null;
	readonly #config: ReflowEngineConfig;
	readonly #state: ReflowRunState;

	constructor(config: ReflowEngineConfig, state: ReflowRunState) {
		this.#config = config;
		this.#state = state;
	}

	/** A marker that no page can end at. The walk leaves it out. */
	isUselessMarker(node: Node): boolean {
		return node === this.#uselessMarker;
	}

	/** Takes such a marker away, as it would count as content before the next page end. */
	finishNode(node: Node): void {
		if (this.#uselessMarker && node === this.#uselessMarker) {
			replaceMarker(this.#uselessMarker, removedMarkerText);
			this.#uselessMarker = null;
		}
	}

	collectBefore(element: Element): void {
		const { rootScope } = this.#state;
		if (!this.#state.isSeeking() || !rootScope) {
			return;
		}
		const rfElement = this.#config.getRfElement(element);
		const markerMode = this.#detect((plugin) => plugin.detectForcedBreakMarker?.(rfElement, rootScope.isXml));
		if (markerMode !== null) {
			this.#collectMarker(element, markerMode, rootScope);
		}
		const mode = this.#detect((plugin) => plugin.detectForcedBreakBefore(rfElement, rootScope.isXml));
		if (mode !== null) {
			const reached = climbToNumberedStart(element, rootScope.element);
			this.#add(reached && placeBefore(reached), describe(element, "before", mode), null, rootScope);
		}
	}

	collectAfter(element: Element): void {
		const { rootScope } = this.#state;
		if (!this.#state.isSeeking() || !rootScope) {
			return;
		}
		const rfElement = this.#config.getRfElement(element);
		const mode = this.#detect((plugin) => plugin.detectForcedBreakAfter(rfElement, rootScope.isXml));
		if (mode !== null) {
			const reached = climbToEnd(element, rootScope.element);
			this.#add(reached && placeAfter(reached), describe(element, "after", mode), null, rootScope);
		}
	}

	/** A marker splits as few elements as it can: it moves to the end or the start of what it stands in. */
	#collectMarker(element: Element, mode: string, rootScope: RootScope): void {
		const root = rootScope.element;
		const end = climbToEnd(element, root);
		const start = climbToStart(element, root);
		if (!end || !start) {
			this.#uselessMarker = element;
			return;
		}
		const place = depthUnder(root, end) < depthUnder(root, start) ? placeAfter(end) : placeBefore(start);
		this.#add(place, describe(element, "marker", mode), element, rootScope);
	}

	#add(
		place: BreakPlace | null,
		forcedBreak: ForcedBreakInfo,
		markerElement: Element | null,
		rootScope: RootScope,
	): void {
		if (place) {
			const shrinkingEnabled = this.#state.walkState === WalkState.SEEKING_SHRINK_OVERFLOW;
			this.#state.forcedBreakPoints.push(
				new ForcedBreakPoint(place, rootScope, shrinkingEnabled, forcedBreak, markerElement),
			);
		}
	}

	/** The answer of the first plugin that has one. */
	#detect(
		ask: (plugin: ReflowEngineConfig["forcedBreakDetectors"][number]) => string | null | undefined,
	): string | null {
		for (const plugin of this.#config.forcedBreakDetectors) {
			const mode = ask(plugin) ?? null;
			if (mode !== null) {
				return mode;
			}
		}
		return null;
	}
}

function depthUnder(root: Node, node: Node): number {
	return pathFromRoot(root, node)?.length ?? 0;
}

function describe(element: Element, position: ForcedBreakInfo["position"], mode: string): ForcedBreakInfo {
	return { nodeName: nodeNameOf(element), position, mode, attributes: describeAttributes(element) };
}
