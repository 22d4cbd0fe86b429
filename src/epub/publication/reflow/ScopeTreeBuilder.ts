import { boxOf, isElement, localNameOf, scrollWidthOf } from "../../../core/dom/documentMembers.ts";
import { isBareCell, isInRow, placesItems } from "../../documents/layout/beforeCut/columnsInRow.ts";
import { isMedia, measuringRange } from "./dom/measuringRange.ts";
import type { NodeVisitor } from "./dom/nodeWalk.ts";
import type { RfElement } from "./dom/RfElement.ts";
import { hasInk } from "./dom/visibility.ts";
import type { ForcedBreakCollector } from "./ForcedBreakCollector.ts";
import type { OverflowDetector } from "./OverflowDetector.ts";
import type { ReflowEngineConfig } from "./ReflowEngineConfig.ts";
import { ReflowEngineError, ReflowEngineErrorType } from "./ReflowEngineError.ts";
import { type ReflowRunState, WalkState } from "./ReflowRunState.ts";
import type { IReflowPageMeasurer } from "./reflowTypes.ts";
import { AtomicElementScope, HiddenScope, NodeScope } from "./scopes/leafScopes.ts";
import { ParentScope } from "./scopes/ParentScope.ts";
import { RangeScope } from "./scopes/RangeScope.ts";
import type { ReflowScope } from "./scopes/ReflowScope.ts";
import { RootScope } from "./scopes/RootScope.ts";

const fullWidthTolerancePx = 2;
/** The highest part of a page that an object may take and still count as a piece of its line. */
const maxObjectInLine = 0.25;
/** Of a run that does not end, this much is read. */
const pagesToRead = 3;
const nodesBetweenChecks = 50;
/** Three pages hold more characters than this. */
const longText = 1000;

/** Builds the scopes of one page while the walk goes through it. */
export class ScopeTreeBuilder implements NodeVisitor {
	#current: ParentScope | null = null;
	/** The run of inline content that is open. */
	#run: RangeScope | null = null;
	#hiddenElement: Element | null = null;
	#objectInLine: Element | null = null;
	/** Since one was measured. */
	#inlineNodes = 0;
	readonly #config: ReflowEngineConfig;
	readonly #state: ReflowRunState;
	readonly #pageMeasurer: IReflowPageMeasurer;
	readonly #overflow: OverflowDetector;
	readonly #forcedBreaks: ForcedBreakCollector;

	constructor(
		config: ReflowEngineConfig,
		state: ReflowRunState,
		pageMeasurer: IReflowPageMeasurer,
		overflow: OverflowDetector,
		forcedBreaks: ForcedBreakCollector,
	) {
		this.#config = config;
		this.#state = state;
		this.#pageMeasurer = pageMeasurer;
		this.#overflow = overflow;
		this.#forcedBreaks = forcedBreaks;
	}

