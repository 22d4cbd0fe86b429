/*
 * Builds a narrated EPUB, serves it with the development host and plays it in a real browser,
 * reading back which page shows a lit sentence. The book is one document with a numbered sentence
 * on each page, so the number that is lit tells where both the narration and the view are. The
 * single test is a chain in which each step starts from the state that the last one left: play
 * fast, pause and jump, switch to night, then play on in a hidden tab.
 */
import { mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterAll, beforeAll, expect, it } from "vitest";
import { createEpub } from "../../dev/sampleBook/build.mjs";
import { type DevelopmentServer, serveDevelopmentHost } from "../../dev/server.mjs";
import { createMp3 } from "../engine/syncmedia/streaming/mp3Files.ts";
import { type BrowserTab, BrowserTabs } from "../support/BrowserTabs.ts";

const numberOfPages = 30;
const clipSeconds = 3;

/** Every page holds one sentence, and the narrator reads it in three seconds. */
function createNarratedBook(): Buffer {
	const pages = Array.from({ length: numberOfPages }, (_, page) => page);
	const sentences = pages.map((page) => `<p id="p${page}">${page}</p>`).join("");
	// The clips follow each other without a gap: page 2 is read from 6 s to 9 s.
	const clips = pages.map(
		(page) =>
			`<par><text src="c.xhtml#p${page}"/><audio src="a.mp3" clipBegin="${page * clipSeconds}s" clipEnd="${(page + 1) * clipSeconds}s"/></par>`,
	);
	const files = {
		"META-INF/container.xml": `<container version="1.0" xmlns="urn:oasis:names:tc:opendocument:xmlns:container"><rootfiles><rootfile full-path="p.opf" media-type="application/oebps-package+xml"/></rootfiles></container>`,
		"p.opf": `<package xmlns="http://www.idpf.org/2007/opf" version="3.0" unique-identifier="i"><metadata xmlns:dc="http://purl.org/dc/elements/1.1/"><dc:identifier id="i">n</dc:identifier><dc:title>Narrated</dc:title><dc:language>en</dc:language></metadata><manifest><item id="n" href="n.xhtml" media-type="application/xhtml+xml" properties="nav"/><item id="c" href="c.xhtml" media-type="application/xhtml+xml" media-overlay="s"/><item id="s" href="s.smil" media-type="application/smil+xml"/><item id="a" href="a.mp3" media-type="audio/mpeg"/></manifest><spine><itemref idref="c"/></spine></package>`,
		"n.xhtml": `<html xmlns="http://www.w3.org/1999/xhtml" xmlns:epub="http://www.idpf.org/2007/ops"><head><title>n</title></head><body><nav epub:type="toc"><ol><li><a href="c.xhtml">c</a></li></ol></nav></body></html>`,
		"c.xhtml": `<html xmlns="http://www.w3.org/1999/xhtml"><head><title>c</title><style>p { break-before: page }</style></head><body>${sentences}</body></html>`,
		"s.smil": `<smil xmlns="http://www.w3.org/ns/SMIL" version="3.0"><body>${clips.join("")}</body></smil>`,
	};
	// With 0.026 s for each MP3 frame, 30 clips of 3 s need 90 / 0.026, rounded up to 3,462
	// frames, so that the sound reaches to the end of the last clip.
	return createEpub([
		...Object.entries(files).map(([name, text]) => ({ name, bytes: Buffer.from(text) })),
		{ name: "a.mp3", bytes: createMp3(Math.ceil((numberOfPages * clipSeconds) / 0.026)).bytes, stored: true },
	]);
}

const folder = mkdtempSync(join(tmpdir(), "narration-"));
let server: DevelopmentServer;
let tabs: BrowserTabs;

beforeAll(async () => {
	const book = join(folder, "book.epub");
	writeFileSync(book, createNarratedBook());
	server = await serveDevelopmentHost({ book });
	tabs = new BrowserTabs();
}, 60_000);

afterAll(async () => {
	// Either may be unset if the setup failed; the folder was made when the module loaded and is
	// removed in any case.
	await tabs?.close();
	await server?.close();
	rmSync(folder, { force: true, recursive: true });
});

/** The number of the page on show when its sentence is lit up, else -1. */
const readLitPage = (tab: BrowserTab) =>
	tab.evaluate(() => {
		// This function runs inside the page, so it can't use variables of the test. The book's
		// frames are nested in the device frame, and their edges are measured against its width.
		const { clientWidth, contentDocument } = document.getElementById("device") as HTMLIFrameElement;
		for (const frame of Array.from(contentDocument?.querySelectorAll("iframe") ?? [])) {
			const { left, right } = frame.getBoundingClientRect();
			const sentence = frame.contentDocument?.querySelector(".-epub-media-overlay-active");
			// A lit sentence counts only if its frame lies wholly within the device, so one on a
			// page off to the side doesn't pass for the page on show.
			if (sentence && left >= 0 && right <= clientWidth) {
				return Number(sentence.textContent);
			}
		}
		return -1;
	});
/**
 * The same button starts and pauses, so the meaning of a press depends on those before it.
 */
const press = (tab: BrowserTab) => tab.evaluate(() => document.getElementById("play")?.click());

it("plays a book's narration: sentences light up, also at night, pages follow, also unseen, and the sound follows the reader", async () => {
	const tab = await tabs.open(server.origin);
	await tab.bringToFront();
	const isOffered = () => tab.evaluate(() => document.getElementById("player")?.hidden === false);
	await expect.poll(isOffered, { timeout: 20_000 }).toBe(true);
	await tab.evaluate(() => {
		const speed = document.getElementById("speed") as HTMLSelectElement;
		speed.value = "5";
		// Setting a value by script fires no event, so the change has to be announced by hand.
		speed.dispatchEvent(new Event("change"));
	});
	await press(tab);
	// Page 3 is read from 9 s on, which at five times the speed is reached after about 1.8 s.
	await expect.poll(() => readLitPage(tab), { timeout: 20_000 }).toBeGreaterThan(2);

	// Pauses the narration, so page 0 can light up only because the jump to the start took the
	// narration along.
	await press(tab);
	await tab.evaluate(() => window.bookHost.goToStart());
	await expect.poll(() => readLitPage(tab), { timeout: 10_000 }).toBe(0);

	const readBackground = () =>
		tab.evaluate(() => {
			const device = document.getElementById("device") as HTMLIFrameElement;
			const frame = device.contentDocument?.querySelector("iframe");
			const sentence = frame?.contentDocument?.querySelector(".-epub-media-overlay-active");
			return sentence && getComputedStyle(sentence).backgroundColor;
		});
	// By day too, though the book has no style for it.
	expect(await readBackground()).toMatch(/^rgba\(255, /);
	// The sentence stays lit while paused, so its colour can be compared before and after the
	// change of look.
	await tab.evaluate(() => window.bookHost.setLook(1, "night"));
	await expect.poll(readBackground, { timeout: 10_000 }).toBe("rgba(138, 180, 248, 0.35)");

	const other = await tabs.open("about:blank");
	await other.bringToFront();
	// Playing starts only once the tab is really hidden; browsers hold back timers and animation
	// frames there, and the pages must turn all the same.
	await expect.poll(() => tab.evaluate(() => document.visibilityState)).toBe("hidden");
	await press(tab);
	// The narration goes on from page 0, so a number above 3 shows that several pages were turned
	// unseen.
	await expect.poll(() => readLitPage(tab), { timeout: 20_000 }).toBeGreaterThan(3);
}, 90_000);
