/*
 * Describes a place in a PDF by page or named destination, with an optional highlight and view
 * rectangle, and writes it as a URL fragment. Selectors don't change: collapsing one or joining
 * two makes a new selector. Rectangles may run in either direction, so edgesOf puts their edges in
 * order before they are joined or written.
 */
import { FragmentSelector } from "../core/locators/FragmentSelector.ts";
import { FragmentSpecificationIri, type ISelector } from "../core/locators/ISelector.ts";
import { encodeUriText } from "../core/util/encodeUriText.ts";

/** In PDF units. Width and height may be negative. */
export interface PdfRect {
	readonly x: number;
	readonly y: number;
	readonly width: number;
	readonly height: number;
}

export interface PdfEdges {
	readonly left: number;
	readonly top: number;
	readonly right: number;
	readonly bottom: number;
}

/**
 * Sorts the edges whatever the signs: x 10 with width -4 gives left 6 and right 10.
 */
export function edgesOf({ x, y, width, height }: PdfRect): PdfEdges {
	return {
		left: Math.min(x, x + width),
		top: Math.min(y, y + height),
		right: Math.max(x, x + width),
		bottom: Math.max(y, y + height),
	};
}

/** The smallest rectangle around both. */
export function unite(rect: PdfRect, other: PdfRect): PdfRect {
	const a = edgesOf(rect);
	const b = edgesOf(other);
	const x = Math.min(a.left, b.left);
	const y = Math.min(a.top, b.top);
	// The result has no negative width or height, even if both inputs had.
	return { x, y, width: Math.max(a.right, b.right) - x, height: Math.max(a.bottom, b.bottom) - y };
}

export interface PdfFragmentTarget {
	/** Counted from 1. */
	readonly pageNumber?: number | undefined;
	readonly namedDest?: string | undefined;
	readonly highlight?: PdfRect | undefined;
	readonly viewRect?: PdfRect | undefined;
}

/** A place in a PDF, written in the syntax of the format's open parameters: "page=3&highlight=10,110,21,36". */
export class PdfFragmentSelector extends FragmentSelector {
	readonly #target: PdfFragmentTarget;
	readonly #refinementSelectors: readonly ISelector[];
	/**
	 * Written on first use and then kept, which holds because the target is never replaced.
	 */
	#value: string | null = null;

	constructor(target: PdfFragmentTarget, refinementSelectors: readonly ISelector[] = []) {
		super();
		this.#target = target;
		this.#refinementSelectors = refinementSelectors;
	}

	collapseToEnd(): PdfFragmentSelector {
		// The end is the corner opposite x and y; with a negative width it lies to the left of the
		// start.
		return this.#collapse(
			({ x, y, width, height }) => ({ x: x + width, y: y + height, width: 0, height: 0 }),
			(selector) => selector.collapseToEnd(),
		);
	}

	collapseToStart(): PdfFragmentSelector {
		return this.#collapse(
			({ x, y }) => ({ x, y, width: 0, height: 0 }),
			(selector) => selector.collapseToStart(),
		);
	}

	/** Only highlights in one place of the publication can be covered by one selector. */
	createRangeSelectorTo(other: ISelector): PdfFragmentSelector | null {
		const highlight = this.getHighlight();
		const otherHighlight = other instanceof PdfFragmentSelector ? other.getHighlight() : null;
		if (!highlight || !otherHighlight || !this.#hasSameTarget(other as PdfFragmentSelector)) {
			return null;
		}
		// Page, name and view rectangle come from this selector; the refinements of both are
		// dropped.
		return new PdfFragmentSelector({ ...this.#target, highlight: unite(highlight, otherHighlight) });
	}

	getFragmentSpecificationIri(): string {
		return FragmentSpecificationIri.PDF;
	}

	getHighlight(): PdfRect | null {
		return this.#target.highlight ?? null;
	}

	getNamedDest(): string | null {
		return this.#target.namedDest || null;
	}

	/** Counted from 1. */
	getPageNumber(): number | null {
		// 0 and NaN count as no page, just as an empty name counts as no destination.
		return this.#target.pageNumber || null;
	}

	getRefinementSelectors(): readonly ISelector[] {
		return this.#refinementSelectors;
	}

	getValue(): string {
		this.#value ??= writeFragment(this.#target);
		return this.#value;
	}

	/** For embedders. */
	getViewRect(): PdfRect | null {
		return this.#target.viewRect ?? null;
	}

	isRangeSelector(): boolean {
		const highlight = this.getHighlight();
		// A collapsed highlight has no extent and so is no range; a negative width or height isn't
		// one either.
		return highlight !== null && highlight.width > 0 && highlight.height > 0;
	}

	#hasSameTarget(other: PdfFragmentSelector): boolean {
		const pageNumber = this.getPageNumber();
		const namedDest = this.getNamedDest();
		// One match is enough: two selectors on page 3 agree even if their names differ. The null
		// checks keep two selectors that both lack a page or name from agreeing on that.
		return (
			(pageNumber !== null && pageNumber === other.getPageNumber()) ||
			(namedDest !== null && namedDest === other.getNamedDest())
		);
	}

	#collapse(
		collapseHighlight: (highlight: PdfRect) => PdfRect,
		collapseSelector: (selector: ISelector) => ISelector,
	): PdfFragmentSelector {
		// Refinements collapse along with the highlight, so both point to the same side. Without a
		// highlight, only they change.
		const { highlight } = this.#target;
		return new PdfFragmentSelector(
			{ ...this.#target, highlight: highlight && collapseHighlight(highlight) },
			this.#refinementSelectors.map(collapseSelector),
		);
	}
}

function writeFragment({ pageNumber, namedDest, highlight, viewRect }: PdfFragmentTarget): string {
	const parts: string[] = [];
	// A name wins over a page number, and the page is then left out. A name of nothing but white
	// space gives way to the page.
	if (namedDest?.trim()) {
		parts.push(`nameddest=${encodeUriText(namedDest)}`);
	} else if (pageNumber !== undefined && !Number.isNaN(pageNumber)) {
		parts.push(`page=${pageNumber}`);
	}
	if (highlight) {
		// The order is left, right, top, bottom: x 10, y 21, width 100 and height 15 become
		// "10,110,21,36". Rounding happens only here, so the target keeps its exact numbers.
		const { left, right, top, bottom } = edgesOf(highlight);
		// Adding zero turns -0 into 0.
		parts.push(`highlight=${[left, right, top, bottom].map((edge) => Math.round(edge) + 0).join(",")}`);
	}
	if (viewRect) {
		const { left, top } = edgesOf(viewRect);
		parts.push(`viewrect=${[left, top, viewRect.width, viewRect.height].join(",")}`);
	}
	// A target with nothing to write gives an empty string.
	return parts.join("&");
}
