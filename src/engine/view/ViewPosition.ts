import type { IContentLocation } from "../contracts/content.ts";
import {
	type EngineEvent,
	type PlainReaderViewEngineEventType,
	ReaderViewEngineEvent,
} from "../events/EngineEvent.ts";
import type { VisibleRangeReport } from "./navigation/NavigationRangeResult.ts";
import type { ReadingPositionIntent } from "./navigation/ViewNavigation.ts";
import type { ReaderView } from "./ReaderView.ts";
import type { IRenderableDocumentPage } from "./renderableTypes.ts";

/** What the reader sees, and where in it he reads. Each change is stored before it is told. */
export class ViewPosition {
	readonly #readerView: ReaderView;
	readonly #emit: (event: EngineEvent) => void;
	#visibleRange: IContentLocation | null = null;
	#visiblePages: readonly IRenderableDocumentPage[] = [];
	#readingPosition: IContentLocation | null = null;

	constructor(readerView: ReaderView, emit: (event: EngineEvent) => void) {
		this.#readerView = readerView;
		this.#emit = emit;
	}

	getVisibleRange(): IContentLocation | null {
		return this.#visibleRange;
	}

	getVisiblePages(): readonly IRenderableDocumentPage[] {
		return this.#visiblePages;
	}

	getReadingPosition(): IContentLocation | null {
		return this.#readingPosition;
	}

	setVisibleRange(range: IContentLocation | null): void {
		if (!isSamePlace(range, this.#visibleRange)) {
			this.#visibleRange = range;
			this.#tell("visibleRangeChanged");
		}
	}

	/** Pages are compared by identity and order. */
	setVisiblePages(pages: readonly IRenderableDocumentPage[], beforeTelling: () => void): void {
		const current = this.#visiblePages;
		if (pages.length !== current.length || pages.some((page, index) => page !== current[index])) {
			this.#visiblePages = [...pages];
			beforeTelling();
			this.#tell("visiblePagesChanged");
		}
	}

	/** `beforeTelling` passes a new position on before the view's listeners hear of it. */
	setReadingPosition(
		position: IContentLocation | null,
		beforeTelling?: (position: IContentLocation) => void,
	): void {
		if (isSamePlace(position, this.#readingPosition)) {
			return;
		}
		this.#readingPosition = position;
		if (position) {
			beforeTelling?.(position);
		}
		this.#tell("readingPositionChanged");
	}

	/** Nothing is told: the view is gone. */
	forget(): void {
		this.#visibleRange = null;
		this.#visiblePages = [];
		this.#readingPosition = null;
	}

	#tell(type: PlainReaderViewEngineEventType): void {
		this.#emit(new ReaderViewEngineEvent(type, { readerView: this.#readerView }));
	}
}

/** The reader stays where he is, or where he wanted to go, as long as he sees it. */
export function chooseReadingPosition(
	{ visibleRange, readingPosition: reported }: VisibleRangeReport,
	current: IContentLocation | null,
	intent: ReadingPositionIntent | null,
): IContentLocation | null {
	if (!visibleRange) {
		return null;
	}
	const candidates = intent?.useRangeStart ? [reported] : [intent?.target, current, reported];
	return (
		candidates.find((candidate) => candidate && visibleRange.contains(candidate)) ??
		visibleRange.collapseToStart()
	);
}

function isSamePlace(first: IContentLocation | null, second: IContentLocation | null): boolean {
	return first && second ? first.equals(second) : first === second;
}
