import { fontsOf, ownerDocumentOf } from "../../../core/dom/documentMembers.ts";
import { dropContentAtomIndex } from "../geometry/contentAtomIndexes.ts";
import { computedStyleOf, readPixels, viewOf } from "../layout/elementStyles.ts";

/** Scripts often make many changes in a row. */
const settleMs = 200;

/** What changes the height without changing the document. */
const loadEventTypes = ["load", "loadedmetadata"] as const;

export interface HeightReport {
	/** Whether the frame gets just as high as its document, and not only as high as it must. */
	readonly isAsHighAsContent: boolean;
	/** The changes that may move content. Without attribute names all do. */
	readonly attributeNames?: string[];
	onHeight(height: number): void;
}

/**
 * Tells how much room a document needs in its frame. The frame follows, and styles may measure by the frame: so after the
 * first time only what the content itself gains or loses counts, or such a page would grow for ever.
 */
export class HeightReporter {
	readonly #root: Element;
	readonly #window: Window;
	readonly #report: HeightReport;
	readonly #schedule = () => this.#measureSoon();
	readonly #onResized = () => this.#followFrame();
	#observer: MutationObserver | null = null;
	#frameHeight: number;
	#reportedHeight = 0;
	/** What the content measured at the reported height. */
	#contentHeight = 0;
	/** The first frame has another shape than the one that follows the content, and styles may ask for that. */
	#isShapeNew: boolean;
	#timer: number | null = null;

	constructor(root: Element, report: HeightReport) {
		this.#root = root;
		this.#window = viewOf(root);
		this.#report = report;
		this.#frameHeight = this.#window.innerHeight;
		this.#isShapeNew = report.isAsHighAsContent;
	}

	/** Once, when the document is laid out. */
	reportInitialHeight(): void {
		this.#window.addEventListener("resize", this.#onResized);
		this.#contentHeight = this.#measure();
		this.#tell(this.#sticksOut() ? this.#root.scrollHeight : this.#contentHeight);
	}

	/** From now on changes are told, too. */
	watch(): void {
		const document = ownerDocumentOf(this.#root);
		if (!document) {
			return;
		}
		const { attributeNames } = this.#report;
		this.#observer = new MutationObserver(() => {
			dropContentAtomIndex(document);
			this.#measureSoon();
		});
		this.#observer.observe(document, {
			attributes: true,
			characterData: true,
			childList: true,
			subtree: true,
			...(attributeNames && { attributeFilter: attributeNames }),
		});
		for (const type of loadEventTypes) {
			this.#root.addEventListener(type, this.#schedule, true);
		}
		fontsOf(document).addEventListener("loadingdone", this.#schedule);
	}

	/** The listeners end with their document. */
	destroy(): void {
		this.#observer?.disconnect();
		this.#window.removeEventListener("resize", this.#onResized);
		this.#cancelTimer();
	}

	#cancelTimer(): void {
		if (this.#timer !== null) {
			window.clearTimeout(this.#timer);
			this.#timer = null;
		}
	}

	#measureSoon(): void {
		this.#cancelTimer();
		this.#timer = window.setTimeout(() => {
			this.#timer = null;
			const height = this.#measure();
			const gain = height - this.#contentHeight;
			if (gain !== 0) {
				this.#contentHeight = height;
				this.#tell(this.#reportedHeight + gain);
			}
		}, settleMs);
	}

	#followFrame(): void {
		const { innerHeight } = this.#window;
		const isLowered = innerHeight < this.#frameHeight;
		const isShapeNew = this.#isShapeNew;
		const formerHeight = this.#contentHeight;
		this.#isShapeNew = false;
		this.#frameHeight = innerHeight;
		this.#reportedHeight = innerHeight;
		const isTooLow = (isLowered || isShapeNew) && this.#sticksOut();
		if (this.#timer === null || isTooLow) {
			this.#contentHeight = this.#measure();
		}
		if (isTooLow) {
			this.#tell(this.#root.scrollHeight);
		} else if (isShapeNew && this.#contentHeight < formerHeight) {
			this.#tell(innerHeight + this.#contentHeight - formerHeight);
		}
	}

	/** Placed content may reach below the root's own box, which shows only when the frame is too low for it. */
	#sticksOut(): boolean {
		return this.#root.scrollHeight > this.#window.innerHeight;
	}

	/** A root's scroll height is never less than its window's. */
	#measure(): number {
		if (!this.#report.isAsHighAsContent) {
			return this.#root.scrollHeight;
		}
		const { marginTop, marginBottom } = computedStyleOf(this.#root);
		const margins = readPixels(marginTop) + readPixels(marginBottom);
		return Math.ceil(this.#root.getBoundingClientRect().height + margins);
	}

	#tell(height: number): void {
		this.#reportedHeight = height;
		this.#report.onHeight(height);
	}
}
