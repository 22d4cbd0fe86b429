import { bodyOf, selectionOf } from "../../core/dom/documentMembers.ts";
import { BrowserDetector } from "../../core/platform/BrowserDetector.ts";
import type { IContentLocation } from "../contracts/content.ts";
import { SelectionChangedEngineEvent } from "../events/documentEvents.ts";
import type {
	IRenderableDocumentContext,
	ReaderViewProperties,
	ReaderViewPropertyListener,
	ReaderViewPropertyName,
} from "../view/renderableTypes.ts";
import { allowIosSelection } from "./allowIosSelection.ts";
import type { FrameListener, FrameWindow } from "./frameContent.ts";

export interface SelectableContent {
	readonly context: IRenderableDocumentContext;
	readonly window: FrameWindow;
	/** Where this is; null outside of the content. */
	locateRange(range: Range): IContentLocation | null;
	getSelectedText(selection: Selection): string;
}

const watchedProperties = ["contentSelectionEnabled", "clearContentSelection"] as const;

/** Reports what the reader selects in a frame, and keeps one selection among all frames of the view. */
export class FrameSelection implements FrameListener, ReaderViewPropertyListener {
	readonly #content: SelectableContent;
	#isEnabled: boolean;
	/** The next change is the one made here. */
	#isClearing = false;

	constructor(content: SelectableContent) {
		const { context, window } = content;
		this.#content = content;
		// On the window, since pictures of an HTML document can take the place of the document's own members.
		window.addEventListener("selectionchange", this, true);
		window.addEventListener("selectstart", this, true);
		this.#isEnabled = context.getReaderViewProperty("contentSelectionEnabled");
		for (const name of watchedProperties) {
			context.addReaderViewPropertyChangedListener(name, this);
		}
		this.#applyUserSelect();
	}

	destroy(): void {
		const { context, window } = this.#content;
		window.removeEventListener("selectionchange", this, true);
		window.removeEventListener("selectstart", this, true);
		for (const name of watchedProperties) {
			context.removeReaderViewPropertyChangedListener(name, this);
		}
		this.#clear();
	}

	onReaderViewPropertyChanged<Name extends ReaderViewPropertyName>(
		name: Name,
		value: ReaderViewProperties[Name],
	): void {
		if (name === "contentSelectionEnabled") {
			this.#isEnabled = value === true;
			this.#applyUserSelect();
		}
		if (name === "clearContentSelection" || !this.#isEnabled) {
			this.#clear();
		}
	}

	handleEvent(event: Event): void {
		if (event.type === "selectstart") {
			if (event.cancelable && !this.#isEnabled) {
				event.preventDefault();
			}
			return;
		}
		const selection = selectionOf(this.#content.window.document);
		const wasClearing = this.#isClearing;
		this.#isClearing = false;
		// When something was selected right after the clearing, the browser tells of both at once.
		if (wasClearing && !selection?.rangeCount) {
			return;
		}
		if (this.#isEnabled) {
			this.#content.context.onSelectionChanged(selection && this.#createEvent(selection), this);
		} else {
			this.#clear();
		}
	}

	#clear(): void {
		const selection = selectionOf(this.#content.window.document);
		if (selection && selection.rangeCount > 0) {
			this.#isClearing = true;
			selection.removeAllRanges();
		}
	}

	/** Null when nothing of the content is selected. */
	#createEvent(selection: Selection): SelectionChangedEngineEvent | null {
		const range = selection.rangeCount > 0 ? selection.getRangeAt(0) : null;
		const contentLocation = range && this.#content.locateRange(range);
		return (
			contentLocation &&
			new SelectionChangedEngineEvent({
				contentLocation,
				isRange: !range.collapsed,
				readerView: this.#content.context.getReaderView(),
				selectionText: this.#content.getSelectedText(selection),
			})
		);
	}

	#applyUserSelect(): void {
		if (BrowserDetector.isIosDevice()) {
			allowIosSelection(bodyOf(this.#content.window.document), this.#isEnabled);
		}
	}
}
