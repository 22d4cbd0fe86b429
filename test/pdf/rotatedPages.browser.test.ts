import { afterEach, describe, expect, it } from "vitest";
import type { PointerEngineEvent } from "../../src/engine/events/inputEvents.ts";
import type { PdfContentLocation } from "../../src/pdf/location/PdfContentLocation.ts";
import { openPdfView } from "./openPdfView.ts";

let opened: Awaited<ReturnType<typeof openPdfView>> | null = null;

afterEach(() => {
	opened?.close();
	opened = null;
});

const box = [10, 20, 610, 820] as const;

/** The same word, drawn so that it stands upright on the page as it is shown, or as it is stored. */
const cases = ([0, 90, 180, 270] as const).flatMap((rotate) =>
	[0, rotate].slice(rotate === 0 ? 1 : 0).map((angle) => ({ rotate, angle })),
);

/** The file measures a text from its baseline, the browser from below it. */
const descent = 12;

function readRect(location: PdfContentLocation) {
	const { point } = location.getStart();
	const end = location.getEnd()?.point ?? point;
	return { left: point.x, top: point.y, right: end.x, bottom: end.y };
}

describe.each(cases)("A page rotated by $rotate degrees, its text by $angle", ({ rotate, angle }) => {
	it("gives one place to a word that is selected, found or pressed", async () => {
		opened = await openPdfView({
			pages: [{ box, rotate, texts: [{ text: "Lighthouse keeper", x: 310, y: 420, size: 30, angle }] }],
		});
		const { element, engine, reader, view } = opened;
		await view.goToStart();
		const [page] = view.getVisiblePages();
		const [readerDocument] = reader.getSpine();
		const block = (await readerDocument?.fetchContentBlockTree())?.getContentBlockById(0);
		const word = readRect(block?.getContentLocation() as PdfContentLocation);

		// The text that the reader touches lies where the library draws it.
		await page?.fetchRectsForVisibleContent();
		const frame = element.querySelector("iframe") as HTMLIFrameElement;
		const document = frame.contentDocument as Document;
		const span = document.querySelector("span") as HTMLElement;
		const spanRect = span.getBoundingClientRect();

		const selected: PdfContentLocation[] = [];
		engine.addEngineEventListener("selectionChanged", (event) => {
			selected.push(event.contentLocation as PdfContentLocation);
		});
		document.getSelection()?.selectAllChildren(span);
		await expect.poll(() => selected.length).toBe(1);
		const selection = readRect(selected[0] as PdfContentLocation);
		for (const edge of ["left", "top", "right", "bottom"] as const) {
			expect(Math.abs(selection[edge] - word[edge]), edge).toBeLessThan(descent);
		}

		const pressed: PointerEngineEvent[] = [];
		engine.addEngineEventListener("pointerdown", (event) => void pressed.push(event));
		const [clientX, clientY] = [spanRect.left + spanRect.width / 2, spanRect.top + spanRect.height / 2];
		span.dispatchEvent(new PointerEvent("pointerdown", { bubbles: true, clientX, clientY, pointerId: 7 }));
		const point = readRect(pressed[0]?.target?.contentLocation as PdfContentLocation);
		expect(Math.abs(point.left - (word.left + word.right) / 2)).toBeLessThan(descent);
		expect(Math.abs(point.top - (word.top + word.bottom) / 2)).toBeLessThan(descent);
	});
});
