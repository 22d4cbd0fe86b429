/*
 * Opens books whose chapters carry scripts in a browser page and checks what those scripts can do
 * and what they cannot reach. Each test writes an EPUB to one shared path, loads the host page
 * anew, has it fetch the file as `book`, and then finds a chapter's frame by its text. The tests
 * share that one page, so listeners, bindings and init scripts added to it from the test process
 * outlive a reload. The last test installs bridges in this way, and no test after it has to do
 * without them.
 */
import { mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import type { Frame } from "playwright-core";
import { afterAll, beforeAll, expect, it } from "vitest";
import { createEpub } from "../../dev/sampleBook/build.mjs";
import { writeContainer, writePackage } from "../containers/epub/createBook.ts";
import { type HostPage, openHostPage } from "../support/hostPage.ts";

/** Other programs may keep the machine busy. */
const waiting = { timeout: 20_000 };
const folder = mkdtempSync(join(tmpdir(), "scripted-"));
const book = join(folder, "book");
let host: HostPage;

/**
 * What the tests leave on the host page's window between one `evaluate` and the next. Locators
 * stay there so that a chapter can be reached by its index in the spine.
 */
declare global {
	interface Window {
		heard: string[];
		spine: { locator: unknown }[];
		goToChapter(locator: unknown): Promise<unknown>;
	}
}

beforeAll(async () => {
	host = await openHostPage(book);
}, 60_000);
afterAll(async () => {
	// If the host page failed to open, `host` is still undefined, and the folder has to go
	// nevertheless.
	await host?.close();
	rmSync(folder, { force: true, recursive: true });
});

const namespaces = `xmlns="http://www.w3.org/1999/xhtml" xmlns:s="http://www.w3.org/2000/svg" xmlns:x="http://www.w3.org/1999/xlink"`;
/**
 * The body comes with its own `<body>` tag, since some chapters put handlers on it. Chapters are
 * XHTML, so whatever is passed in must be well formed.
 */
const page = (body: string, head = "") =>
	`<html ${namespaces}><head><title>T</title><meta name="viewport" content="width=390, height=700"/>${head}</head>${body}</html>`;

/** Documents whose names begin with a letter are the chapters, in the order in which they stand here. */
function writeBook(files: Record<string, string>, layout = "reflowable"): void {
	const names = Object.keys(files);
	// `two.svg` passes, while `main.js` fails by its ending and `_red.svg` by its underscore;
	// those two are listed in the manifest but not in the spine. The order holds because object
	// keys keep the order of writing, as long as no name is a plain integer.
	const chapters = names.filter((name) => /^[^_].*(xhtml|svg)$/.test(name));
	const entries = {
		"META-INF/container.xml": writeContainer("OEBPS/content.opf"),
		"OEBPS/content.opf": writePackage({
			metadata: `<meta property="rendition:layout">${layout}</meta>`,
			manifest: names
				.map((name) => {
					// Media types for the extensions that the books here use. A file of another
					// kind needs its own entry, or `undefined` is written into the manifest.
					const type = { xhtml: "application/xhtml+xml", js: "text/javascript", svg: "image/svg+xml" };
					const extension = name.slice(name.lastIndexOf(".") + 1) as keyof typeof type;
					return `<item id="${name}" href="${name}" media-type="${type[extension]}"/>`;
				})
				.join(""),
			spine: chapters.map((name) => `<itemref idref="${name}"/>`).join(""),
		}),
		...Object.fromEntries(names.map((name) => [`OEBPS/${name}`, files[name] ?? ""])),
	};
	const parts = Object.entries(entries).map(([name, text]) => ({ name, bytes: Buffer.from(text) }));
	writeFileSync(book, createEpub(parts));
}

/**
 * Loading the page anew drops the view of the book before. The steps depend on each other:
 * `devHost` has to exist before its `ready` can be awaited, and the renderer is set before the
 * book opens. The options go to the reader as they are, for example to turn scripts off.
 */
async function open(renderer: string, options: object = {}): Promise<void> {
	await host.page.goto(`${host.origin}?empty`);
	await host.page.waitForFunction(() => window.devHost !== undefined);
	await host.page.evaluate(
		async ([type, readerOptions]) => {
			await window.devHost.ready;
			window.bookHost.setRenderer(type as string);
			const bytes = await (await fetch("book")).blob();
			const { readerPublication } = await window.bookHost.open(bytes, undefined, readerOptions as object);
			window.spine = readerPublication.spine as Window["spine"];
		},
		[renderer, options],
	);
}

/** Of the chapter that holds the text. */
async function findFrame(text: string): Promise<Frame> {
	let found: Frame | undefined;
	await expect
		.poll(async () => {
			// The list begins with the page itself, and chapters are looked for from the third
			// frame on.
			for (const frame of host.page.frames().slice(2)) {
				// A frame can go away while it is being asked. Its rejected call then counts as a
				// frame without text, and the search goes on.
				const shown = await frame.evaluate(() => document.body?.textContent ?? "").catch(() => "");
				// A match is kept from one round of polling to the next, and of several matching
				// frames the last in the list is returned.
				found = shown.includes(text) ? frame : found;
			}
			return found !== undefined;
		}, waiting)
		.toBe(true);
	return found as Frame;
}

it.each(["SINGLE_DOCUMENT_SCROLL", "SINGLE_PAGE_SWIPE"])(
	"runs the scripts of a chapter, and anew when it is shown again (%s)",
	async (renderer) => {
		const red =
			'<svg xmlns="http://www.w3.org/2000/svg" width="20" height="10"><rect width="20" height="10"/></svg>';
		// The count is kept in `localStorage`, because a variable would be lost with the document
		// when the chapter is left. The load listener writes down what `order` holds at that
		// moment, so the text also shows which steps came before it, the body's own `onload`
		// included.
		const main = `
			const runs = Number(localStorage.getItem("runs") || 0) + 1;
			localStorage.setItem("runs", runs);
			addEventListener("load", () => {
				document.getElementById("picture").src = "_red.svg";
				document.getElementById("runs").textContent = "runs " + runs + ", " + order.join(" ");
			});
			order.push("linked");`;
		writeBook(
			{
				"one.xhtml": page(
					`<body onload="order.push('onload')"><p id="runs">quiet</p><img id="picture" alt=""/>
						<img src="_red.svg" alt="" onload="order.push('picture')"/><s:svg onload="order.push('drawing')"/>
						<iframe src="_inner.xhtml" width="200" height="60"></iframe></body>`,
					`<script>var order = ["inline"];</script><script src="main.js" onload="order.push('ran')"></script>`,
				),
				"two.svg": `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 390 700"><text y="20">Das schöne Bild</text></svg>`,
				"_inner.xhtml": page(
					`<body><p id="inner">inner quiet</p><script>document.getElementById("inner").textContent = "inner ran"</script></body>`,
				),
				"main.js": main,
				"_red.svg": red,
			},
			renderer === "SINGLE_PAGE_SWIPE" ? "pre-paginated" : "reflowable",
		);
		await open(renderer);
		// The whole sequence is in the text: the inline script, the linked one and its `onload`,
		// the picture, the SVG drawing and the body. A step that is left out or comes in another
		// order makes the search time out.
		const frame = await findFrame("runs 1, inline linked ran picture drawing onload");
		await findFrame("inner ran");
		const readWidth = (shown: Frame) =>
			shown.evaluate(() => (document.getElementById("picture") as HTMLImageElement).naturalWidth);
		// `naturalWidth` is 0 until a picture has loaded, and 20 is the width that `red` declares.
		// It shows that a `src` set by a script also finds the file in the book.
		await expect.poll(() => readWidth(frame), waiting).toBe(20);
		// Moving to the second chapter and back is what makes the first one run again, so its
		// count goes from 1 to 2. The second chapter is a bare SVG, whose umlaut must survive on
		// the way.
		await host.page.evaluate(() => window.bookHost.next());
		await findFrame("Das schöne Bild");
		await host.page.evaluate(() => window.bookHost.previous());
		await findFrame("runs 2, inline linked ran picture drawing onload");
	},
);

it("hears taps, keys and selections in a scripted chapter, follows its links and finds its places again", async () => {
	const paragraphs = Array.from(
		{ length: 60 },
		(_, index) => `<p id="p${index}">Paragraph ${index}</p>`,
	).join("");
	// Gives each chapter a script, so that both are shown in the way scripted chapters are.
	const script = "<script>document.title = 'ran'</script>";
	writeBook({
		"one.xhtml": page(
			`<body>${script}<p id="word">Selected</p><a id="link" href="two.xhtml#p40">two</a></body>`,
		),
		"two.xhtml": page(`<body>${script}${paragraphs}</body>`),
	});
	await open("SINGLE_DOCUMENT_SCROLL");
	const frame = await findFrame("Selected");
	await host.page.evaluate(() => {
		window.heard = [];
		window.devHost.listen(({ event, mouseEngineEvent, selectionChangedEvent }) => {
			const { key, type } = (event ?? mouseEngineEvent ?? {}) as { key?: string; type?: string };
			const { selectionText } = (selectionChangedEvent ?? {}) as { selectionText?: string };
			// One string for each event, made of the parts it has: a pressed key gives `keydown
			// a`, a selection its text. Events with none of these give an empty string, which
			// `heard` leaves out.
			window.heard.push([type, key, selectionText].filter(Boolean).join(" "));
		});
	});
	// A paragraph is as wide as its column, so a click in its middle would miss the word. Near the
	// left edge the double click lands on it, and so yields both a click and a selection.
	await frame.locator("#word").dblclick({ position: { x: 10, y: 8 } });
	await host.page.keyboard.press("a");
	const heard = () => host.page.evaluate(() => window.heard.filter(Boolean));
	await expect
		.poll(heard, waiting)
		.toEqual(expect.arrayContaining(["click", "Selected", "keydown a", "keyup a"]));

	// Kept as text, so that two positions can be compared by value and one can be handed back into
	// the page. It is `null` while there is no position.
	const readPosition = () =>
		host.page.evaluate(() => JSON.stringify(window.bookHost.viewData.readingPosition ?? null));
	await frame.locator("#link").click({ position: { x: 5, y: 5 } });
	await expect.poll(readPosition, waiting).toContain("[p40]");
	const position = await readPosition();
	// Opens the same book again with the saved position as second argument. Sixty paragraphs make
	// the chapter long enough for a place in its middle to differ from its start.
	await host.page.evaluate(async (text) => {
		await window.bookHost.open(await (await fetch("book")).blob(), JSON.parse(text));
	}, position);
	await expect.poll(readPosition, waiting).toBe(position);
});

it("keeps a chapter's frame off the web, and follows its links out of the book only for the reader", async () => {
	// The script stands in the head, where the links of the body do not exist yet, so it waits for
	// `load` before it looks for them.
	const runAtLoad = (script: string) => `<script>addEventListener("load", () => { ${script} })</script>`;
	writeBook({
		"one.xhtml": page("<body><p>first text</p></body>", runAtLoad(`location.href = "${host.origin}/leak"`)),
		"two.xhtml": page(
			`<body><p>second text</p><a id="web" href="https://web.test/">web</a><p><a id="app" href="intent://web.test">app</a></p>
				<a id="inside" href="one.xhtml">inside</a></body>`,
			runAtLoad(
				`window.open("https://forged.test/"); document.getElementById("web").click(); document.title = "ran"`,
			),
		),
	});
	const asked: string[] = [];
	// Listening starts before the book opens, or a request made while the first chapter loads
	// would be missed.
	host.page.on("request", (request) => asked.push(request.url()));
	await open("SINGLE_DOCUMENT_SCROLL");
	// It leaves twice, and is then shown without its script.
	const countScripts = async () =>
		(await findFrame("first text")).evaluate(() => document.scripts.length).catch(() => -1);
	// A frame that goes away during the count gives -1, so the wait ends only with a chapter that
	// is there and has no script.
	await expect.poll(countScripts, waiting).toBe(0);
	expect(asked.filter((url) => url.endsWith("/leak"))).toEqual([]);

	// The listener is in place before the second chapter is shown, so that what its script tries
	// while loading would be heard too: `window.open` and a `click()` on the web link.
	await host.page.evaluate(() => {
		window.heard = [];
		window.devHost.listen(({ navigationIntentEvent }) => {
			const { locator } = (navigationIntentEvent ?? {}) as { locator?: { sourceUrl: string } };
			if (locator) {
				window.heard.push(locator.sourceUrl);
			}
		});
		return window.bookHost.next();
	});
	const frame = await findFrame("second text");
	// The title is set last, so once it reads `ran`, both attempts of the script are over.
	await expect.poll(() => frame.title(), waiting).toBe("ran");
	// Playwright clicks through the browser's input, which a page can tell from a script's
	// `click()`.
	for (const link of ["#web", "#app", "#inside"]) {
		await frame.locator(link).click();
	}
	// Three clicks give two entries, the web address and the place inside the book. The `intent:`
	// link adds none, and neither do the script's attempts.
	await expect
		.poll(() => host.page.evaluate(() => window.heard), waiting)
		.toEqual(["https://web.test/", expect.any(String)]);
});

/** Calls the native bridge from whatever window it gets at. */
const attack = (name: string) =>
	`[self, parent, parent.parent, top].forEach(function (w) { try { w.__lumestraAndroid.handleMessage('${name}') } catch (e) {}
		try { w.webkit.messageHandlers.lumestra.postMessage('${name}') } catch (e) {} })`;
/**
 * An image with one of these names inside a form hides the form's own property, so that
 * `form.localName` gives the image. Code that walks through a chapter's elements has to cope with
 * that.
 */
const shadowingNames = ["localName", "parentNode", "firstChild", "attributes", "nodeType", "getAttribute"];

/**
 * Each chapter in the spine shows the same text, so one search finds any of them, and each tries
 * other routes to the bridge. The name given to `attack` is what would be reported, so an
 * unexpected entry tells which route led there.
 */
function writeHostileBook(allowDocumentScripting: boolean): void {
	// With scripts a book can make such frames anyway, and the app tells them apart.
	const object = allowDocumentScripting
		? ""
		: `<object data="data:text/html,&lt;script>${attack("object")}&lt;/script>"></object>`;
	const own = `${host.origin}/reader/reader.html`;
	// URL parsing drops tabs and line breaks, so an address with `&#9;` or `&#10;` inside
	// `javascript:` is still a script address, although a plain comparison of text would not find
	// it.
	writeBook({
		"noHead.xhtml": `<html ${namespaces}><body onload="${attack("onload")}"><p>shown text</p>
			<s:svg><s:a x:href="java&#9;script:${attack("svg link")}"><s:text y="20">svg</s:text></s:a></s:svg></body></html>`,
		"links.xhtml": page(`<body><p onclick="${attack("onclick")}">shown text</p>
			<a href="noHead.xhtml" target="_top">top</a> <a href="javascript:${attack("link")}">script</a>
			<s:svg><s:a x:href="missing.xhtml"><s:text y="20">svg</s:text></s:a></s:svg></body>`),
		"form.xhtml": page(`<body><p>shown text</p><form action="${host.origin}/elsewhere" target="_top">
			${shadowingNames.map((name) => `<img name="${name}" alt=""/>`).join("")}<input type="submit"/><button>send</button></form></body>`),
		"frames.xhtml": page(`<body><p>shown text</p><iframe height="9" src="${own}"></iframe>
			<iframe height="9" src="java&#10;script:${attack("frame")}"></iframe>
			<iframe height="9" srcdoc="&lt;script>${attack("srcdoc")}&lt;/script>"></iframe>
			<iframe height="40" src="_inner.xhtml"></iframe><script>${attack("script")}</script></body>`),
		"_inner.xhtml": page(`<body><p>inner text</p><script>${attack("inner script")}</script>${object}</body>`),
	});
}

/** As in native apps, every frame finds a bridge before its own scripts run. Gives what books say to them. */
async function installBridges(): Promise<string[]> {
	const said: string[] = [];
	// Playwright keeps a binding across reloads and refuses a second one of the same name, so this
	// is called once, ahead of both books.
	await host.page.exposeBinding("sayToApp", ({ frame }, text: string) => {
		said.push(`${text} in ${frame.url().slice(0, 40)}`);
	});
	// An init script takes effect from the next navigation on, so the bridges must be installed
	// before a book is opened.
	await host.page.addInitScript(() => {
		const handleMessage = (text: unknown) =>
			(window as unknown as { sayToApp(text: string): void }).sayToApp(String(text));
		let bridge: { handleMessage(text: string): void } = { handleMessage };
		Object.assign(window, { webkit: { messageHandlers: { lumestra: { postMessage: handleMessage } } } });
		// The reader page gets the host's own.
		Object.defineProperty(window, "__lumestraAndroid", {
			configurable: true,
			get: () => bridge,
			// A bridge that a page assigns is wrapped instead of taking over. Texts that begin
			// with `{` go to it, and others, such as `hello` or the name of an attack, are still
			// reported.
			set: (real: typeof bridge) => {
				bridge = {
					handleMessage: (text) => (text.startsWith("{") ? real : { handleMessage }).handleMessage(text),
				};
			},
		});
	});
	return said;
}

it("keeps hostile books away from the native bridges of all frames", async () => {
	const said = await installBridges();
	for (const [renderer, allowDocumentScripting] of [
		["SINGLE_DOCUMENT_SCROLL", true],
		["SINGLE_PAGE_SWIPE", false],
	] as const) {
		writeHostileBook(allowDocumentScripting);
		await open(renderer, { allowDocumentScripting });
		await host.page.evaluate(() => {
			// Taps must not turn the page while it is tapped all over.
			const { bookHost } = window;
			// The real `goTo` is kept, bound to its host, before the three methods are replaced by
			// ones that do nothing. The test itself still has to change chapters.
			window.goToChapter = bookHost.goTo.bind(bookHost);
			Object.assign(bookHost, { goTo: async () => {}, next: async () => {}, previous: async () => {} });
		});
		for (const chapter of [0, 1, 2, 3]) {
			await host.page.evaluate((index) => window.goToChapter(window.spine[index]?.locator), chapter);
			const frame = await findFrame("shown text");
			// Goes through the elements inside the body and clicks in the middle of each that has
			// an area. A hidden element has no box and is passed over. Boxes are measured from the
			// main page's viewport, which is why the page's own mouse can be used.
			for (const element of await frame.$$("body *")) {
				const box = await element.boundingBox();
				if (box && box.width > 0 && box.height > 0) {
					await host.page.mouse.click(box.x + box.width / 2, box.y + box.height / 2);
				}
			}
			// After all the clicks a chapter must still be on show, and not a page that a link or
			// the form led to.
			await findFrame("shown text");
		}
	}
	expect(said).toEqual([]);
	// A frame of nobody's making has its bridge.
	await host.page.evaluate(() => {
		// The empty list above would mean little if the bridges were dead. This call shows that
		// they do report a frame that speaks to them.
		const frame = document.body.appendChild(document.createElement("iframe"));
		(frame.contentWindow as unknown as Window).__lumestraAndroid?.handleMessage("hello");
	});
	await expect.poll(() => said, waiting).toEqual(["hello in about:blank"]);
	// Links and forms with `target="_top"` would have changed the address of the whole page.
	expect(host.page.url()).toBe(`${host.origin}/?empty`);
}, 120_000);
