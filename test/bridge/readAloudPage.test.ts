/*
 * Reads a PDF of twenty one-sentence pages aloud in a real browser page and watches which page
 * carries the mark. The test polls, because speech and page turns run at their own pace; the book
 * lives in a temporary folder that is removed at the end.
 */
import { mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterAll, beforeAll, expect, it } from "vitest";
import { type HostPage, openHostPage } from "../support/hostPage.ts";
import { createTextPdf } from "./createTextPdf.ts";

const folder = mkdtempSync(join(tmpdir(), "read-aloud-"));
let host: HostPage;

beforeAll(async () => {
	const book = join(folder, "book.pdf");
	writeFileSync(
		book,
		createTextPdf(Array.from({ length: 20 }, (_, index) => `The page after page ${index}`)),
	);
	host = await openHostPage(book, "");
}, 60_000);
afterAll(async () => {
	await host?.close();
	rmSync(folder, { force: true, recursive: true });
});

/** The page on show when its sentence is marked, else -1. */
const readMarkedPage = () =>
	host.page.evaluate(() => {
		const { clientWidth, contentDocument } = document.getElementById("device") as HTMLIFrameElement;
		const marks = contentDocument?.querySelectorAll(".lumestra-reader-view-annotation") ?? [];
		// Marks can also lie on pages beside the view, so only one that fits between its left and
		// right edge counts.
		const isMarked = Array.from(marks).some((mark) => {
			const { left, right } = mark.getBoundingClientRect();
			return left >= 0 && right <= clientWidth;
		});
		const [shown] = window.bookHost.viewData.visiblePages as { readerDocumentIndexInSpine: number }[];
		return isMarked && shown ? shown.readerDocumentIndexInSpine : -1;
	});

it("reads a book aloud: the sentence is marked, pages follow, and the voice follows the reader", async () => {
	await host.page.locator("#readAloud:enabled").click();
	// Page indexes start at 0, so more than 1 means that the reading has turned at least two pages
	// by itself. A passing -1 just makes the poll go on.
	await expect.poll(readMarkedPage, { timeout: 20_000 }).toBeGreaterThan(1);
	await host.page.locator("#play").click();
	await host.page.evaluate(() => window.bookHost.goToStart());
	await expect.poll(readMarkedPage, { timeout: 10_000 }).toBe(0);
	await host.page.locator("#play").click();
	await expect.poll(readMarkedPage, { timeout: 20_000 }).toBeGreaterThan(1);
}, 90_000);
