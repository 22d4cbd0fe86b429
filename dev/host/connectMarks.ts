import type { BookHost } from "./BookHost.ts";
import type { DevHost } from "./DevHost.ts";
import { create, createPlaceButton, element } from "./page.ts";

type Mark = { colour: string; locator: unknown; text: string };
type Selection = { isRange: boolean; locator: unknown; selectionText: string };

const layerId = 1;

/** Marks what the reader selected, lists the marks, and keeps them between visits. */
export function connectMarks({ markLayer, view }: DevHost, book: BookHost) {
	const colours = element("colours");
	const layerOptions = { annotationInputEngineEventsEnabled: true };
	view.notify("CreateAnnotationLayer", { layerId });
	markLayer.notify("SetLayerOptions", { layerId, layerOptions });
	let marks: Mark[] = [];
	const show = (newMarks: Mark[]) => {
		marks = newMarks;
		const viewAnnotationDefs = marks.map(({ locator }, viewAnnotationId) => ({ locator, viewAnnotationId }));
		markLayer.notify("DestroyAllViewAnnotations", { layerId });
		markLayer.notify("CreateViewAnnotations", { layerId, viewAnnotationDefs });
		element("marks").replaceChildren(...marks.map(createEntry));
	};
	const store = (newMarks: Mark[]) => {
		localStorage.setItem(`marks in ${book.signature}`, JSON.stringify(newMarks));
		show(newMarks);
	};
	const createEntry = (mark: Mark, viewAnnotationId: number) => {
		// The text lies below and has to show through, by day and by night.
		const viewAnnotationOptions = { rangeStyle: { background: mark.colour, opacity: 0.4 } };
		markLayer.notify("SetViewAnnotationOptions", { layerId, viewAnnotationId, viewAnnotationOptions });
		const place = createPlaceButton(book, mark.locator, mark.text);
		place.style.borderColor = mark.colour;
		const onclick = () => store(marks.filter((other) => other !== mark));
		return create("li", {}, place, create("button", { onclick, ariaLabel: "Remove this mark" }, "×"));
	};

	view.on("SelectionChanged", ({ selectionChangedEvent }: { selectionChangedEvent: Selection }) => {
		const { isRange, locator, selectionText: text } = selectionChangedEvent;
		colours.hidden = !isRange;
		colours.onclick = ({ target }) => {
			store([...marks, { colour: (target as HTMLButtonElement).value, locator, text }]);
			view.notify("ClearContentSelection");
		};
	});
	markLayer.on("ViewAnnotationClickEvent", ({ viewAnnotationId }: { viewAnnotationId: number }) => {
		element<HTMLInputElement>("showSide").checked = true;
		element("marks").querySelectorAll("button")[2 * viewAnnotationId]?.focus();
	});

	return {
		/** For the book that was just opened. */
		load: () => show(JSON.parse(localStorage.getItem(`marks in ${book.signature}`) ?? "[]")),
		/** To be called before the book is closed: its marks would lie on the words of the next one. */
		close: () => show([]),
	};
}