	enterElement(element: HTMLElement): boolean {
		// An empty anchor before a heading is a run as well.
		if (!this.#run || !(this.#run.hasText || this.#config.getRfElement(element).isInnerInline())) {
			this.#forcedBreaks.collectBefore(element);
		}
		if (this.#forcedBreaks.isUselessMarker(element)) {
			return this.#state.isDone();
		}
		const rfElement = this.#config.getRfElement(element);
		if (!this.#current) {
			this.#openRoot(element, rfElement);
			return this.#state.isDone();
		}
		const display = rfElement.getStyle("display");
		if (rfElement.isHidden(display)) {
			// Inside a run, what is hidden does not part the text around it: ruby has such elements at every word.
			this.#hiddenElement = element;
			if (!this.#run) {
				new HiddenScope(this.#config, this.#current, element);
			}
		} else {
			this.#openElement(element, rfElement, display, this.#current);
		}
		return this.#state.isDone();
	}

	descendInto(element: HTMLElement): boolean {
		const current = this.#current;
		const isSkipped = element === this.#hiddenElement || element === this.#objectInLine;
		if (!current || isSkipped || this.#forcedBreaks.isUselessMarker(element)) {
			return false;
		}
		const rfElement = current.element === element ? current.rfElement : this.#config.getRfElement(element);
		// An empty box may be the parent of absolute ones.
		const mayShowContent = current.isDisplayed() || current.rfElement.getStyle("overflowY") === "visible";
		return (
			mayShowContent &&
			(this.#config.isElementFragmentable(rfElement, current.root.isXml) || isEndlessBlock(element, current))
		);
	}

	leaveElement(element: HTMLElement, childrenWalked: boolean): boolean {
		if (this.#forcedBreaks.isUselessMarker(element)) {
			return this.#state.isDone();
		}
		if (element === this.#hiddenElement) {
			this.#hiddenElement = null;
		} else if (element === this.#current?.element) {
			this.#closeRun();
			this.#closeParent(this.#current, childrenWalked);
		} else if (this.#run) {
			this.#run.extendTo(element);
			this.#inlineNodes++;
			if (this.#inlineNodes >= nodesBetweenChecks) {
				this.#endEndlessRun(boxOf(element).top, this.#run);
			}
		}
		if (!this.#run) {
			this.#forcedBreaks.collectAfter(element);
		}
		return this.#state.isDone();
	}

	visitText(text: Text): boolean {
		if (this.#current && hasInk(text)) {
			this.#run ??= new RangeScope(this.#config, this.#current, text);
			this.#run.extendTo(text);
			this.#run.hasText = true;
			this.#inlineNodes++;
			if (text.length > longText || this.#inlineNodes >= nodesBetweenChecks) {
				this.#endEndlessRun(topOfEnd(text), this.#run);
			}
		}
		return this.#state.isDone();
	}

	visitOther(node: Node): boolean {
		if (this.#current && !this.#state.isDone()) {
			if (isElement(node)) {
				this.#visitForeignElement(node, this.#current);
			} else if (!this.#run) {
				new NodeScope(this.#config, this.#current, node);
			}
		}
		return this.#state.isDone();
	}

	finishNode(node: Node): void {
		this.#forcedBreaks.finishNode(node);
	}

	#openElement(element: HTMLElement, rfElement: RfElement, display: string, parent: ParentScope): void {
		const isInline = rfElement.isInnerInline(display);
		if (isInline ? this.#turnIntoBlock(element, parent) : !isObjectInLine(rfElement, parent)) {
			this.#closeRun();
			this.#current = new ParentScope(this.#config, parent, element, rfElement);
			return;
		}
		this.#run ??= new RangeScope(this.#config, parent, element);
		if (!isInline) {
			this.#run.hasText = true;
			this.#objectInLine = element;
		}
	}

	#openRoot(element: HTMLElement, rfElement: RfElement): void {
		if (rfElement.isInnerInline()) {
			throw new ReflowEngineError(ReflowEngineErrorType.ROOT_IS_INLINE);
		}
		const root = new RootScope(this.#config, element, rfElement, this.#pageMeasurer);
		this.#state.rootScope = root;
		this.#current = root;
	}

	#visitForeignElement(element: Element, parent: ParentScope): void {
		const rfElement = this.#config.getRfElement(element);
		const isHidden = rfElement.isHidden();
		if (isHidden && this.#run) {
			return;
		}
		if (!isHidden && isObjectInLine(rfElement, parent)) {
			this.#run ??= new RangeScope(this.#config, parent, element);
			this.#run.extendTo(element);
			this.#run.hasText = true;
			return;
		}
		this.#closeRun();
		this.#forcedBreaks.collectBefore(element);
		if (isHidden) {
			new HiddenScope(this.#config, parent, element);
		} else if (!this.#forcedBreaks.isUselessMarker(element)) {
			this.#overflow.checkClosedScope(new AtomicElementScope(this.#config, parent, element, rfElement));
		}
		this.#forcedBreaks.collectAfter(element);
	}

	#closeRun(): void {
		const run = this.#run;
		this.#run = null;
		if (run?.hasEnd()) {
			this.#registerShrinkage(run);
			this.#overflow.checkClosedScope(run);
		} else if (run) {
			// It was opened at an element that turned out to start with a block.
			run.parent.removeLast();
		}
	}

	/**
	 * A run may be a whole chapter, in one text or with a line break element for every line. Once it is so far past the page
	 * end that no shrinking can bring it back, the rest of it is not read.
	 */
	#endEndlessRun(top: number, run: RangeScope): void {
		// Places where a word may break have no box, and say that they are at the very top. The next node tells more.
		this.#inlineNodes = top === 0 ? this.#inlineNodes : 0;
		if (top > run.root.getPageContentHeight(true) * pagesToRead) {
			this.#closeRun();
			if (this.#state.candidatesWithoutShrinking.length > 0) {
				this.#state.walkState = WalkState.DONE;
			}
		}
	}

