import { getOrCreate } from "../../../core/collections/getOrCreate.ts";
import { isHtmlElement } from "../../../core/dom/documentMembers.ts";
import { longWorkMs } from "../../../core/tasks/restAfterLongWork.ts";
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

/** More at once would make a step too long. */
const mostStretches = 4;

interface OpenPage {
	/** Null until everything is laid out that the page takes. */
	state: ReflowRunState | null;
	/** To be laid out next. They become more, since the page is read anew each time. */
	stretches: number;
}

/**
 * Cuts a chapter into pages, one page from its front per run. The chapter is laid out in a frame as large as a page. A run walks
 * through its nodes: `ScopeTreeBuilder` makes scopes of their boxes, `ForcedBreakCollector` notes the ends that the book demands,
 * `OverflowDetector` stops the walk behind the frame's bottom. `unforcedSearch.ts` then prices the places before it with the
 * plugins, and `outcomes.ts` cuts at the cheapest. What is left moves up, so each run costs one layout.
 */
export class ReflowEngine {
	readonly #config: ReflowEngineConfig;
	readonly #openPages = new WeakMap<IReflowDocument, OpenPage>();

	constructor(plugins: readonly IReflowPlugin[]) {
		this.#config = new ReflowEngineConfig(plugins, engineOptions);
	}

	/**
	 * Lays out and reads what the next page takes, for a moment at most: thousands of tiny boxes take longer. Answers whether
	 * the page only has to be cut, which must then follow at once.
	 */
	readOn(document: IReflowDocument): boolean {
		const end = performance.now() + longWorkMs;
		while (!document.isEmpty() && !this.#readNext(document)) {
			if (performance.now() > end) {
				this.#forgetLayout(document);
				return false;
			}
		}
		return true;
	}

	/** Takes the next page out of the document; null when nothing is left. */
	runReflow(document: IReflowDocument): ReflowResult | null {
		if (document.isEmpty()) {
			return null;
		}
		try {
			let result: ReflowResult | null = null;
			while (!result) {
				const state = this.#readNext(document);
				if (state) {
					this.#openPages.delete(document);
					result = this.#cutPage(document, state);
				}
			}
			return result;
		} finally {
			this.#forgetLayout(document);
		}
	}

	/** Null when there is more now or soon, so that the page has to be read again. */
	#readNext(document: IReflowDocument): ReflowRunState | null {
		const page = getOrCreate(this.#openPages, document, () => ({ state: null, stretches: 1 }));
		if (!page.state && !document.takeStep()) {
			const state = this.#readPage(document);
			page.state = !state.isDone() && document.layOutMore(page.stretches) ? null : state;
			page.stretches = Math.min(page.stretches * 2, mostStretches);
		}
		return page.state;
	}

	#readPage(document: IReflowDocument): ReflowRunState {
		document.mount();
		const root = document.getContentRootElement();
		if (!root) {
			throw new ReflowEngineError(ReflowEngineErrorType.ROOT_ELEMENT_NOT_FOUND);
		}
		if (!isHtmlElement(root)) {
			throw new ReflowEngineError(ReflowEngineErrorType.ROOT_IS_NO_HTML_ELEMENT);
		}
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

	#forgetLayout(document: IReflowDocument): void {
		const root = document.getContentRootElement();
		if (root) {
			releaseMeasuringRange(root.ownerDocument);
		}
		this.#config.forgetStyles();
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
