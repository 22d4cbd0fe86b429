import { getOrCreate } from "../../../core/collections/getOrCreate.ts";
import { logFailureAsWarning } from "../../../core/logging/logFailure.ts";
import type { IEpubReaderDocument } from "../../contracts.ts";
import { domPositionBeforeNode } from "../dom/domPositions.ts";
import { mapDomPositionBackward } from "../dom/positionMapping.ts";
import type { IProcessedDocument } from "../preparation/IProcessedDocument.ts";
import { AutoplayBehaviour } from "./AutoplayBehaviour.ts";
import type { IElementBehaviour } from "./ElementBehaviourRegistry.ts";

/** Told by the element itself while its page is shown. */
type Progress = Pick<HTMLMediaElement, "currentTime" | "muted" | "paused"> & {
	pause?(): void;
	endsAt?: number;
};

/** In milliseconds. A new layout may have the film on another page: who comes there much later doesn't expect it to play. */
const timeToTurn = 30_000;

/** Of each chapter, by the places of its films and sounds in the book's own file. */
const progress = new WeakMap<IEpubReaderDocument, Map<string, Progress>>();

/** Lets a film or sound go on where it was when a new layout takes its page away, as when the phone is turned. */
export class MediaProgress implements IElementBehaviour {
	readonly #element: HTMLMediaElement;
	readonly #document: IProcessedDocument;
	readonly #chapter: Map<string, Progress>;
	readonly #autoplay: AutoplayBehaviour;
	#place = "";

	constructor(element: HTMLMediaElement, document: IProcessedDocument) {
		this.#element = element;
		this.#document = document;
		this.#chapter = getOrCreate(progress, document.getReaderDocument(), () => new Map());
		this.#autoplay = new AutoplayBehaviour(element);
	}

	show(): void {
		const former = this.#takeOver();
		if (!former) {
			this.#autoplay.show();
			return;
		}
		this.#element.currentTime = former.currentTime;
		this.#element.muted = former.muted;
		if (!former.paused) {
			this.#element.play().catch(logFailureAsWarning);
		}
	}

	hide(): void {
		this.#leave();
		this.#autoplay.hide();
	}

	/** What the layout before this one has just left; null where the reader came by turning pages. */
	#takeOver(): Progress | null {
		const position = domPositionBeforeNode(this.#element);
		this.#place = JSON.stringify(
			position && mapDomPositionBackward(position, this.#document.getDomMutationRecords()),
		);
		const former = this.#chapter.get(this.#place);
		this.#chapter.set(this.#place, this.#element);
		const left = former && Date.now() < (former.endsAt ?? Number.POSITIVE_INFINITY) ? copyOf(former) : null;
		// A layout of the same size, as for larger text, goes only when the new one is seen.
		former?.pause?.();
		return left;
	}

	/** Before the element is silenced. */
	#leave(): void {
		if (this.#chapter.get(this.#place) !== this.#element) {
			return;
		}
		if (this.#document.getContext().getPageStream().isReplaced()) {
			this.#chapter.set(this.#place, { ...copyOf(this.#element), endsAt: Date.now() + timeToTurn });
		} else {
			this.#chapter.delete(this.#place);
		}
	}
}

function copyOf({ currentTime, muted, paused }: Progress): Progress {
	return { currentTime, muted, paused };
}
