/*
 * Tests the whole reader in a browser: a host page embeds it in the iframe "device" and talks to
 * it over the bridge, through window.devHost for raw requests and window.bookHost for the usual
 * steps. All tests share one host and one browser page, so each begins with restart, which swaps
 * the served file and loads the page anew. The code inside evaluate runs in that page and can use
 * only what is passed in, and what it returns is compared out here.
 */
import { existsSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import type { ConsoleMessage, Page } from "playwright-core";
import { afterAll, beforeAll, describe, expect, it } from "vitest";
import { buildSampleBook } from "../../dev/sampleBook/build.mjs";
import { type HostPage, openHostPage } from "../support/hostPage.ts";
import { createTextPdf } from "./createTextPdf.ts";

const folder = mkdtempSync(join(tmpdir(), "reader-"));
const epub = readFileSync(buildSampleBook(join(folder, "sample.epub")));
const pdf = createTextPdf(["First page", "Second page", "Third page"]);
/** The file that the host serves. Each test puts its own book there. */
const book = join(folder, "book");
let host: HostPage;

beforeAll(async () => {
	host = await openHostPage(book);
}, 60_000);
afterAll(async () => {
	await host?.close();
	rmSync(folder, { force: true, recursive: true });
});

/**
 * The file must be written before the page loads, since tests fetch it from there. Waiting for
 * devHost makes sure that the host's script has run before a test calls into it.
 */
async function restart(bytes: Buffer, query = "?empty"): Promise<Page> {
	writeFileSync(book, bytes);
	await host.page.goto(host.origin + query);
	await host.page.waitForFunction(() => window.devHost !== undefined);
	return host.page;
}

/** The text that the reader sees, and whether all its lines lie inside the margins of the view. */
function readPage(page: Page) {
	return page.evaluate(async () => {
		const { clientHeight, clientWidth, contentDocument } = document.getElementById(
			"device",
		) as HTMLIFrameElement;
		// Neighbouring chapters may have frames of their own beside the view. The visible one has
		// a width and its left edge within the device; if there is none, the text comes back
		// empty.
		const frame = Array.from(contentDocument?.querySelectorAll("iframe") ?? []).find((candidate) => {
			const { left, width } = candidate.getBoundingClientRect();
			return width > 0 && left >= 0 && left < clientWidth;
		});
		const { result } = await window.devHost.request<{ result: { rects: { clientRect: DOMRect }[] } }>(
			"VIEW",
			"IViewFetchRectsForVisibleContentRequest",
			{ options: {}, visiblePageIndex: 0 },
		);
		// The rectangles are measured against the device's view, and each line must stay more than
		// 10 pixels from all four edges. An empty list passes too, so the tests compare the text
		// as well.
		return {
			isInside: result.rects.every(
				({ clientRect: { x, y, width, height } }) =>
					x > 10 && y > 10 && x + width < clientWidth - 10 && y + height < clientHeight - 10,
			),
			text: frame?.contentDocument?.body.textContent?.replace(/\s+/g, " ").trim() ?? "",
		};
	});
}

const screenshot = (page: Page) => page.locator("#device").screenshot();

it("starts, says that it is ready, and forwards its console and its page errors", async () => {
	const page = await restart(epub);
	const envelopes = await page.evaluate(async () => {
		const received: { type: string; id: number; data: Record<string, unknown> }[] = [];
		const frame = document.getElementById("device") as HTMLIFrameElement;
		// Set on the host's window, which outlives the reload of the frame below. It must be in
		// place before that reload, or the ready message, the first thing the reader sends, would
		// be missed.
		window.devHost.onEnvelope = (direction, envelope) => direction === "in" && received.push(envelope);
		frame.contentWindow?.location.reload();
		await new Promise((resolve) => {
			frame.onload = resolve;
		});
		const reader = frame.contentWindow as Window & { eval(code: string): unknown };
		// Evaluated by the frame's own eval, so that it is the reader's console that is used and
		// not the host's. The two arguments reach the host joined by a space, as "late 7".
		reader.eval("console.warn('late', 7)");
		// Thrown from a timer, the error is uncaught and reaches the frame's window.onerror;
		// thrown directly, it would come back out of eval into this test. The wait that follows
		// gives the timer time to fire.
		reader.eval("setTimeout(() => { throw new Error('broken') })");
		await new Promise((resolve) => setTimeout(resolve, 100));
		return received;
	});
	expect(envelopes[0]).toEqual({
		data: { type: "IChannelReadyNotification" },
		id: 1,
		type: "BRIDGE_READY",
	});
	expect(envelopes[1]?.data).toEqual({ type: "IConsoleNotification", logType: "warn", message: "late 7" });
	expect(envelopes[2]?.data).toMatchObject({
		logType: "onerror",
		message: expect.stringContaining("broken - Line: 1"),
	});
});

// Both ways of getting at the bytes must behave alike, so the same two tests run for each of them.
describe.each([
	["over the bridge", "?empty"],
	["at intercepted URLs", "?empty&urls"],
])("with a book's bytes %s", (_, query) => {
	it("opens an EPUB, turns its pages, keeps the place, and closes it", async () => {
		const page = await restart(epub, query);
		const blank = await screenshot(page);
		const open = (position?: unknown) =>
			page.evaluate(async (at) => {
				const response = await window.bookHost.open(await (await fetch("book")).blob(), at);
				return response.publicationId;
			}, position);
		expect(await open()).toBe(0);
		expect(await readPage(page)).toEqual({
			isInside: true,
			text: "The Lamplighter's Notebook A short book to try the reader with",
		});
		expect(await screenshot(page)).not.toEqual(blank);

		// The second turn is asked for before the first has finished. Neither may be lost or leave
		// the reader between two pages, which the check of the margins would show.
		await page.evaluate(() => Promise.all([window.bookHost.next(), window.bookHost.next()]));
		const second = await readPage(page);
		expect(second.isInside).toBe(true);
		const position = await page.evaluate(() => window.bookHost.viewData.readingPosition);
		// Asks the reader whether the stored position lies in what is visible now. Page numbers
		// would be no use here, since another text size or width divides the chapter into
		// different pages.
		const holdsPosition = () =>
			page.evaluate(async (otherLocator) => {
				const { bookHost, devHost } = window;
				const { result } = await devHost.request(
					"READER_PUBLICATION",
					"IReaderPublicationLocationContainsRequest",
					{ locator: bookHost.viewData.visibleRange, otherLocator, publicationId: bookHost.publicationId },
				);
				return result;
			}, position);
		/** Waits until the page that the reader sees is another one, at rest. */
		const settle = async (before: string) => {
			// The old page stays visible until the new layout is done, so the text has to change
			// first and the rendering has to end after that. Each step passes the text from just
			// before its change, and so must read it anew.
			await expect.poll(async () => (await readPage(page)).text, { timeout: 10_000 }).not.toBe(before);
			await page.waitForFunction(() => !window.bookHost.viewData.visibleContentRendering);
			expect(await holdsPosition()).toBe(true);
		};
		await page.evaluate(() => window.bookHost.setLook(1.6, "night"));
		await settle(second.text);
		const { text: large } = await readPage(page);
		await page.evaluate(() =>
			window.devHost.notify("VIEW", "IViewSetMarginsNotification", {
				left: 60,
				top: 90,
				right: 60,
				bottom: 0,
			}),
		);
		await settle(large);
		const { text: narrow } = await readPage(page);
		await page.locator("#device").evaluate((device) => {
			device.style.width = "600px";
		});
		await settle(narrow);

		// Opens the same book a second time at the position taken from the first. Ids are not used
		// again, so this one is 1, and the position must hold although it came from publication 0.
		expect(await open(position)).toBe(1);
		expect(await holdsPosition()).toBe(true);
		await page.evaluate(() => window.bookHost.close());
		const frames = page.frameLocator("#device").locator("iframe");
		await expect.poll(() => frames.count()).toBe(0);
	});

	it("opens a PDF and turns its pages", async () => {
		const page = await restart(pdf, query);
		const blank = await screenshot(page);
		await page.evaluate(async () => window.bookHost.open(await (await fetch("book")).blob()));
		expect(await readPage(page)).toEqual({ isInside: true, text: "First page" });
		// Without its worker the library reads the file on the page's thread, and says nothing of it.
		expect(page.workers(), "two more wait for the first EPUB").toHaveLength(3);
		expect(await screenshot(page)).not.toEqual(blank);
		await page.evaluate(() => window.bookHost.next());
		expect((await readPage(page)).text).toBe("Second page");

		// The library forgets what it was asked when a file is closed.
		const failures = page.evaluate(async () => {
			const { bookHost, devHost } = window;
			const { publicationId } = bookHost;
			const search = { queryId: 1, searchResultIteratorId: 1 };
			devHost.notify("READER_DOCUMENT_SEARCH", "ISearchCreateTextQueryNotification", {
				...search,
				queryString: "page",
			});
			devHost.notify("READER_DOCUMENT_SEARCH", "ISearchExecuteQueryNotification", {
				...search,
				readerPublicationDocumentIndexes: [{ publicationId, readerDocumentIndex: 0 }],
			});
			const questions = [
				devHost.request("READER_DOCUMENT_SEARCH", "ISearchIteratorTakeRemainingRequest", search),
				devHost.request("READER_PUBLICATION", "IReaderPublicationNavigationRequest", { publicationId }),
			];
			bookHost.close();
			return Promise.all(questions.map((question) => question.catch(({ errorType }) => errorType)));
		});
		expect(await failures).toEqual(["ABORTED", "ABORTED"]);
	});
});

const samples = join(import.meta.dirname, "../../samples/pdfs");

// The sample files are optional: without their folder these cases are skipped and don't fail.
it.skipIf(!existsSync(samples)).each([
	["text in standard fonts", "standard_fonts.pdf"],
	["Japanese in a font that the file lacks", "noembed-eucjp.pdf"],
	["a JPEG 2000 picture", "bug_jpx.pdf"],
])("draws %s", async (_, name) => {
	const page = await restart(readFileSync(join(samples, name)));
	const warnings: string[] = [];
	// The library reports a font or decoder that it can't use as a console warning and draws on,
	// so a drawn page alone proves too little. The listener is taken off again because later tests
	// use the same page.
	const listen = (message: ConsoleMessage) =>
		message.text().startsWith("Warning:") && warnings.push(message.text());
	page.on("console", listen);
	await page.evaluate(async () => window.bookHost.open(await (await fetch("book")).blob()));
	await page.waitForFunction(() => {
		const reader = (document.getElementById("device") as HTMLIFrameElement).contentDocument;
		const canvas = reader?.querySelector("canvas");
		const pixels = canvas?.getContext("2d")?.getImageData(0, 0, canvas.width, canvas.height).data;
		// Looks at the red value of each pixel, every fourth byte, for a dark one that is fully
		// opaque. The check of the alpha byte is needed because an untouched canvas is all zeros,
		// which would pass for black.
		return pixels?.some((value, index) => index % 4 === 0 && value < 100 && pixels[index + 3] === 255);
	});
	page.off("console", listen);
	expect(warnings).toEqual([]);
});

it("follows links and the table of contents, and hears taps and keys", async () => {
	const page = await restart(epub);
	const contents = await page.evaluate(async () => {
		const { bookHost } = window;
		await bookHost.open(await (await fetch("book")).blob());
		const entries = await bookHost.fetchContents();
		await bookHost.goTo(entries[entries.length - 1]?.locator);
		return entries.map(({ depth, label }) => `${depth} ${label}`);
	});
	expect(contents).toEqual(["0 1. The Harbour", "0 2. The Rounds", "1 What the oil costs", "0 3. The Storm"]);
	// The text content joins the chapter's number and its title without a space, hence "3The".
	expect((await readPage(page)).text).toMatch(/^3The Storm/);

	/** At rest: a page in motion can't be hit. */
	const waitForPage = (index: number) =>
		page.waitForFunction((wanted) => {
			const { activeNavigationAction, visiblePages } = window.bookHost.viewData;
			const [shown] = visiblePages as { pageIndexInReflowedDocument: number }[];
			return activeNavigationAction === null && shown?.pageIndexInReflowedDocument === wanted;
		}, index);
	await waitForPage(0);
	const device = page.locator("#device");
	// A tap near the right edge turns forward. The arrow key is pressed only when page 1 is at
	// rest, and leads back to page 0.
	await device.click({ position: { x: 380, y: 300 } });
	await waitForPage(1);
	await page.keyboard.press("ArrowLeft");
	await waitForPage(0);

	await page.evaluate(async () => {
		while (!window.bookHost.viewData.atEnd) {
			await window.bookHost.next();
		}
	});
	// Finds the link on the visible page and works out where to click: the frame's place in the
	// device plus the link's place in its frame, and 5 pixels more to land inside it. A frame at x
	// 20 with a link at 30 gives 55.
	const position = await page.evaluate(() => {
		const reader = (document.getElementById("device") as HTMLIFrameElement).contentDocument;
		for (const frame of Array.from(reader?.querySelectorAll("iframe") ?? [])) {
			const link = frame.contentDocument?.querySelector("a[href*=oil]")?.getClientRects()[0];
			const { x, y } = frame.getBoundingClientRect();
			if (link && x >= 0 && x < 390) {
				return { x: x + link.x + 5, y: y + link.y + 5 };
			}
		}
		throw new Error("no link in view");
	});
	await device.click({ position });
	await expect.poll(async () => (await readPage(page)).text).toContain("What the oil costs");
});

it("numbers the positions in a book, and the same ones again from what the host has stored", async () => {
	const page = await restart(epub);
	const answers = await page.evaluate(async () => {
		const { bookHost, devHost } = window;
		const bytes = await (await fetch("book")).blob();
		const progress: unknown[] = [];
		devHost.listen((notification) => {
			if (notification.type === "IReaderPublicationContentPositionTimelineCreateProgressNotification") {
				progress.push(notification.progress);
			}
		});
		const ask = (action: string, fields: object) =>
			devHost
				.request("CONTENT_POSITION_TIMELINE", `IContentPositionTimeline${action}Request`, {
					timelineId: 7,
					...fields,
				})
				.catch((error: Error) => error.message);
		const create = (fields: object, format = "Epub") =>
			devHost
				.request("READER_PUBLICATION", `IReaderPublicationCreate${format}ContentPositionTimelineRequest`, {
					publicationId: bookHost.publicationId,
					readerDocumentIndexes: [1, 2],
					timelineId: 7,
					...fields,
				})
				.catch((error: Error) => error.message);
		const results = [];
		let serializedData: unknown = "";
		// The first round counts the words, and the second hands back the serializedData that the
		// first returned. The book is closed and loaded in between, so equal results can't come
		// from a timeline that was still in memory.
		for (let opened = 0; opened < 2; opened++) {
			bookHost.close();
			await bookHost.load(bytes);
			const created = await create({ options: { unit: "WORDS", serializedData } });
			({ serializedData } = created as { serializedData: unknown });
			const { locator } = (await ask("FetchLocator", { contentPosition: 30 })) as { locator: unknown };
			// Without an end the range covers the single unit at its start: 30 becomes 30 to 31,
			// and its text is one word without spaces.
			const range = (await ask("FetchLocatorAsRange", { startPosition: 30, endPosition: null })) as {
				locator: unknown;
			};
			results.push([
				created,
				await ask("FetchTimelinePosition", { locator }),
				await ask("FetchTimelineRange", { locator: range.locator }),
				await ask("IntersectsLocator", { locator }),
				await devHost.request("READER_PUBLICATION", "IReaderPublicationLocationTextContentRequest", {
					locator: range.locator,
					publicationId: bookHost.publicationId,
				}),
			]);
		}
		const errors = [
			await create({ readerDocumentIndexes: [0, 9] }),
			await create({}, "Pdf"),
			await create({ options: { unit: "MILES" } }),
		];
		bookHost.close();
		// Asked after close, which is the point: the timeline ends with its book, so id 7 is
		// unknown by then.
		return { errors: [...errors, await ask("FetchLocator", { contentPosition: 0 })], progress, results };
	});
	const type = (name: string) => ({ type: expect.stringContaining(name) });
	const [counted, stored] = answers.results;
	expect(stored).toEqual(counted);
	expect(counted).toEqual([
		{
			...type("Create"),
			serializedData: expect.any(String),
			timelineLength: expect.any(Number),
			unit: "WORDS",
		},
		{ ...type("Position"), timelinePosition: 30 },
		{ ...type("Range"), timelineRange: { end: 31, start: 30 } },
		{ ...type("Intersects"), result: true },
		{ ...type("Text"), result: expect.stringMatching(/^\S+$/) },
	]);
	// Counting two documents reports 0, 0.5 and 1. The stored data needs no counting and reports
	// just the final 1.
	expect(answers.progress).toEqual([0, 0.5, 1, 1]);
	expect(answers.errors).toEqual([
		"INVALID_READER_DOCUMENT_INDEX: Expected index between 0 and 4. Got: 9",
		"INVALID_PUBLICATION_ID: Expected PDF publication, got application/epub+zip",
		"UNSUPPORTED_CONTENT_POSITION_TIMELINE_UNIT: MILES",
		"INVALID_CONTENT_POSITION_TIMELINE_ID: 7",
	]);
});

it("shows a chapter that failed to load after a retry, and the others meanwhile", async () => {
	const page = await restart(epub);
	// Must be set before the book is loaded. The load request below names a resource provider, so
	// the chapters are fetched by URL and this one can be made to fail.
	await page.route("**/harbour.xhtml", (route) => route.abort());
	await page.evaluate(async () => {
		const { bookHost, devHost } = window;
		const response = await devHost.request<
			Awaited<ReturnType<typeof bookHost.load>> & Record<string, unknown>
		>("READING_SYSTEM_ENGINE", "IReadingSystemEngineLoadEpubWithResourceProviderRequest", {
			enableBuiltinEncryptionMethods: true,
			epubReaderPublicationOptions: {},
			ocfHashSignature: "sample",
			resourceProviderOptions: {
				allowRequestsFromHtmlElements: false,
				id: 1,
				resourceManifest: null,
				useXLumestraRangeHeader: false,
			},
		});
		// The book was loaded by a raw request and not by bookHost, which therefore has to be told
		// the id and the documents before it can navigate.
		bookHost.publicationId = response.publicationId;
		bookHost.setReaderDocuments(response);
		await bookHost.goToStart();
		await bookHost.next();
	});
	const device = page.frameLocator("#device");
	await device.getByText("An error occurred while loading this page.").waitFor();
	await page.evaluate(() => window.bookHost.next());
	expect((await readPage(page)).text).toMatch(/^2The Rounds/);
	await page.evaluate(() => window.bookHost.previous());
	// Must come before the click, or the retry would be aborted like the first attempt.
	await page.unroute("**/harbour.xhtml");
	await device.getByRole("button", { name: "Retry" }).click();
	// Who turned back reads on at the chapter's end.
	await expect
		.poll(async () => (await readPage(page)).text, { timeout: 10_000 })
		.toMatch(/for all that anybody knows\.$/);
});

it("refuses what it can't do with an error that says why", async () => {
	const page = await restart(pdf);
	const errors = await page.evaluate(async () => {
		const { bookHost, devHost } = window;
		// Turns the outcome into text, since the page returns plain values. A request that
		// unexpectedly succeeds gives "no error" and so fails the comparison instead of slipping
		// through.
		const fail = (channel: string, type: string, fields: object) =>
			devHost.request(channel, type, fields).then(
				() => "no error",
				(error: Error) => error.message,
			);
		devHost.addSource(7, new Blob(["no book"]));
		// The size is the true length of the blob, "no book" being 7 bytes, so the load fails over
		// the content and not over a wrong size.
		const broken = { dataSourceId: 7, dataSourceSize: 7, encryptionMethodNames: [] };
		const failedLoad = await fail("READING_SYSTEM_ENGINE", "IReadingSystemEngineLoadEpubRequest", broken);
		// Loads without showing anything, so the view requests that follow meet a reader with no
		// page on display. The requests run one after the other, and their messages stand in the
		// order of the list expected below.
		const { publicationId } = await bookHost.load(await (await fetch("book")).blob());
		return [
			failedLoad,
			`id ${publicationId}`,
			await fail("VIEW", "IViewFocusOnReadingPositionRequest", {}),
			await fail("VIEW", "IViewFetchLocatorFromPageIndexRequest", { pageIndex: 0 }),
			await fail("VIEW", "IViewFetchRectsForVisibleContentRequest", { options: {}, visiblePageIndex: -1 }),
			await fail("VIEW", "IViewDanceRequest", {}),
			await fail("READER_PUBLICATION", "IReaderPublicationNavigationRequest", { publicationId: 9 }),
			await fail("READER_PUBLICATION", "IReaderPublicationResourceStreamStartRequest", {
				publicationId,
				resourceUrl: "a",
			}),
			await fail("READER_PUBLICATION", "IReaderPublicationFetchNavigationItemReferencesRequest", {
				publicationId,
				options: { collectionTypes: 5 },
			}),
			await fail("READER_DOCUMENT_SEARCH", "ISearchIteratorNextRequest", { searchResultIteratorId: 1 }),
		];
	});
	// Each message is the error's type, a colon and the details, which may be empty, as in
	// "ABORTED: ". For the broken file only that form is checked.
	expect(errors).toEqual([
		expect.stringMatching(/^\w+: /),
		// The EPUB that failed has used up the first id.
		"id 1",
		"ABORTED: ",
		"PAGE_PROGRESSION_TIMELINE_NOT_AVAILABLE: ",
		"VISIBLE_PAGE_OUTDATED: ",
		"INTERNAL: Unexpected request type: IViewDanceRequest",
		"READER_PUBLICATION_NOT_FOUND: No publication with id 9",
		"RESOURCE_PROVIDER_NOT_AVAILABLE: Not available for: application/pdf",
		'INTERNAL: Record: expected a list as "collectionTypes"',
		"INVALID_SEARCH_RESULT_ITERATOR_ID: No iterator found for id 1",
	]);
});
