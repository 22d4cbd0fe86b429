/*
 * Sends raw touch events over the DevTools protocol and checks by page number how many turns each
 * gesture makes. `touch` is the step from which `drag`, `swipe` and `tap` are built, and a finger
 * that was put down stays down until an end is sent, so a test can do something else in between.
 * Each test opens its book afresh, two turns in. Page numbers are read once the reader has come to
 * rest, and comparisons poll, because a turn may not have begun when a gesture ends.
 */
import { mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import type { CDPSession } from "playwright-core";
import { afterAll, beforeAll, describe, expect, it } from "vitest";
import { createEpub } from "../../dev/sampleBook/build.mjs";
import { type HostPage, openHostPage } from "../support/hostPage.ts";
import { createTextPdf } from "./createTextPdf.ts";

/**
 * Has to outlast the longest test: two turns on opening and 19 by gestures make 42 pages where two
 * are in view, and `readPageNumber` needs a page after the current one.
 */
const numberOfPages = 50;

/** One chapter with a paragraph on each page. */
function createNumberedBook(): Buffer {
	const paragraphs = Array.from(
		{ length: numberOfPages },
		(_, index) => `<p style="break-after: page">Page ${index}</p>`,
	);
	const files: Record<string, string> = {
		"META-INF/container.xml": `<container version="1.0" xmlns="urn:oasis:names:tc:opendocument:xmlns:container">
			<rootfiles><rootfile full-path="book.opf" media-type="application/oebps-package+xml"/></rootfiles></container>`,
		"book.opf": `<package xmlns="http://www.idpf.org/2007/opf" version="3.0" unique-identifier="id">
			<metadata xmlns:dc="http://purl.org/dc/elements/1.1/"><dc:identifier id="id">numbers</dc:identifier>
			<dc:title>Numbers</dc:title><dc:language>en</dc:language></metadata>
			<manifest><item id="c" href="c.xhtml" media-type="application/xhtml+xml"/></manifest>
			<spine><itemref idref="c"/></spine></package>`,
		"c.xhtml": `<html xmlns="http://www.w3.org/1999/xhtml"><head><title>Numbers</title></head>
			<body>${paragraphs.join("")}</body></html>`,
	};
	return createEpub(Object.entries(files).map(([name, text]) => ({ name, bytes: Buffer.from(text) })));
}

const folder = mkdtempSync(join(tmpdir(), "touches-"));
const book = join(folder, "book");
const epub = createNumberedBook();
const pdf = createTextPdf(Array.from({ length: numberOfPages }, (_, index) => `Page ${index}`));
let host: HostPage;
let devtools: CDPSession;

beforeAll(async () => {
	host = await openHostPage(book, "?empty", { hasTouch: true });
	devtools = await host.page.context().newCDPSession(host.page);
}, 60_000);
afterAll(async () => {
	await host?.close();
	rmSync(folder, { force: true, recursive: true });
});

/** Opens the book at its third page or spread. */
async function open(bytes: Buffer, renderer: string): Promise<void> {
	writeFileSync(book, bytes);
	await host.page.goto(`${host.origin}?empty`);
	await host.page.waitForFunction(() => window.devHost !== undefined);
	await host.page.evaluate(async (type) => {
		const { bookHost } = window;
		bookHost.setRenderer(type);
		await bookHost.open(await (await fetch("book")).blob());
		await bookHost.next();
		await bookHost.next();
	}, renderer);
}

/** The first page that the reader sees, once nothing moves. */
const readPageNumber = async () => {
	await host.page.waitForFunction(() => {
		// Requires that no turn is running, that nothing on show is still being rendered and that
		// there is a next page. On the last page this would wait until it times out.
		const { activeNavigationAction, canPerformNext, visibleContentRendering } = window.bookHost.viewData;
		return !activeNavigationAction && canPerformNext && !visibleContentRendering;
	});
	return host.page.evaluate(() => {
		// Where two pages are in view, the first one counts. The EPUB has a single chapter, whose
		// index in the spine adds 0 to its page number.
		const [page] = window.bookHost.viewData.visiblePages as {
			pageIndexInReflowedDocument: number | null;
			readerDocumentIndexInSpine: number;
		}[];
		// One number counts the pages of an EPUB, the other those of a PDF.
		return (page?.pageIndexInReflowedDocument ?? 0) + (page?.readerDocumentIndexInSpine ?? 0);
	});
};

/**
 * Without `x` the list of points is empty, as the protocol demands for `touchEnd`.
 */
const touch = (type: "touchStart" | "touchMove" | "touchEnd", x?: number, y = 400) =>
	devtools.send("Input.dispatchTouchEvent", { type, touchPoints: x === undefined ? [] : [{ x, y }] });

/** For a finger that is down. It is lifted at the last place. */
async function drag(places: readonly number[]): Promise<void> {
	// Each event is awaited before the next is sent, so the places arrive in their order.
	for (const x of places) {
		await touch("touchMove", x);
	}
	await touch("touchEnd");
}

async function swipe([start, ...places]: readonly number[]): Promise<void> {
	await touch("touchStart", start);
	await drag(places);
}

async function tap(x: number, y?: number): Promise<void> {
	await touch("touchStart", x, y);
	await touch("touchEnd");
}

/** Turns the phone and waits until the pages that were on show are gone. */
async function rotate(): Promise<void> {
	await host.page.evaluate(() => {
		const device = document.getElementById("device") as HTMLIFrameElement;
		// The frames are collected before the size changes, since afterwards they could not be
		// told from new ones. The function that remembers them is left on the window, where the
		// wait below can call it.
		const pages = [...(device.contentDocument?.querySelectorAll("iframe") ?? [])];
		Object.assign(window, { areOldPagesGone: () => pages.every((page) => !page.isConnected) });
		Object.assign(device.style, { height: "390px", width: "700px" });
	});
	await host.page.waitForFunction("areOldPagesGone()");
}

/**
 * Six places, 40 pixels apart, for a finger that moves to the left and so turns to the next page.
 */
const leftwards = [300, 260, 220, 180, 140, 100];

describe.each([
	["single-page swipe", "SINGLE_PAGE_SWIPE", 1],
	["spread swipe", "SPREAD_SWIPE", 2],
	["flip book", "FLIP_BOOK", 2],
	["stack", "STACK", 1],
])("with the %s", (_, renderer, pagesInView) => {
	it("every tap and swipe counts, however quick", async () => {
		await open(epub, renderer);
		// The expected page adds up over the whole test. A turn too many or too few at one gesture
		// therefore shows at the next check and is not evened out later.
		let page = await readPageNumber();
		const expectTurns = async (turns: number, gesture: string) => {
			page += turns * pagesInView;
			await expect.poll(readPageNumber, { message: gesture }).toBe(page);
		};
		for (let taps = 0; taps < 10; taps++) {
			// Far from each other, or two would make a double tap.
			await tap(390, taps % 2 ? 200 : 500);
			await host.page.waitForTimeout(400);
		}
		await expectTurns(10, "ten taps");
		// The second swipe starts without waiting for the turn that the first one sets off, and
		// must not be swallowed by it.
		await swipe(leftwards);
		await swipe(leftwards);
		await expectTurns(2, "two swipes without a pause");
		await swipe([300, 150]);
		await expectTurns(1, "150 pixels in one event");
		// The finger goes 120 pixels to the left and returns to where it started, which must not
		// turn the page. The reading after it just waits for rest, so that the next swipe starts
		// from a still page.
		await swipe([300, 260, 220, 180, 220, 260, 300]);
		await readPageNumber();
		await swipe(leftwards);
		await expectTurns(1, "a swipe taken back, and then one that is not");
		await swipe(leftwards);
		await tap(390, 200);
		await expectTurns(2, "a tap right after a swipe");
		await swipe(leftwards);
		// The finger comes down right after a swipe and stays there while the page is checked.
		// Later the same finger, never lifted, moves on and must turn one more page.
		await touch("touchStart", 300);
		await expectTurns(1, "the turn that a finger rests through");
		await drag(leftwards);
		await expectTurns(1, "a finger that rested through a turn");
		await touch("touchStart", 300);
		await touch("touchMove", 200);
		// The app turns the page while the finger is halfway through its swipe. Both together
		// count as one turn, not two.
		await host.page.evaluate(() => window.bookHost.next());
		await drag([150, 100]);
		await expectTurns(1, "a turn by the app under a finger that swipes");
	});
});

/** Settles when the host has heard of it. */
const selectFirstWord = () =>
	host.page.evaluate(async () => {
		// Listening starts before the selection is made, or the notification might be over before
		// anyone waits for it.
		const told = new Promise<void>((resolve) => {
			window.devHost.listen(({ type }) => type === "IViewSelectionChangedNotification" && resolve());
		});
		const { clientWidth, contentDocument } = document.getElementById("device") as HTMLIFrameElement;
		// Pages beside the visible one can have frames as well, so the one is taken whose left
		// edge lies within the device.
		const frame = Array.from(contentDocument?.querySelectorAll("iframe") ?? []).find((element) => {
			const { left, width } = element.getBoundingClientRect();
			return width > 0 && left >= 0 && left < clientWidth;
		});
		const text = frame?.contentDocument?.querySelector("p")?.firstChild as Text;
		// Four characters are the word `Page`, with which each paragraph begins.
		frame?.contentWindow?.getSelection()?.setBaseAndExtent(text, 0, text, 4);
		await told;
	});

describe.each([
	["an EPUB", epub, false],
	["an EPUB with a selection", epub, true],
	["a PDF", pdf, false],
])("over %s", (_, bytes, isSelected) => {
	it("the page hears touches after the phone was turned under a thumb", async () => {
		await open(bytes, "SINGLE_PAGE_SWIPE");
		if (isSelected) {
			await selectFirstWord();
		}
		// The thumb goes down on a page whose frame is gone by the time it is lifted, so that
		// frame cannot be counted on to report the end of the touch.
		await touch("touchStart", 200);
		await rotate();
		await touch("touchEnd");
		// Read after the phone was turned, so that the comparison holds nothing but the effect of
		// the swipe.
		const page = await readPageNumber();
		// Moved 100 pixels to the right, from 400 to 200, as the screen is now 700 pixels wide.
		await swipe(leftwards.map((x) => x + 100));
		await expect.poll(readPageNumber).toBe(page + 1);
	});
});

it("a finger that has just selected a word goes on selecting", async () => {
	await open(epub, "SINGLE_PAGE_SWIPE");
	const page = await readPageNumber();
	await touch("touchStart", 300);
	// As a long press does on a phone.
	await selectFirstWord();
	// The finger was already down when the word was selected, so its moves belong to the
	// selection. Had they turned the page too, the swipe after it would end one page too far.
	await drag(leftwards);
	await swipe(leftwards);
	await expect.poll(readPageNumber, { message: "only the second finger turns the page" }).toBe(page + 1);
});

it("a finger turns the page also when what it was put on goes away, and so does the next one", async () => {
	await open(epub, "SINGLE_PAGE_SWIPE");
	const page = await readPageNumber();
	const cover = await host.page.evaluateHandle(() => {
		const { contentDocument } = document.getElementById("device") as HTMLIFrameElement;
		// As the loading content does on a slow phone.
		const element = contentDocument?.createElement("div") as HTMLElement;
		element.style.cssText = "position: absolute; inset: 0; z-index: 9";
		// Lies over the whole renderer, so that the finger comes down on it and not on a page.
		contentDocument?.querySelector(".lumestra-renderer-paginated")?.append(element);
		return element;
	});
	await touch("touchStart", 300);
	// A touch stays bound to the element on which it began, even when that has left the document,
	// and its later events then no longer bubble up to the renderer.
	await cover.evaluate((element) => element.remove());
	await drag(leftwards);
	await expect.poll(readPageNumber).toBe(page + 1);
	// A second swipe shows that nothing of the interrupted touch is left over that would hold up
	// the next one.
	await swipe(leftwards);
	await expect.poll(readPageNumber).toBe(page + 2);
});
