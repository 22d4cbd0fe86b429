/*
 * Works out how low an element may reach and how much margin lies between it and the root. Each
 * measurer settles its own margin and hands the run that is still open to the measurer of the next
 * scope out, so a total is found by climbing. Subclasses decide which scope contains an absolute
 * element and whether margins touch. Margins are kept once read, so a measurer holds good only
 * while the styles stay as they are.
 */
import type { RfElement } from "../dom/RfElement.ts";
import type { IReflowContainerMeasurer } from "../reflowPluginTypes.ts";
import type { ParentScope } from "../scopes/ParentScope.ts";
import type { RootScope } from "../scopes/RootScope.ts";

export type Edge = "Top" | "Bottom";

/** Adds up the margins from a scope to the root, adjoining ones collapsed as CSS collapses them. */
export abstract class ContainerMeasurer implements IReflowContainerMeasurer {
	protected readonly position: string;
	readonly #totalMargins: Partial<Record<Edge, number>> = {};
	readonly #ownMargins: Partial<Record<Edge, { margin: number; isJoined: boolean }>> = {};

	constructor(
		protected readonly style: RfElement,
		protected readonly parent: ParentScope | null,
		protected readonly root: RootScope,
	) {
		this.position = style.getStyle("position");
	}

	abstract getChildOffsetBottomLimitWithoutMargin(withPadding: boolean): number;
	abstract getOffsetBottomLimit(): number;
	abstract getTotalVerticalPaddingAndBorder(): number;
	/** The scope whose element an absolute element is placed in; null when that is the page. */
	protected abstract getContainingScope(): ParentScope | null;
	/** Whether a margin of the element touches those of its content. */
	protected abstract isMarginJoined(edge: Edge): boolean;

	/**
	 * The runs are the largest positive and the most negative margin that adjoin from inside; both
	 * are 0 when the count starts at this element.
	 */
	getTotalMarginBottom(positiveRun: number, negativeRun: number): number {
		return this.#getTotalMargin("Bottom", positiveRun, negativeRun);
	}

	getTotalMarginTop(positiveRun: number, negativeRun: number): number {
		return this.#getTotalMargin("Top", positiveRun, negativeRun);
	}

	protected getMargin(edge: Edge): number {
		return this.style.getStyleAsNumber(`margin${edge}`);
	}

	protected isPositionedAlone(): boolean {
		return this.position === "absolute" || this.position === "fixed";
	}

	/** How low the element's margin box may reach. */
	protected getOuterBottomLimit(): number {
		// Such an element is placed against its containing scope and may cover the padding there,
		// so the limit is asked for with padding included.
		if (this.isPositionedAlone()) {
			return (
				this.getContainingScope()?.getMeasurer().getChildOffsetBottomLimitWithoutMargin(true) ??
				this.root.getPageOffsetBottomLimit(true)
			);
		}
		return (
			this.parent?.getMeasurer().getChildOffsetBottomLimitWithoutMargin(false) ??
			this.root.getPageOffsetBottomLimit(false)
		);
	}

	#getTotalMargin(edge: Edge, positiveRun: number, negativeRun: number): number {
		// A total with a run depends on its arguments, so only the one without a run is kept.
		if (positiveRun !== 0 || negativeRun !== 0) {
			return this.#addMargins(edge, positiveRun, negativeRun);
		}
		const known = this.#totalMargins[edge];
		if (known !== undefined) {
			return known;
		}
		const total = this.#addMargins(edge, 0, 0);
		this.#totalMargins[edge] = total;
		return total;
	}

	#addMargins(edge: Edge, positiveRun: number, negativeRun: number): number {
		this.#ownMargins[edge] ??= { margin: this.getMargin(edge), isJoined: this.isMarginJoined(edge) };
		const { margin, isJoined } = this.#ownMargins[edge];
		// A child's margin of 20 arrives as a positive run. If it touches this element's margin of
		// 30, the larger counts and 30 goes on; if padding or a border parts them, 20 is closed
		// and 30 starts a new run, 50 in all. A joined margin of -10 would leave 20 - 10 = 10.
		const closedRun = isJoined ? 0 : positiveRun + negativeRun;
		const positive = Math.max(isJoined ? positiveRun : 0, margin);
		const negative = Math.min(isJoined ? negativeRun : 0, margin);
		if (!this.parent) {
			return closedRun + positive + negative;
		}
		if (this.isPositionedAlone()) {
			return closedRun + positive + negative + totalMarginOf(this.getContainingScope(), edge, 0, 0);
		}
		// The margins of a float do not collapse with those around it, so the parent starts with
		// empty runs.
		if (this.style.getStyle("cssFloat") !== "none") {
			return closedRun + positive + negative + totalMarginOf(this.parent, edge, 0, 0);
		}
		return closedRun + totalMarginOf(this.parent, edge, positive, negative);
	}
}

function totalMarginOf(
	scope: ParentScope | null,
	edge: Edge,
	positiveRun: number,
	negativeRun: number,
): number {
	if (!scope) {
		return 0;
	}
	const measurer = scope.getMeasurer();
	return edge === "Top"
		? measurer.getTotalMarginTop(positiveRun, negativeRun)
		: measurer.getTotalMarginBottom(positiveRun, negativeRun);
}
