/*
 * Presents the body of a frame as content to cut pages from, empty once it is consumed or has no
 * children. Laying out more is passed on to an optional continuation. Without one there is no last
 * node, and requests for more answer false.
 */
import { bodyOf, firstChildOf } from "../../../core/dom/documentMembers.ts";
import { IframePageMeasurer } from "./measure/IframePageMeasurer.ts";
import type { IReflowContinuation, IReflowDocument, IReflowPageMeasurer } from "./reflowTypes.ts";

/** A chapter in a loaded frame that is exactly as large as one page. */
export class IframeReflowDocument implements IReflowDocument {
	readonly #pageMeasurer: IReflowPageMeasurer;
	#isConsumed = false;
	readonly #iframe: HTMLIFrameElement;
	readonly #continuation: IReflowContinuation | null;
	readonly #countingSelector: string | null;
	readonly #siblingSelectors: readonly string[];

	constructor(
		iframe: HTMLIFrameElement,
		continuation: IReflowContinuation | null = null,
		countingSelector: string | null = null,
		siblingSelectors: readonly string[] = [],
	) {
		this.#iframe = iframe;
		this.#continuation = continuation;
		this.#countingSelector = countingSelector;
		this.#siblingSelectors = siblingSelectors;
		this.#pageMeasurer = new IframePageMeasurer(iframe);
	}

	isEmpty(): boolean {
		const root = this.getContentRootElement();
		// The flag is never set back, so a consumed document stays empty even if its body still
		// has nodes. A frame without a document or body counts as empty too.
		return this.#isConsumed || !root || !firstChildOf(root);
	}

	mount(): void {}

	getContentRootElement(): Element | null {
		// Looked up on each call, as a frame gets a new document when it navigates.
		return this.#iframe.contentDocument && bodyOf(this.#iframe.contentDocument);
	}

	getPageMeasurer(): IReflowPageMeasurer {
		return this.#pageMeasurer;
	}

	getLastNode(): Node | null {
		return this.#continuation?.getLastNode() ?? null;
	}

	layOutMore(stretches?: number): boolean {
		return this.#continuation?.layOutMore(stretches) ?? false;
	}

	takeStep(): boolean {
		return this.#continuation?.takeStep() ?? false;
	}

	getCountingSelector(): string | null {
		return this.#countingSelector;
	}

	getSiblingSelectors(): readonly string[] {
		return this.#siblingSelectors;
	}

	onAllContentConsumed(): void {
		this.#isConsumed = true;
	}
}