	#closeParent(scope: ParentScope, childrenWalked: boolean): void {
		scope.fragmentable = childrenWalked;
		this.#registerShrinkage(scope);
		this.#overflow.checkClosedScope(scope);
		this.#current = scope.parent;
	}

	#registerShrinkage(scope: ReflowScope): void {
		scope.maxShrinkAmount = this.#config.getShrinkDetector(scope)?.getMaxShrinkAmountPx(scope) ?? null;
		// Later scopes add to this amount, so it is counted now.
		scope.getTotalShrinkableAmount();
	}

	/** An image as wide as its column stands alone in its line: as a block it can be measured and shrunk. */
	#turnIntoBlock(element: HTMLElement, parent: ParentScope): boolean {
		if (!this.#config.options.blockifyFullWidthReplacedElements || !isMedia(element)) {
			return false;
		}
		const { rfElement } = parent;
		const padding = rfElement.getStyleAsNumber("paddingLeft") + rfElement.getStyleAsNumber("paddingRight");
		const freeWidth = scrollWidthOf(parent.element) - padding - element.offsetWidth;
		if (Math.abs(freeWidth) > fullWidthTolerancePx) {
			return false;
		}
		element.style.setProperty("display", "block", "important");
		if (this.#config.options.blockifiedReplacedElementAttrName) {
			element.setAttribute(this.#config.options.blockifiedReplacedElementAttrName, "");
		}
		return true;
	}
}

function topOfEnd(text: Text): number {
	const range = measuringRange(text.ownerDocument);
	range.setStart(text, text.data.trimEnd().length - 1);
	range.setEnd(text, text.length);
	return range.getBoundingClientRect().top;
}

/**
 * Formulas, icons and inline blocks stand in a line with the text around them, and a page must not end in the
 * middle of a line. Boxes side by side are such a line, too. A large one that stands alone is a block: converters wrap
 * whole chapters in an inline block.
 */
function isObjectInLine(rfElement: RfElement, parent: ParentScope): boolean {
	const { element } = rfElement;
	const display = rfElement.getStyle("display");
	const isInline = display.startsWith("inline") || display === "math";
	const outerDisplay = parent.rfElement.getStyle("display");
	const isItem = placesItems(outerDisplay) || isBareCell(display, outerDisplay);
	if (!(isInline || isItem) || rfElement.isBlockified()) {
		return false;
	}
	const share = boxOf(element).height / parent.root.getPageContentHeight(true);
	return (isInline && share <= maxObjectInLine) || (share <= 1 && isInRow(element));
}

/** Table rows and absolute boxes are kept whole, but one that is higher than a page has to be split. */
function isEndlessBlock(element: HTMLElement, scope: ParentScope): boolean {
	const isRow = /^tr$/i.test(localNameOf(element)) || scope.rfElement.getStyle("display") === "table-row";
	const isKeptWhole = isRow || scope.rfElement.getStyle("position") === "absolute";
	return isKeptWhole && scope.getOffsetHeight() > scope.root.getPageContentHeight(true);
}
