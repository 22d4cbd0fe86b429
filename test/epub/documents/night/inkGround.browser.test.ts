/*
 * Checks how dark drawings without a ground of their own are recognised and how they stay visible
 * on a night page. The first tests ask hasLooseInk directly, with a drawing as a URL and as a
 * bitmap. The last one opens a whole book with a dark palette, waits until the page has been
 * adapted and compares computed styles of many kinds of pictures. It leaves its view to the shared
 * close function, which runs after each test.
 */
import { afterEach, expect, it, vi } from "vitest";
import { hasLooseInk } from "../../../../src/epub/documents/night/looseInk.ts";
import { SinglePageSwipeRenderer } from "../../../../src/renderers/swipe/SinglePageSwipeRenderer.ts";
import { openBook, openView, writeBook } from "../../publication/openBook.ts";

let close = () => {};
// The arrow function looks up close when it runs. Passing close itself would bind the empty
// function from above for good.
afterEach(() => close());

/** As a URL, so that the same pictures can stand in a book. */
const drawing = (content: string) =>
	`data:image/svg+xml,${encodeURIComponent(`<svg xmlns="http://www.w3.org/2000/svg" width="400" height="300">${content}</svg>`)}`;
/**
 * encodeURIComponent escapes double quotes and the # of the colours, so the URL fits into
 * attributes and url('...') and no colour starts a fragment.
 */
const formula = drawing('<path d="M20 150h360M200 20v260" stroke="#111"/>');
const lightFormula = drawing('<path d="M20 150h360M200 20v260" stroke="#eee"/>');
const scan = drawing('<path d="M0 0h400v300H0z" fill="#fff"/><path d="M20 150h360" stroke="#000"/>');
const photograph = '<rect width="400" height="300" rx="30" fill="#a84"/><path d="M50 100h99v200H50z"/>';

it.each([
	["a formula", formula, true],
	[
		"a label below a diagram",
		drawing('<path d="M40 20h220v130H40z" fill="#c33"/><path d="M60 180h130v6H60z"/>'),
		true,
	],
	["light lines", lightFormula, false],
	["lines on paper", scan, false],
	["a photograph with round corners", drawing(photograph), false],
	["a silhouette", drawing('<circle cx="200" cy="150" r="110"/>'), true],
	[
		"a face that was cut out, with dark hair",
		drawing(
			'<circle cx="200" cy="150" r="110" fill="#da8"/><path d="M90 150a110 110 0 0 1 220 0l-110-40z"/>',
		),
		false,
	],
])("tells whether dark lines stand on nothing: %s", async (_, url, isLoose) => {
	const image = new Image();
	image.src = url;
	await image.decode();
	// Nothing is painted under the drawing, so the places it leaves free stay transparent in the
	// bitmap too.
	const canvas = Object.assign(document.createElement("canvas"), { width: 400, height: 300 });
	canvas.getContext("2d")?.drawImage(image, 0, 0);
	const bitmap = await new Promise<Blob | null>((resolve) => canvas.toBlob(resolve));
	expect(await hasLooseInk(url)).toBe(isLoose);
	// If toBlob gives null, the comparison fails for both expected values.
	expect(bitmap && (await hasLooseInk(bitmap))).toBe(isLoose);
});

it("puts the colour of the text behind dark lines at night, wherever the picture stands", async () => {
	// The reader page has no security policy that would keep it off the web.
	const load = vi.spyOn(HTMLImageElement.prototype, "src", "set");
	// The top-level domain "invalid" is reserved and never resolves. The book is told below to
	// refuse this URL, and the last assertion checks that no image of the reader page was given
	// it.
	const outside = "https://outside.invalid/ink.png";
	const chapter = `<img alt="" src="${outside}" href="x"/>
		<img id="ink" alt="" src="${formula}" width="40"/><img id="light" alt="" src="${lightFormula}" width="40"/>
		<svg id="cover" xmlns="http://www.w3.org/2000/svg" width="40" height="30"><image href="${formula}" width="40" height="30"/></svg>
		<svg id="diagram" xmlns="http://www.w3.org/2000/svg"><rect width="9" height="9" fill="#cde"/><text>a</text></svg>
		<svg id="lightened" xmlns="http://www.w3.org/2000/svg"><rect width="9" height="9" fill="#cde"/><text id="label" style="fill: #000">a</text></svg>
		<hr id="ornament" style="background-image: url('${formula}')"/>
		<p id="text" style="background-image: url('${formula}')">Light text</p>
		<p id="icon" style="background: url('${formula}') no-repeat">Note</p>
		<ul><li id="marker" style="list-style-image: url('${formula}')">Item</li>
		<li id="bullet" style="background: url('${formula}') no-repeat; padding-left: 400px">Item</li></ul>`;
	const palette = {
		accent: "#00f",
		backgroundDark: "#222",
		backgroundLight: "#111",
		foregroundDark: "#ddd",
		foregroundLight: "#eee",
	};
	const book = await openBook(writeBook({ "1.xhtml": chapter }));
	Object.assign(book.backing, { acceptsUrl: (url: URL) => url.href !== outside });
	const shown = openView(book, new SinglePageSwipeRenderer(), { publicationStyleOptions: { palette } });
	close = shown.close;
	await shown.view.goToStart();
	const styleOf = (id: string) => {
		// The frames are searched anew on each call, because a view can hold several and the
		// element may not be there yet.
		const frames = Array.from(shown.element.querySelectorAll("iframe"));
		const element = frames.map(({ contentDocument }) => contentDocument?.getElementById(id)).find(Boolean);
		return element ? getComputedStyle(element) : null;
	};
	// The number of parts is one more than the number of url() layers, so 3 stands for two
	// pictures and 2 for one.
	const countGrounds = (id: string) => styleOf(id)?.backgroundImage.split("url(").length;
	// Pages are still being adapted after goToStart has ended. The assertions below don't wait
	// again, so they count on the rest being done when the marker is.
	await vi.waitUntil(() => styleOf("marker")?.listStyleImage === "none", 15_000);
	expect(countGrounds("ornament")).toBe(3);
	// 221 is the dd of foregroundDark. The light drawing stays without a ground, on which it would
	// vanish.
	expect(["ink", "light", "cover", "diagram", "lightened"].map((id) => styleOf(id)?.backgroundColor)).toEqual(
		[
			"rgb(221, 221, 221)",
			"rgba(0, 0, 0, 0)",
			"rgb(221, 221, 221)",
			"rgb(221, 221, 221)",
			"rgb(221, 221, 221)",
		],
	);
	// The label keeps the black that the book gave it, as its drawing now has a light ground.
	expect(styleOf("label")?.fill).toBe("rgb(0, 0, 0)");
	expect(countGrounds("text")).toBe(2);
	// What is behind a text gets darker, but not an icon beside it.
	expect(["text", "icon"].map((id) => styleOf(id)?.backgroundImage.split("(")[0])).toEqual([
		"linear-gradient",
		"url",
	]);
	// The book has an SVG here, so the PNG shows that the picture was drawn anew.
	expect(styleOf("bullet")?.backgroundImage).toContain("image/png");
	expect(load.mock.calls.filter(([url]) => url === outside)).toEqual([]);
});
