import type {
	INavigationRangeResult,
	IRendererRuntimeHost,
	PossibleNavigationActions,
} from "../../engine/view/rendererTypes.ts";
import type { DocumentColumn } from "./DocumentColumn.ts";
import type { ReadingAreaOffsets } from "./readingArea.ts";
import {
	fetchScrolledContentRanges,
	noScrolledContent,
	type ScrolledContentRanges,
} from "./scrolledContentRanges.ts";

/** Tells the view what the reader sees of a scrolled document, and where he can go from there. */
export class ContentRangeReporter {
	readonly #host: IRendererRuntimeHost;
	readonly #element: HTMLElement;
	readonly #column: DocumentColumn;
	#ranges = noScrolledContent;
	#possibleActions: PossibleNavigationActions | null = null;
	/** Raised when the ranges asked for last no longer fit the scroll position. */
	#counter = 0;

	constructor(host: IRendererRuntimeHost, element: HTMLElement, column: DocumentColumn) {
		this.#host = host;
		this.#element = element;
		this.#column = column;
	}

	getRanges(): ScrolledContentRanges {
		return this.#ranges;
	}

	getPossibleActions(): PossibleNavigationActions | null {
		return this.#possibleActions;
	}

	/** The reader scrolls on: ranges that are still being looked up come too late. */
	dropPendingRanges(): void {
		this.#counter++;
	}

	/** Another document takes the place of the one on show. */
	reset(): void {
		this.#counter++;
		this.#ranges = noScrolledContent;
	}

	async refresh(
		result: INavigationRangeResult,
		offsets: ReadingAreaOffsets,
		isCurrent: () => boolean,
	): Promise<void> {
		const counter = ++this.#counter;
		const current = this.#column.get(0);
		if (!current) {
			return;
		}
		this.publishPossibleActions(false);
		const ranges = await fetchScrolledContentRanges({
			current,
			previousDocument: this.#column.get(-1),
			nextDocument: this.#column.get(1),
			offsets,
			scrollTop: this.#element.scrollTop,
			clientHeight: this.#element.clientHeight,
		});
		if (!isCurrent() || counter !== this.#counter) {
			return;
		}
		this.#ranges = ranges;
		const { previous, visible, next, readingPosition } = ranges;
		const page = current.getPage();
		result.notifyContentRangesChanged(
			{ previous, visible, next },
			page ? [page] : [],
			readingPosition ?? undefined,
		);
		if (isCurrent()) {
			this.publishPossibleActions(true);
		}
	}

	publishPossibleActions(withRanges: boolean): void {
		this.#possibleActions = {
			previousRenderablePage: this.#column.get(-1) !== undefined,
			nextRenderablePage: this.#column.get(1) !== undefined,
			previousContentRange: withRanges && this.#ranges.previous !== null,
			nextContentRange: withRanges && this.#ranges.next !== null,
			current: true,
		};
		this.#host.notifyPossibleNavigationActions(this.#possibleActions);
	}
}
