// Writes the pages of a book as sheets of small pictures, each with why it ends there, and names those that look odd.
// npm run pages book.epub [-- --width 390 --height 700 --text 1.25 --from 20 --count 60 --look night --renderer STACK]
import { existsSync, mkdirSync, rmSync } from "node:fs";
import { basename, join, resolve } from "node:path";
import { parseArgs } from "node:util";
import { chromium } from "playwright-core";
import { serveDevelopmentHost } from "../dev/server.mjs";
import { findChromium } from "./findChromium.mjs";

/**
 * A full sheet holds 6 * 3 = 18 pictures.
 */
const columns = 6;
const rows = 3;
const pictureWidth = 260;

const { positionals, values } = parseArgs({
	allowPositionals: true,
	options: {
		width: { type: "string", default: "390" },
		height: { type: "string", default: "700" },
		text: { type: "string", default: "1" },
		look: { type: "string", default: "book" },
		renderer: { type: "string", default: "SINGLE_PAGE_SWIPE" },
		from: { type: "string", default: "1" },
		count: { type: "string", default: "90" },
	},
});
const [book] = positionals;
if (!book || !existsSync(book)) {
	console.error(book ? `No file at ${resolve(book)}` : "Name a book: npm run pages book.epub");
	process.exit(1);
}
const [width, height, text, first, count] = [
	values.width,
	values.height,
	values.text,
	values.from,
	values.count,
].map(Number);
const folder = join(import.meta.dirname, "../.cache/pages", basename(book).replace(/\.\w+$/, ""));
// Sheets of an earlier run go first, since a shorter run would leave its higher numbers standing
// among the new ones.
rmSync(folder, { force: true, recursive: true });
mkdirSync(folder, { recursive: true });

const server = await serveDevelopmentHost({ book: resolve(book) });
/**
 * Without a Chromium of its own to name, undefined leaves the choice to Playwright.
 */
const browser = await chromium.launch({ executablePath: findChromium() ?? undefined });
const page = await browser.newPage({ viewport: { width: width + 400, height: height + 60 } });
/**
 * Wide enough for one row: six pictures with a gap of 8 pixels around each, 6 * 268 + 8 = 1616.
 */
const sheetPage = await browser.newPage({
	viewport: { width: columns * (pictureWidth + 8) + 8, height: 800 },
});
await page.goto(`${server.origin}?empty`);
await page.addStyleTag({
	content: `#device { width: ${width}px !important; height: ${height}px !important }`,
});
await page.evaluate(
	async ({ look, renderer, text }) => {
		// This runs in the browser, so the values come in as an argument. The host must be ready
		// before it is used, and look and renderer are set before the book opens.
		const { bookHost } = window;
		await window.devHost.ready;
		bookHost.setLook(text, look);
		document.getElementById("device").style.background = bookHost.pageColour;
		bookHost.setRenderer(renderer, { disableAnimations: true });
		await bookHost.open(await (await fetch("book")).blob());
	},
	{ look: values.look, renderer: values.renderer, text },
);

let pictures = [];
let sheets = 0;
// Pages are reached only by turning, so counting starts at 1 even where pictures start later. With
// --from 20 --count 60 it turns through pages 1 to 79 and takes the last 60, which fill three
// sheets and a third of a fourth.
for (let number = 1; number < first + count; number++) {
	// A picture taken while content still renders would show an unfinished page, and describePage
	// would measure it.
	await page.waitForFunction(() => !window.bookHost.viewData.visibleContentRendering);
	if (number >= first) {
		const { end, oddity } = await page.evaluate(describePage);
		if (oddity) {
			console.log(`page ${number}: ${oddity}`);
		}
		const picture = await page.locator("#device").screenshot({ type: "jpeg", quality: 80 });
		pictures.push({ data: picture.toString("base64"), title: [number, oddity, end].join(" ") });
		if (pictures.length === columns * rows) {
			await writeSheet();
		}
	}
	// A rejected turn is taken for the end of the book, whatever its reason.
	const isAtEnd = await page.evaluate(() =>
		window.bookHost.next().then(
			() => false,
			() => true,
		),
	);
	if (isAtEnd) {
		break;
	}
}
// The last sheet is seldom full; if nothing is left over, this writes none.
await writeSheet();
await browser.close();
await server.close();
console.log(`${sheets} sheets in ${folder}`);
process.exit(0);

/** Runs in the page. Only the development build says why a page ends where it does. */
function describePage() {
	const device = document.getElementById("device");
	// Keeps the frames whose left edge is on the screen, with a pixel of tolerance for rounding.
	// Others may hold neighbouring pages, which would be described as if they were shown.
	const frames = Array.from(device.contentDocument.querySelectorAll("iframe")).filter((frame) => {
		const { left, width } = frame.getBoundingClientRect();
		return width > 0 && left >= -1 && left < device.clientWidth && frame.contentDocument?.body;
	});
	const oddity = frames
		.map(({ contentDocument: { body, documentElement } }) => {
			const media = Array.from(body.querySelectorAll("img, svg, video, canvas, math"));
			// The range gives the boxes of text, which has no element of its own to measure. The
			// lowest edge of these and the media tells how far the page is filled; the 0 stands
			// for a page without boxes.
			const range = new Range();
			range.selectNodeContents(body);
			const boxes = [...range.getClientRects(), ...media.map((element) => element.getBoundingClientRect())];
			const bottom = Math.max(
				0,
				...boxes.filter(({ height, width }) => height > 0 && width > 0).map((box) => box.bottom),
			);
			// Media of 4 pixels or less don't save a page without text from being called blank.
			const visible = media.filter((element) => element.getBoundingClientRect().height > 4);
			if (!body.textContent.trim() && visible.length === 0) {
				return "blank";
			}
			if (documentElement.style.transform.includes("scale")) {
				return documentElement.style.transform;
			}
			// In a frame 700 pixels high, content that ends at 300 is above the middle at 350 and
			// gets reported.
			return bottom < documentElement.clientHeight / 2 ? "half empty" : "";
		})
		.filter(Boolean)
		.join(", ");
	const end = frames.map((frame) => frame.contentDocument.body.dataset.lumestraPageEnd ?? "").join(" | ");
	return { end, oddity };
}

/**
 * Takes all waiting pictures and empties the list, so that the next sheet starts anew. It has to
 * be awaited, as every sheet is drawn in the same browser page.
 */
async function writeSheet() {
	if (pictures.length === 0) {
		return;
	}
	sheets++;
	await sheetPage.setContent(
		`<style>body { margin: 8px; display: flex; flex-wrap: wrap; gap: 8px; background: #888; font: 13px sans-serif }
		figure { margin: 0; width: ${pictureWidth}px } img { width: 100%; display: block }</style>${pictures
			.map(({ data, title }) => `<figure><img src="data:image/jpeg;base64,${data}"/>${title}</figure>`)
			.join("")}`,
	);
	// Three rows of phone pages are higher than the viewport's 800 pixels: at 390 by 700, one
	// picture is about 467 high.
	await sheetPage.screenshot({
		fullPage: true,
		path: join(folder, `sheet-${String(sheets).padStart(2, "0")}.png`),
	});
	pictures = [];
}
