import { getOrCreate } from "../../../core/collections/getOrCreate.ts";
import type { IEpubReaderDocument } from "../../contracts.ts";
import { domPositionBeforeNode } from "../dom/domPositions.ts";
import { mapDomPositionBackward } from "../dom/positionMapping.ts";
import type { IProcessedDocument } from "../preparation/IProcessedDocument.ts";

/** Told by the element itself while its page is shown. */
type Progress = Pick<HTMLMediaElement, "currentTime" | "muted" | "paused"> & { pause?(): void };

/** Of each chapter, by the places of its films and sounds in the book's own file. */
const progress = new WeakMap<IEpubReaderDocument, Map<string, Progress>>();

/** Hands on how far a film or sound is when a new layout takes its page away, as when the phone is turned. */
export class MediaProgress {
	readonly #element: HTMLMediaElement;
	readonly #document: IProcessedDocument;
	readonly #chapter: Map<string, Progress>;
	#place = "";

	constructor(element: HTMLMediaElement, document: IProcessedDocument) {
		this.#element = element;
		this.#document = document;
		this.#chapter = getOrCreate(progress, document.getReaderDocument(), () => new Map());
	}

	/** What the layout before this one has left; null where the reader came by turning pages. */
	takeOver(): Progress | null {
		const position = domPositionBeforeNode(this.#element);
		this.#place = JSON.stringify(
			position && mapDomPositionBackward(position, this.#document.getDomMutationRecords()),
		);
		const former = this.#chapter.get(this.#place);
		this.#chapter.set(this.#place, this.#element);
		const left = former ? copyOf(former) : null;
		// A layout of the same size, as for larger text, goes only when the new one is seen.
		former?.pause?.();
		return left;
	}

	/** Before the element is silenced. */
	leave(): void {
		if (this.#chapter.get(this.#place) !== this.#element) {
			return;
		}
		if (this.#document.getContext().getPageStream().isReplaced()) {
			this.#chapter.set(this.#place, copyOf(this.#element));
		} else {
			this.#chapter.delete(this.#place);
		}
	}
}

function copyOf({ currentTime, muted, paused }: Progress): Progress {
	return { currentTime, muted, paused };
}
