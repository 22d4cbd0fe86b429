import { ContentDocumentFlowMode } from "../../../core/publication/enumerations.ts";
import { NavigationAction } from "../../../core/readingsystem/viewEnumerations.ts";
import type { IContentLocation } from "../../contracts/content.ts";
import type { IReaderDocument } from "../../contracts/publication.ts";
import type { IReaderViewModel } from "../readerViewModelTypes.ts";
import type { NavigationContentRanges } from "../rendererTypes.ts";

export interface StepStart {
	/** As told last; without a visible range they are still to come. */
	ranges: NavigationContentRanges;
	place: IContentLocation | null;
	/** Whether the runtime has told the place, and the pages on show with it. */
	isTold: boolean;
}

/** The place that a step leads to, if it is known. Pages that are laid out anew meanwhile begin there. */
export function findStepTarget(
	model: IReaderViewModel,
	action: NavigationAction,
	{ ranges, place, isTold }: StepStart,
): IContentLocation | undefined {
	const documentStep = getDocumentStep(model, action);
	if (documentStep !== null) {
		return getDocumentBeside(model, place?.getReaderDocuments()[0], documentStep);
	}
	switch (action) {
		case NavigationAction.NEXT_RENDERABLE_PAGE:
		case NavigationAction.NEXT_CONTENT_RANGE:
			return getNextRange(model, ranges)?.collapseToStart() ?? (isTold ? getPlaceBehind(model) : undefined);
		case NavigationAction.PREVIOUS_RENDERABLE_PAGE:
		case NavigationAction.PREVIOUS_CONTENT_RANGE:
			return ranges.previous?.collapseToStart();
		default:
			// Pages that are laid out anew while they go back into place must know where the reader was.
			return place ?? undefined;
	}
}

/** The chapter to whose end a step back leads. Its last page is known only once the whole chapter was cut. */
export function getChapterBefore(model: IReaderViewModel, action: NavigationAction): IReaderDocument | null {
	const isBack =
		(action === NavigationAction.PREVIOUS_RENDERABLE_PAGE ||
			action === NavigationAction.PREVIOUS_CONTENT_RANGE) &&
		getDocumentStep(model, action) === null;
	const [page] = model.getVisiblePages();
	const chapterBefore =
		isBack && page?.getPageIndex() === 0 ? getDocumentBeside(model, page.getReaderDocument(), -1) : undefined;
	return chapterBefore?.getReaderDocuments()[0] ?? null;
}

/** Scrolled text steps from document to document; null for all other steps. */
export function getDocumentStep(model: IReaderViewModel, action: NavigationAction): 1 | -1 | null {
	const flowModes = model.getCurrentRuntimeEntry()?.renderer.getSupportedFlowModes();
	if (flowModes?.includes(ContentDocumentFlowMode.PAGINATED)) {
		return null;
	}
	if (action === NavigationAction.NEXT_RENDERABLE_PAGE) {
		return 1;
	}
	return action === NavigationAction.PREVIOUS_RENDERABLE_PAGE ? -1 : null;
}

/** Of two pages the first comes first, so it is known where they begin. Before the view it is the other way round. */
function getNextRange(model: IReaderViewModel, ranges: NavigationContentRanges): IContentLocation | null {
	const { runtime } = model.getCurrentRuntimeEntry() ?? {};
	return ranges.visible ? ranges.next : (runtime?.getContentRanges?.().next ?? null);
}

/** The next page may still be on its way, and the reader goes there all the same. */
function getPlaceBehind(model: IReaderViewModel): IContentLocation | undefined {
	const [page] = model.getVisiblePages().slice(-1);
	return page && model.getCurrentRuntimeEntry()?.host.isLastPageOfReaderDocument(page)
		? getDocumentBeside(model, page.getReaderDocument(), 1)
		: page?.getRangeContentLocation().collapseToEnd();
}

function getDocumentBeside(
	model: IReaderViewModel,
	current: IReaderDocument | undefined,
	step: 1 | -1,
): IContentLocation | undefined {
	const readerDocuments = model.getReaderDocuments();
	return current && readerDocuments[readerDocuments.indexOf(current) + step]?.getContentLocation();
}
