/*
 * Watches the selection of one document's window and tells the view's context of it. The
 * constructor joins two sources: the window's selection events, which come to handleEvent, and two
 * reader view properties, which switch selecting on and off or ask for a clearing. Both ways can
 * end in clearContentSelection, and its flag lets handleEvent tell a clearing made here from one
 * the reader made. Only the latter is reported, as null.
 */
import { bodyOf, isHtmlElement, selectionOf } from "../../../core/dom/documentMembers.ts";
import { BrowserDetector } from "../../../core/platform/BrowserDetector.ts";
import { SelectionChangedEngineEvent } from "../../../engine/events/documentEvents.ts";
import { getSelectedText } from "../../../engine/input/copiedText.ts";
import type {
	ReaderViewProperties,
	ReaderViewPropertyListener,
	ReaderViewPropertyName,
} from "../../../engine/view/renderableTypes.ts";
import { domPositionFromPoint } from "../dom/domPositions.ts";
import type { DocumentEngineEvents } from "./documentEngineEvents.ts";
import type { IElementBehaviour } from "./ElementBehaviourRegistry.ts";

const watchedProperties = ["contentSelectionEnabled", "clearContentSelection"] as const;

/** Reports what the reader selects, and keeps one selection among all documents of the view. */
export class SelectionBehaviour implements IElementBehaviour, ReaderViewPropertyListener {
	readonly #window: Window;
	readonly #events: DocumentEngineEvents;
	#isEnabled: boolean;
	/** The next change is the one made here. */
	#isClearing = false;

	constructor(frameWindow: Window, events: DocumentEngineEvents) {
		this.#window = frameWindow;
		this.#events = events;
		// On the window, since pictures of an HTML document can take the place of the document's own members.
		frameWindow.addEventListener("selectionchange", this, true);
		frameWindow.addEventListener("selectstart", this, true);
		this.#isEnabled = events.context.getReaderViewProperty("contentSelectionEnabled");
		for (const name of watchedProperties) {
			events.context.addReaderViewPropertyChangedListener(name, this);
		}
		// Reads the enabled state, so it has to come after the property was read above.
		this.#applyUserSelect();
	}

	detach(): void {
		this.#window.removeEventListener("selectionchange", this, true);
		this.#window.removeEventListener("selectstart", this, true);
		for (const name of watchedProperties) {
			this.#events.context.removeReaderViewPropertyChangedListener(name, this);
		}
		// The listeners are gone by now, so the change this causes is not reported to the context.
		this.clearContentSelection();
	}

	onReaderViewPropertyChanged<Name extends ReaderViewPropertyName>(
		name: Name,
		value: ReaderViewProperties[Name],
	): void {
		if (name === "contentSelectionEnabled") {
			this.#isEnabled = value === true;
			this.#applyUserSelect();
		}
		// Any value of the clearing property clears, whereas the enabling one does so only when it
		// turns selecting off: true leaves an existing selection alone.
		if (name === "clearContentSelection" || !this.#isEnabled) {
			this.clearContentSelection();
		}
	}

	clearContentSelection(): void {
		const selection = selectionOf(this.#window.document);
		// Without a range there is nothing to remove and no change would follow. The flag would
		// stay set and swallow a later change that the reader made.
		if (selection && selection.rangeCount > 0) {
			this.#isClearing = true;
			selection.removeAllRanges();
		}
	}

	handleEvent(event: Event): void {
		if (event.type === "selectstart") {
			if (event.cancelable && !this.#isEnabled) {
				event.preventDefault();
			}
			return;
		}
		const selection = selectionOf(this.#window.document);
		// One change uses up the flag, whatever is selected by then, so the next one is reported
		// again.
		const wasClearing = this.#isClearing;
		this.#isClearing = false;
		// When something was selected right after the clearing, the browser tells of both at once.
		if (wasClearing && !selection?.rangeCount) {
			return;
		}
		if (this.#isEnabled) {
			this.#events.context.onSelectionChanged(selection && this.#createEvent(selection), this);
		} else {
			// A selection that came about although selecting is off is removed. That sets the
			// flag, and the change that follows finds no range and returns above, so this doesn't
			// go round in circles.
			this.clearContentSelection();
		}
	}

	/** Null when nothing of the document's text is selected. */
	#createEvent(selection: Selection): SelectionChangedEngineEvent | null {
		if (selection.rangeCount === 0) {
			return null;
		}
		const { startContainer, startOffset, endContainer, endOffset, collapsed } = selection.getRangeAt(0);
		const start = domPositionFromPoint(startContainer, startOffset);
		if (!start) {
			return null;
		}
		const { context, locatorContext, processedDocument } = this.#events;
		// A mere caret has a start but no end, and is reported with isRange false.
		const end = collapsed ? null : domPositionFromPoint(endContainer, endOffset);
		return new SelectionChangedEngineEvent({
			contentLocation: locatorContext.createContentLocationFromPreparedDom(start, end, processedDocument),
			isRange: !collapsed,
			readerView: context.getReaderView(),
			selectionText: getSelectedText(selection),
		});
	}

	/** iOS begins a selection without asking. */
	#applyUserSelect(): void {
		const body = bodyOf(this.#window.document);
		if (!body || !isHtmlElement(body) || !BrowserDetector.isIosDevice()) {
			return;
		}
		if (this.#isEnabled) {
			body.style.removeProperty("-webkit-user-select");
		} else {
			// Being inline and important, it outranks what the book's stylesheets say about the
			// body.
			body.style.setProperty("-webkit-user-select", "none", "important");
		}
	}
}
