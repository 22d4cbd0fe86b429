/*
 * Compares three ways to locate the same word on pages and texts turned by quarter circles: the
 * content block read from the file, a selection in the text layer, and a pointer press. All cases
 * share one opened view, and each goes to its own page first. The three answers are in page
 * coordinates, so they can be compared directly.
 */
import { afterAll, beforeAll, expect, it } from "vitest";
import type { SelectionChangedEngineEvent } from "../../src/engine/events/documentEvents.ts";
import type { PointerEngineEvent } from "../../src/engine/events/inputEvents.ts";
import type { PdfContentLocation } from "../../src/pdf/location/PdfContentLocation.ts";
import type { PdfReaderDocument } from "../../src/pdf/PdfReaderDocument.ts";
import { openPdfView } from "./openPdfView.ts";

/**
 * The box does not begin at 0, so its origin has to be taken into account. It measures 600 by 800,
 * and the texts start at its centre, (310, 420), which stays the centre however the page is
 * turned.
 */
const box = [10, 20, 610, 820] as const;

/** The same word, drawn so that it stands upright on the page as it is shown, or as it is stored. */
const cases = ([0, 90, 180, 270] as const).flatMap((rotate) =>
	[0, rotate].slice(rotate === 0 ? 1 : 0).map((angle) => ({ rotate, angle })),
);

let opened: Awaited<ReturnType<typeof openPdfView>>;

// One file with a page for each case: opening it takes longer than all the rest.
beforeAll(async () => {
	opened = await openPdfView({
		pages: cases.map(({ rotate, angle }) => ({
			box,
			rotate,
			texts: [{ text: "Lighthouse keeper", x: 310, y: 420, size: 30, angle }],
		})),
	});
});

afterAll(() => opened.close());

/** The file measures a text from its baseline, the browser from below it. */
const descent = 12;

/**
 * A location without an end is a single point, so both corners become that point and the box has
 * no size.
 */
function readRect(location: PdfContentLocation) {
	const { point } = location.getStart();
	const end = location.getEnd()?.point ?? point;
	return { left: point.x, top: point.y, right: end.x, bottom: end.y };
}

it.each(cases)(
	"A word is in one place whether it is selected, found or pressed: page rotated by $rotate degrees, text by $angle",
	async (textCase) => {
		const { element, engine, reader, view } = opened;
		// Pages were made in the order of the cases, so the index of a case is also that of its
		// page. The lookup compares by identity and needs the very same object.
		const readerDocument = reader.getSpine()[cases.indexOf(textCase)] as PdfReaderDocument;
		await view.goTo(readerDocument.getLocator());
		const [page] = view.getVisiblePages();
		const block = (await readerDocument.fetchContentBlockTree()).getContentBlockById(0);
		const word = readRect(block?.getContentLocation() as PdfContentLocation);

		// The text that the reader touches lies where the library draws it.
		await page?.fetchRectsForVisibleContent();
		const frames = [...element.querySelectorAll("iframe")];
		// There can be several frames, and just the visible one holds the page that was gone to.
		const document = frames.find(({ style }) => style.visibility === "visible")?.contentDocument as Document;
		const span = document.querySelector("span") as HTMLElement;
		const spanRect = span.getBoundingClientRect();

		const selected: PdfContentLocation[] = [];
		const onSelected = (event: SelectionChangedEngineEvent) => {
			selected.push(event.contentLocation as PdfContentLocation);
		};
		engine.addEngineEventListener("selectionChanged", onSelected);
		document.getSelection()?.selectAllChildren(span);
		// The browser reports a changed selection later, not during the call above.
		await expect.poll(() => selected.length).toBe(1);
		// The engine lives on for the next case, whose selection must not land in this list.
		engine.removeEngineEventListener("selectionChanged", onSelected);
		const selection = readRect(selected[0] as PdfContentLocation);
		for (const edge of ["left", "top", "right", "bottom"] as const) {
			expect(Math.abs(selection[edge] - word[edge]), edge).toBeLessThan(descent);
		}

		const pressed: PointerEngineEvent[] = [];
		engine.addEngineEventListener("pointerdown", (event) => void pressed.push(event));
		// Both numbers are relative to the frame's own window, as the event that is sent inside it
		// needs them.
		const [clientX, clientY] = [spanRect.left + spanRect.width / 2, spanRect.top + spanRect.height / 2];
		span.dispatchEvent(new PointerEvent("pointerdown", { bubbles: true, clientX, clientY, pointerId: 7 }));
		const point = readRect(pressed[0]?.target?.contentLocation as PdfContentLocation);
		expect(Math.abs(point.left - (word.left + word.right) / 2)).toBeLessThan(descent);
		expect(Math.abs(point.top - (word.top + word.bottom) / 2)).toBeLessThan(descent);
	},
);
