import { isHtmlElement } from "../../../core/dom/documentMembers.ts";
import { releaseMeasuringRange } from "./dom/measuringRange.ts";
import { walkNodes } from "./dom/nodeWalk.ts";
import { ForcedBreakCollector, removedMarkerText, replaceMarker } from "./ForcedBreakCollector.ts";
import { OverflowDetector } from "./OverflowDetector.ts";
import { cutEmergencyPage, cutForcedPage, cutUnforcedPage, takeAllContent } from "./outcomes.ts";
import { ReflowEngineConfig, type ReflowEngineOptions } from "./ReflowEngineConfig.ts";
import { ReflowEngineError, ReflowEngineErrorType } from "./ReflowEngineError.ts";
import { ReflowRunState, WalkState } from "./ReflowRunState.ts";
import type { IReflowPlugin } from "./reflowPluginTypes.ts";
import { type IReflowDocument, type ReflowResult, ReflowResultType } from "./reflowTypes.ts";
import { ScopeTreeBuilder } from "./ScopeTreeBuilder.ts";
import { findUnforcedBreaks } from "./unforcedSearch.ts";

const engineOptions: ReflowEngineOptions = {
	blockifyFullWidthReplacedElements: true,
	blockifiedReplacedElementAttrName: "data-lumestra-blockified",
	fragmentAttributeNameBeforeBreak: "data-lumestra-fragmented-at-end",
	fragmentAttributeNameAfterBreak: "data-lumestra-fragmented-at-start",
	minBreakPointSearchRatio: 0.15,
	forceCachedRfElement: false,
};

/**
 * Cuts a chapter into pages, one page from its front per run. The chapter is laid out in a frame as large as a
 * page; a run reads that layout down to the frame's bottom, chooses where the page ends, and cuts there. What
 * is left moves up, so each run costs one layout.
 */
export class ReflowEngine {
	readonly #config: ReflowEngineConfig;

	constructor(plugins: readonly IReflowPlugin[]) {
		this.#config = new ReflowEngineConfig(plugins, engineOptions);
	}

	/** Takes the next page out of the document; null when nothing is left. */
	runReflow(document: IReflowDocument): ReflowResult | null {
		if (document.isEmpty()) {
			return null;
		}
		document.mount();
		const root = document.getContentRootElement();
		if (!root) {
			throw new ReflowEngineError(ReflowEngineErrorType.ROOT_ELEMENT_NOT_FOUND);
		}
		if (!isHtmlElement(root)) {
			throw new ReflowEngineError(ReflowEngineErrorType.ROOT_IS_NO_HTML_ELEMENT);
		}
		try {
			let result: ReflowResult | null = null;
			while (!result) {
				const state = this.#readPage(document, root);
				const needsMore = !state.isDone() && document.layOutMore();
				result = needsMore ? null : this.#cutPage(document, state);
			}
			return result;
		} finally {
			releaseMeasuringRange(root.ownerDocument);
			this.#config.forgetStyles();
		}
	}

	#readPage(document: IReflowDocument, root: HTMLElement): ReflowRunState {
		const state = new ReflowRunState();
		const builder = new ScopeTreeBuilder(
			this.#config,
			state,
			document.getPageMeasurer(),
			new OverflowDetector(this.#config, state),
			new ForcedBreakCollector(this.#config, state),
		);
		walkNodes(builder, root, document.getLastNode() ?? root, root);
		return state;
	}

	/** Null when more had to be laid out for it, so that the page must be read again. */
	#cutPage(document: IReflowDocument, state: ReflowRunState): ReflowResult | null {
		const config = this.#config;
		const { rootScope, walkState } = state;
		if (!rootScope) {
			throw new ReflowEngineError(ReflowEngineErrorType.ROOT_ELEMENT_NOT_FOUND);
		}
		for (const breakPoint of state.forcedBreakPoints) {
			if (breakPoint.isValid()) {
				return cutForcedPage(document, breakPoint, config);
			}
			if (breakPoint.markerElement) {
				replaceMarker(breakPoint.markerElement, removedMarkerText);
			}
		}
		const fits = walkState === WalkState.SEEKING_OVERFLOW && state.candidatesWithoutShrinking.length === 0;
		const fitsByShrinking = walkState === WalkState.SEEKING_SHRINK_OVERFLOW && state.shrinkHelps;
		if (fits || fitsByShrinking) {
			return takeAllContent(ReflowResultType.ALL_CONTENT, document, rootScope, state, config);
		}
		const evaluations = findUnforcedBreaks(state, config);
		const [best] = evaluations;
		return best
			? cutUnforcedPage(document, best, evaluations, config)
			: cutEmergencyPage(document, rootScope, state, config);
	}
}
