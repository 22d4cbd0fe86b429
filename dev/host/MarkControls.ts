/*
 * Connects the page's buttons to the reader's annotation layer through the DevHost. The map of
 * marks is the centre: stored or newly selected marks enter it and are drawn, taps look them up,
 * and adding or removing one writes the whole map to localStorage. The book's title is part of the
 * storage key, so load must run before marks are made.
 */
import type { DevHost } from "./DevHost.ts";

/**
 * Kept as JSON between visits, so a locator must survive being written and parsed.
 */
interface Mark {
	colour: string;
	locator: unknown;
	text: string;
}

const layerId = 1;

/** Marks what the reader selected, keeps the marks between visits, and tells which one was tapped. */
export class MarkControls {
	readonly #host: DevHost;
	readonly #colour = document.getElementById("markColour") as HTMLSelectElement;
	readonly #remove = document.getElementById("removeMark") as HTMLButtonElement;
	readonly #tapped = document.getElementById("tappedMark") as HTMLElement;
	/** By annotation id. */
	readonly #marks = new Map<number, Mark>();
	#bookTitle = "";
	#selection: { locator: unknown; selectionText: string } | null = null;
	/**
	 * Stands for no mark, as the ids start at 1.
	 */
	#tappedId = -1;
	#nextId = 1;

	constructor(host: DevHost) {
		this.#host = host;
		const button = document.getElementById("mark") as HTMLButtonElement;
		button.onclick = () => this.markSelection();
		this.#remove.onclick = () => this.#removeTapped();
		host.listen((notification) => {
			switch (notification.type) {
				case "IViewSelectionChangedNotification": {
					const event = notification.selectionChangedEvent as {
						isRange: boolean;
						locator: unknown;
						selectionText: string;
					};
					// A mere caret is no range: it clears the selection and disables the button.
					this.#selection = event.isRange ? event : null;
					button.disabled = !event.isRange;
					break;
				}
				case "IAnnotationLayerViewAnnotationClickEventNotification":
					this.#showTapped(notification.viewAnnotationId as number);
					break;
			}
		});
	}

	/** For the book that was just opened. */
	load(bookTitle: string): void {
		// No title yet means the first book, so the layer is made once and serves later books too.
		// This needs titles that aren't empty.
		if (this.#bookTitle === "") {
			this.#host.notify("VIEW", "IViewCreateAnnotationLayerNotification", { layerId });
			this.#notify("SetLayerOptions", {
				// So that the letters stay black.
				layerOptions: {
					annotationInputEngineEventsEnabled: true,
					layerStyle: { "mix-blend-mode": "multiply" },
				},
			});
		}
		this.#bookTitle = bookTitle;
		// The title has to be set first, because the key is derived from it. A book without stored
		// marks gives an empty list.
		this.#add(JSON.parse(localStorage.getItem(this.#storageKey) ?? "[]"));
	}

	/** To be called before the book is closed: its marks would lie on the words of the next one. */
	close(): void {
		// Nothing is stored here, so the saved marks outlive the emptied map.
		this.#notify("DestroyAllViewAnnotations");
		this.#marks.clear();
		this.#showTapped(-1);
	}

	markSelection(): void {
		if (this.#selection) {
			const { locator, selectionText } = this.#selection;
			this.#add([{ colour: this.#colour.value, locator, text: selectionText }]);
			this.#host.notify("VIEW", "IViewClearContentSelectionNotification");
			this.#store();
		}
	}

	#add(marks: readonly Mark[]): void {
		const defs = marks.map((mark) => {
			// Ids go on rising from book to book, so a late tap on a former book's mark finds
			// nothing in the map.
			const viewAnnotationId = this.#nextId++;
			this.#marks.set(viewAnnotationId, mark);
			return { viewAnnotationId, locator: mark.locator };
		});
		// The marks must exist in the layer before their colours are set by id.
		this.#notify("CreateViewAnnotations", { viewAnnotationDefs: defs });
		for (const [index, { colour }] of marks.entries()) {
			this.#notify("SetViewAnnotationOptions", {
				viewAnnotationId: defs[index]?.viewAnnotationId,
				viewAnnotationOptions: { rangeStyle: { background: colour } },
			});
		}
	}

	#showTapped(id: number): void {
		this.#tappedId = id;
		// An unknown id, such as -1, empties the text and disables removal.
		this.#tapped.textContent = this.#marks.get(id)?.text ?? "";
		this.#remove.disabled = !this.#marks.has(id);
	}

	#removeTapped(): void {
		this.#notify("DestroyViewAnnotation", { viewAnnotationId: this.#tappedId });
		this.#marks.delete(this.#tappedId);
		this.#showTapped(-1);
		this.#store();
	}

	#store(): void {
		// Ids are left out, since marks get new ones when loaded.
		localStorage.setItem(this.#storageKey, JSON.stringify([...this.#marks.values()]));
	}

	get #storageKey(): string {
		return `marks in ${this.#bookTitle}`;
	}

	#notify(action: string, fields: object = {}): void {
		this.#host.notify("ANNOTATION_LAYER", `IAnnotationLayer${action}Notification`, { layerId, ...fields });
	}
}
