/*
 * Turns pages, named destinations, rectangles and positions into locators that share one source
 * URL. Positions count pages from 0 and selectors from 1, so the conversion happens here. A
 * position at the corner of a page is written as the page alone, which gives the start of a page
 * one form.
 */
import { Locator } from "../../core/locators/Locator.ts";
import type { LocatorFactory } from "../../core/locators/LocatorFactory.ts";
import { RangeSelector } from "../../core/locators/RangeSelector.ts";
import type { PdfContentDocument } from "../PdfContentDocument.ts";
import { PdfFragmentSelector, type PdfFragmentTarget, type PdfRect } from "../PdfFragmentSelector.ts";
import { isAtPageStart, type PdfPoint, type PdfUnresolvedPosition } from "./PdfPagePosition.ts";

/** Writes the locators of one publication. */
export class PdfLocatorBuilder {
	readonly #defaultLocatorUrl: string;
	readonly #locatorFactory: LocatorFactory;

	constructor(defaultLocatorUrl: string, locatorFactory: LocatorFactory) {
		this.#defaultLocatorUrl = defaultLocatorUrl;
		this.#locatorFactory = locatorFactory;
	}

	getLocatorFactory(): LocatorFactory {
		return this.#locatorFactory;
	}

	createPageLocator(contentDocument: PdfContentDocument): Locator {
		return this.#create({ pageNumber: contentDocument.getPageNumber() });
	}

	createNamedDestinationLocator(namedDest: string): Locator {
		// Holds the name without a page number.
		return this.#create({ namedDest });
	}

	/** The page is counted from 1. */
	createHighlightLocator(pageNumber: number, highlight?: PdfRect): Locator {
		return this.#create({ pageNumber, highlight });
	}

	/** For a text on several lines. Whoever knows only one place takes the first. */
	createLinesLocator(pageNumber: number, lines: readonly PdfRect[]): Locator {
		return new Locator(
			this.#defaultLocatorUrl,
			lines.map((highlight) => new PdfFragmentSelector({ pageNumber, highlight })),
		);
	}

	createPositionLocator(start: PdfUnresolvedPosition, end?: PdfUnresolvedPosition | null): Locator {
		// A missing point becomes the corner of the page, and negative coordinates become 0. The
		// far edges aren't checked, as the page size is unknown here.
		const { x, y } = insidePage(start.point);
		// One rectangle can't span pages, so two points are joined in a range selector.
		if (end && end.pageIndex > start.pageIndex) {
			const range = new RangeSelector(createPointSelector(start), createPointSelector(end));
			return new Locator(this.#defaultLocatorUrl, [range]);
		}
		// An end on an earlier page is ignored, which leaves a point.
		const endPoint = end?.pageIndex === start.pageIndex ? end.point : null;
		// From (10, 20) to (110, 50) the rectangle is 100 wide and 30 high. An end further left
		// gives width 0, so that horizontal extent is lost.
		const width = endPoint ? Math.max(0, endPoint.x - x) : 0;
		const height = endPoint ? Math.max(0, endPoint.y - y) : 0;
		const isPageStart = !x && !y && !width && !height;
		return this.#create({
			pageNumber: start.pageIndex + 1,
			highlight: isPageStart ? undefined : { x, y, width, height },
		});
	}

	#create(target: PdfFragmentTarget): Locator {
		return new Locator(this.#defaultLocatorUrl, [new PdfFragmentSelector(target)]);
	}
}

function createPointSelector({ pageIndex, point }: PdfUnresolvedPosition): PdfFragmentSelector {
	const inside = insidePage(point);
	// Tested after negative coordinates were raised, so (-3, 0) also counts as the start of the
	// page.
	const highlight = isAtPageStart({ pageIndex, point: inside })
		? undefined
		: { ...inside, width: 0, height: 0 };
	return new PdfFragmentSelector({ pageNumber: pageIndex + 1, highlight });
}

function insidePage(point: PdfPoint | null): PdfPoint {
	return { x: Math.max(0, point?.x ?? 0), y: Math.max(0, point?.y ?? 0) };
}
