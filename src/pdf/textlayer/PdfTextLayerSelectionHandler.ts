/*
 * Follows the text selection in a page's document and reports each change that leaves a range,
 * with its place on the page, its text and whether it is more than a caret. Two view properties
 * steer it: one switches selecting on and off, the other asks for the selection to be cleared.
 * Listening starts in the constructor and ends in destroy(), which also clears the selection.
 */
import { SelectionChangedEngineEvent } from "../../engine/events/documentEvents.ts";
import type {
	ReaderViewProperties,
	ReaderViewPropertyListener,
	ReaderViewPropertyName,
} from "../../engine/view/renderableTypes.ts";
import type { TextLayerParts } from "./PdfTextLayerFrame.ts";
import { SelectionFence } from "./SelectionFence.ts";
import { getSelectionText } from "./selectionText.ts";

/**
 * Used for adding and for removing the listeners, so that the two loops stay in step.
 */
const watchedProperties = ["contentSelectionEnabled", "clearContentSelection"] as const;

/** Reports what the reader selects, and keeps one selection among all pages of the view. */
export class PdfTextLayerSelectionHandler implements ReaderViewPropertyListener {
	readonly #document: Document;
	readonly #parts: TextLayerParts;
	readonly #fence: SelectionFence;
	#isEnabled: boolean;

	constructor(document: Document, parts: TextLayerParts) {
		this.#document = document;
		this.#fence = new SelectionFence(document);
		this.#parts = parts;
		document.addEventListener("selectionchange", this);
		document.addEventListener("selectstart", this);
		// The listener added below hears of later changes, so the value at the start has to be
		// read here.
		this.#isEnabled = parts.context.getReaderViewProperty("contentSelectionEnabled");
		for (const name of watchedProperties) {
			parts.context.addReaderViewPropertyChangedListener(name, this);
		}
	}

	destroy(): void {
		this.#document.removeEventListener("selectionchange", this);
		this.#document.removeEventListener("selectstart", this);
		this.#fence.destroy();
		// The selectionchange listener is already gone, so this handler does not hear its own
		// clearing.
		this.#clear();
		for (const name of watchedProperties) {
			this.#parts.context.removeReaderViewPropertyChangedListener(name, this);
		}
	}

	onReaderViewPropertyChanged<Name extends ReaderViewPropertyName>(
		name: Name,
		value: ReaderViewProperties[Name],
	): void {
		if (name === "contentSelectionEnabled") {
			this.#isEnabled = value === true;
		}
		// Switching selecting off also drops what is selected. For clearContentSelection the value
		// does not matter: any change of it clears.
		if (name === "clearContentSelection" || !this.#isEnabled) {
			this.#clear();
		}
	}

	handleEvent(event: Event): void {
		if (event.type === "selectstart") {
			// This keeps a new selection from beginning. One that exists already is cleared when
			// the property changes.
			if (event.cancelable && !this.#isEnabled) {
				event.preventDefault();
			}
			return;
		}
		const selection = this.#document.getSelection();
		// Without a range it is the clearing below that the browser tells of.
		if (selection?.rangeCount) {
			this.#fence.follow(selection);
			this.#report(selection.getRangeAt(0));
		}
	}

	#report(range: Range): void {
		const { context, places } = this.#parts;
		// Both boxes are measured from the frame's viewport, so their difference is the place on
		// the page: a range at left 120 with the root at left -30 lies at x 150.
		const root = this.#document.documentElement.getBoundingClientRect();
		const { left, top, width, height } = range.getBoundingClientRect();
		context.onSelectionChanged(
			new SelectionChangedEngineEvent({
				contentLocation: places.createContentLocation({
					x: left - root.left,
					y: top - root.top,
					width,
					height,
				}),
				isRange: !range.collapsed,
				readerView: context.getReaderView(),
				selectionText: getSelectionText(range),
			}),
			this,
		);
	}

	#clear(): void {
		this.#document.getSelection()?.removeAllRanges();
	}
}
