/*
 * Wraps one rendered page and passes questions about its place and content on to it, so answers
 * follow the page's present state. Fetching rectangles takes several steps: the page must be
 * visible, the wanted location is clipped to the page's range, and the page measures only after
 * its rendering is complete. If it stops being visible during that wait, the call rejects.
 */
import { LumestraErrorType } from "../../core/errors/LumestraError.ts";
import type { PageSpreadSlot } from "../../core/publication/enumerations.ts";
import { RenderableState } from "../../core/readingsystem/viewEnumerations.ts";
import type { IContentLocation } from "../contracts/content.ts";
import type { IReaderDocument } from "../contracts/publication.ts";
import { EngineError, EngineErrorType } from "../EngineError.ts";
import type { IRenderableDocumentPage } from "./renderableTypes.ts";
import type { VisibleContentRects } from "./VisibleContentRects.ts";

export interface VisibleContentOptions {
	includeNodeData?: boolean | undefined;
}

export interface VisiblePageData {
	pageIndexInReflowedDocument: number;
	pageSpreadSlot: PageSpreadSlot;
	rangeLocator: unknown;
	readerDocumentIndexInSpine: number;
	startLocator: unknown;
	/**
	 * Left out, not null, when the page has no target element.
	 */
	boundingClientRect?: unknown;
}

/** A page that the reader saw when this object was made. */
export class VisiblePage {
	readonly #page: IRenderableDocumentPage;

	constructor(page: IRenderableDocumentPage) {
		this.#page = page;
	}

	isOneOf(pages: readonly IRenderableDocumentPage[]): boolean {
		return pages.includes(this.#page);
	}

	/** Null as long as the page stands nowhere. */
	getBoundingClientRect(): DOMRect | null {
		return this.#page.getTargetElement()?.getBoundingClientRect() ?? null;
	}

	getPageIndexInReflowedDocument(): number {
		return this.#page.getPageIndex();
	}

	getPageSpreadSlot(): PageSpreadSlot {
		return this.#page.getSpreadSlot();
	}

	getRangeContentLocation(): IContentLocation {
		return this.#page.getRangeContentLocation();
	}

	getReaderDocument(): IReaderDocument {
		return this.#page.getReaderDocument();
	}

	getStartContentLocation(): IContentLocation {
		return this.#page.getStartContentLocation();
	}

	/** Of the part of the location that lies on this page; without one, of all that the page shows. */
	async fetchRectsForVisibleContent(
		location?: IContentLocation | null,
		options?: VisibleContentOptions | null,
	): Promise<VisibleContentRects> {
		const page = this.#page;
		if (page.getState() !== RenderableState.VISIBLE) {
			throw new EngineError(LumestraErrorType.ABORTED);
		}
		const pageRange = page.getRangeContentLocation();
		// Clipped before the wait, so a location that doesn't touch this page is refused at once.
		const range = location ? clipToPage(location, pageRange) : pageRange;
		await waitUntilRendered(page);
		return page.fetchRectsForVisibleContent(range, { includeNodeData: options?.includeNodeData ?? false });
	}

	toJSON(): VisiblePageData {
		const rect = this.getBoundingClientRect();
		return {
			pageIndexInReflowedDocument: this.getPageIndexInReflowedDocument(),
			pageSpreadSlot: this.getPageSpreadSlot(),
			rangeLocator: this.getRangeContentLocation().getLocator().toJSON(),
			readerDocumentIndexInSpine: this.getReaderDocument().getIndexInSpine(),
			startLocator: this.getStartContentLocation().getLocator().toJSON(),
			...(rect ? { boundingClientRect: rect.toJSON() } : {}),
		};
	}
}

function clipToPage(location: IContentLocation, pageRange: IContentLocation): IContentLocation {
	if (!location.intersects(pageRange)) {
		throw new EngineError(EngineErrorType.CONTENT_LOCATION_OUTSIDE_VISIBLE_PAGE);
	}
	if (pageRange.contains(location)) {
		return location;
	}
	// Each end that sticks out is replaced by the page's own end. With places written as numbers,
	// a location from 10 to 50 on a page from 30 to 80 becomes 30 to 50.
	const start = location.collapseToStart();
	const end = location.collapseToEnd();
	return (start.isBefore(pageRange) ? pageRange.collapseToStart() : start).createRangeTo(
		end.isAfter(pageRange) ? pageRange.collapseToEnd() : end,
	);
}

/** Rejects with "ABORTED" when the reader no longer sees the page. */
function waitUntilRendered(page: IRenderableDocumentPage): Promise<void> {
	return new Promise((resolve, reject) => {
		const check = () => {
			const isVisible = page.getState() === RenderableState.VISIBLE;
			// Still visible but unfinished: the listener stays and the promise remains open until
			// a later state change.
			if (isVisible && !page.isRenderingCompleted()) {
				return;
			}
			page.removeStateChangeListener(check);
			if (isVisible) {
				resolve();
			} else {
				reject(new EngineError(LumestraErrorType.ABORTED));
			}
		};
		// Listens first and then checks by hand, since a page that is already complete or already
		// gone may report no further change, and the promise would never settle.
		page.addStateChangeListener(check);
		check();
	});
}
