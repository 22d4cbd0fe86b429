import { fontsOf } from "../../../core/dom/documentMembers.ts";
import { dropContentAtomIndex } from "../geometry/contentAtomIndexes.ts";
import { computedStyleOf, readPixels } from "../layout/elementStyles.ts";
import { IFrameMessageType } from "../scripted/iframeMessages.ts";
import type { HostChannel } from "./HostChannel.ts";

/** Scripts often make many changes in a row. */
const settleMs = 200;

/** What changes the height without changing the document. */
const loadEventTypes = ["load", "loadedmetadata"] as const;

/**
 * Tells how much room the document needs. The frame follows, and styles may measure by the frame: so after the first
 * time only what the content itself gains or loses counts, or such a page would grow for ever.
 */
export class HeightReporter {
	readonly #root: Element;
	readonly #host: HostChannel;
	/** Whether the frame gets just as high as its document, and not only as high as it must. */
	readonly #isAsHighAsContent: boolean;
	#frameHeight = window.innerHeight;
	#reportedHeight = 0;
	/** What the content measured at the reported height. */
	#contentHeight = 0;
	#timer: number | null = null;

	constructor(root: Element, host: HostChannel, isAsHighAsContent: boolean) {
		this.#root = root;
		this.#host = host;
		this.#isAsHighAsContent = isAsHighAsContent;
	}

	/** Once, when the document is laid out. */
	reportInitialHeight(): void {
		window.addEventListener("resize", () => this.#onResized());
		this.#contentHeight = this.#measure();
		this.#report(this.#sticksOut() ? this.#root.scrollHeight : this.#contentHeight);
	}

	/** From now on changes are told, too. */
	watch(): void {
		const schedule = () => this.#schedule();
		new MutationObserver(() => {
			dropContentAtomIndex(document);
			schedule();
		}).observe(document, { attributes: true, characterData: true, childList: true, subtree: true });
		for (const type of loadEventTypes) {
			this.#root.addEventListener(type, schedule, true);
		}
		fontsOf(document).addEventListener("loadingdone", schedule);
	}

	#schedule(): void {
		if (this.#timer !== null) {
			window.clearTimeout(this.#timer);
		}
		this.#timer = window.setTimeout(() => {
			this.#timer = null;
			const height = this.#measure();
			const gain = height - this.#contentHeight;
			if (gain !== 0) {
				this.#contentHeight = height;
				this.#report(this.#reportedHeight + gain);
			}
		}, settleMs);
	}

	#onResized(): void {
		const isLowered = window.innerHeight < this.#frameHeight;
		this.#frameHeight = window.innerHeight;
		this.#reportedHeight = this.#frameHeight;
		const isTooLow = isLowered && this.#sticksOut();
		if (this.#timer === null || isTooLow) {
			this.#contentHeight = this.#measure();
		}
		if (isTooLow) {
			this.#report(this.#root.scrollHeight);
		}
	}

	/** Placed content may reach below the root's own box, which shows only when the frame is too low for it. */
	#sticksOut(): boolean {
		return this.#root.scrollHeight > window.innerHeight;
	}

	/** A root's scroll height is never less than its window's. */
	#measure(): number {
		if (!this.#isAsHighAsContent) {
			return this.#root.scrollHeight;
		}
		const { marginTop, marginBottom } = computedStyleOf(this.#root);
		const margins = readPixels(marginTop) + readPixels(marginBottom);
		return Math.ceil(this.#root.getBoundingClientRect().height + margins);
	}

	#report(height: number): void {
		this.#reportedHeight = height;
		this.#host.notify({ type: IFrameMessageType.CONTENT_HEIGHT, height });
	}
}
