import { logFailure } from "../../../core/logging/logFailure.ts";
import type { IContentLocation } from "../../contracts/content.ts";
import { ListenerList } from "../../support/ListenerList.ts";
import type { IRenderableDocumentPage } from "../renderableTypes.ts";
import type { INavigationRangeResult, NavigationContentRanges } from "../rendererTypes.ts";

export interface VisibleRangeReport {
	visibleRange: IContentLocation | null;
	visiblePages: readonly IRenderableDocumentPage[];
	/** Where the renderer thinks the reader reads. */
	readingPosition: IContentLocation | null;
}

export type ContentRangesListener = (ranges: NavigationContentRanges) => void;
export type VisibleRangeListener = (report: VisibleRangeReport) => void;

/**
 * What one navigation shows. The runtime reports to it until the next navigation begins, so also when the
 * reader scrolls on. Late listeners hear the last report at once.
 */
export class NavigationRangeResult implements INavigationRangeResult {
	readonly #contentRanges = new ListenerList<NavigationContentRanges>(true);
	readonly #visibleRange = new ListenerList<VisibleRangeReport>(true);
	#destroyed = false;

	addNavigationRangeResultListener(listener: ContentRangesListener): void {
		if (!this.#destroyed) {
			this.#contentRanges.add(listener);
		}
	}

	addVisibleRangeListener(listener: VisibleRangeListener): void {
		if (!this.#destroyed) {
			this.#visibleRange.add(listener);
		}
	}

	notifyContentRangesChanged(
		ranges: NavigationContentRanges,
		visiblePages: readonly IRenderableDocumentPage[],
		readingPosition?: IContentLocation,
	): void {
		if (!this.#destroyed) {
			this.#contentRanges.fire(ranges, logFailure);
			this.#reportVisibleRange(ranges.visible, visiblePages, readingPosition);
		}
	}

	notifyVisibleRangeChanged(
		visibleRange: IContentLocation | null,
		visiblePages: readonly IRenderableDocumentPage[],
	): void {
		this.#reportVisibleRange(visibleRange, visiblePages);
	}

	destroy(): void {
		this.#destroyed = true;
		this.#contentRanges.clear();
		this.#visibleRange.clear();
	}

	#reportVisibleRange(
		visibleRange: IContentLocation | null,
		visiblePages: readonly IRenderableDocumentPage[],
		readingPosition?: IContentLocation,
	): void {
		// A listener of the content ranges may have begun another navigation.
		if (!this.#destroyed) {
			this.#visibleRange.fire(
				{ visibleRange, visiblePages, readingPosition: readingPosition ?? null },
				logFailure,
			);
		}
	}
}
