/*
 * Checks that a page whose drawing never ends can be shown before it is done.
 */
import { afterEach, expect, it, vi } from "vitest";
import type { PdfPageProxy, PdfRenderTask, PdfViewport } from "../../src/pdf/library/pdfLibraryTypes.ts";
import { PageDrawing } from "../../src/pdf/page/PageDrawing.ts";

afterEach(() => {
	vi.restoreAllMocks();
});

it("can be looked at while it is drawn, when that takes very long", async () => {
	// The promise never settles, so the drawing can't finish. The test keeps the task to call
	// onContinue itself.
	const task: PdfRenderTask = { promise: new Promise(() => {}), onContinue: null, cancel() {} };
	const page = { render: () => task } as unknown as PdfPageProxy;
	const plan = { width: 10, height: 10, exactWidth: 10, transform: [], isCapped: false };
	const drawing = await new Promise<PageDrawing>((resolve) => {
		const started = new PageDrawing(document, page, {} as PdfViewport, plan, () => resolve(started));
		started.setHolding(false);
		// Each look at the clock finds it two seconds later.
		let now = 0;
		vi.spyOn(performance, "now").mockImplementation(() => (now += 2000));
		// Gives the drawing its turn and asks for another frame whenever it goes on, until the
		// callback resolves the promise.
		const goOn = () => task.onContinue?.(() => requestAnimationFrame(goOn));
		goOn();
	});
	expect([drawing.isPresentable(), drawing.isDrawn()]).toEqual([true, false]);
	drawing.destroy();
});
