/*
 * Opens documents in sandboxed frames whose scripts name pictures, sounds, scripts and stylesheets
 * of the book by relative address, and checks that these load while scripts still read back the
 * address they wrote. Every test puts its `ScriptedFrame` into the shared `frame`, which
 * `afterEach` closes. The files that can be found are given to the frame, the scripts report with
 * `tell`, and the test polls `frame.told` or the notifications until the reports have come in.
 */
import { afterEach, expect, it } from "vitest";
import { server } from "vitest/browser";
import { click, until } from "./frameTools.ts";
import { createScript, helpers, ScriptedFrame } from "./scriptedFrame.ts";

let frame: ScriptedFrame;

afterEach(() => frame.close());

/**
 * The width tells the files apart: a `naturalWidth` of 10 means one.svg and 30 means two.svg in
 * the first test.
 */
const picture = (width: number) => `<svg xmlns="http://www.w3.org/2000/svg" width="${width}" height="20"/>`;
/**
 * The attribute stands in single quotes because JSON brings double ones, so an address with an
 * apostrophe would end it too early.
 */
const imageSource = (src: string) =>
	`data-lumestra-image-src='${JSON.stringify({ isDataUrl: false, remote: false, src, type: null })}'`;

it("shows the book's pictures wherever scripts name them", async () => {
	frame = await ScriptedFrame.open({
		body: `<img id="a" alt="" ${imageSource("one.svg")}/><p id="p">x</p><p id="q"/><p id="r"/><p id="moving"/><svg xmlns="http://www.w3.org/2000/svg" id="s"/><img id="last" alt=""/>`,
		files: { "one.svg": picture(10), "two.svg": picture(30) },
		scripts: [
			`const seen = (image) => tell(image.id, image.getAttribute("src"), image.naturalWidth, image.complete);
			const made = new Image(), canvas = document.createElement("canvas");
			made.id = "made";
			made.onload = () => {
				canvas.getContext("2d").drawImage(made, 0, 0);
				tell("canvas", canvas.toDataURL().length > 0);
				seen(made);
			};
			made.src = "two.svg";
			tell("loading", made.src, made.complete);
			$("p").innerHTML = '<img id="b" src="two.svg"/><img id="c" srcset="one.svg 1x, two.svg 2x"/>';
			const style = document.createElement("style");
			style.textContent = "svg { background-image: url(one.svg) }";
			document.head.append(style);
			$("last").src = "nowhere.svg";
			$("last").setAttribute("src", "one.svg");
			const grounds = ["p", "q", "r"].map((id) => $(id).style);
			grounds[0].backgroundImage = "url(one.svg)";
			grounds[1].background = "url(one.svg) no-repeat";
			grounds[2].setProperty("background-image", "url(one.svg)");
			$("moving").style.backgroundImage = "url(none.svg)";
			const drawing = $("s"), late = document.createElementNS(drawing.namespaceURI, "image");
			drawing.innerHTML = '<image href="one.svg"/>';
			drawing.append(late);
			late.setAttribute("href", "one.svg");
			const timer = setInterval(() => {
				$("moving").style.left = performance.now() + "px";
				if ([$("a"), $("b"), $("c"), $("last")].some((image) => !image.complete || !image.naturalWidth)) return;
				if ([...grounds, getComputedStyle($("s"))].some((style) => !style.backgroundImage.includes("blob:"))) return;
				if ([...drawing.children].some((image) => image.getBBox().width !== 10)) return;
				late.setAttribute("xlink:href", "two.svg");
				clearInterval(timer);
				[$("a"), $("b"), $("c"), $("last")].forEach(seen);
				tell("drawn", late.getAttribute("href"), late.getBBox().width);
				tell("done");
			}, 20);`,
		],
	});
	// The timer that tells "done" and the `onload` of `made` end independently, so both names have
	// to be there before the whole list is compared.
	await until(() =>
		expect(frame.told.map(([name]) => name)).toEqual(expect.arrayContaining(["done", "made"])),
	);
	// The order is left open. Image `c` was written with a `srcset` alone and still has a `src` to
	// read: the 1x candidate, one.svg, with its width of 10.
	expect(frame.told).toEqual(
		expect.arrayContaining([
			["loading", "two.svg", false],
			["canvas", true],
			["made", "two.svg", 30, true],
			["a", "one.svg", 10, true],
			["b", "two.svg", 30, true],
			["c", "one.svg", 10, true],
			["last", "one.svg", 10, true],
			["drawn", "two.svg", 30],
		]),
	);
	// Several elements name two.svg, and "moving" gets a new `left` every 20 milliseconds while
	// its background can't be found. Each address may still be asked for just once, the failing
	// one included. Requests for one.svg are left out of this count.
	const asked = frame.requests.map(({ src }) => src).filter((src) => src === "two.svg" || src === "none.svg");
	expect(asked.sort(), "once for all elements and movements").toEqual(["none.svg", "two.svg"]);
});

/** Half a second of silence. */
function createSound(): Uint8Array<ArrayBuffer> {
	const rate = 8000;
	// One byte a sample, so half a second takes 8000 / 2 = 4000 bytes.
	const length = rate / 2;
	// Eleven parts of four bytes make the 44 bytes of a WAV header. 0x10001 and 0x80001 each pack
	// two fields of 16 bits: format 1 with 1 channel, and 1 byte a frame with 8 bits a sample. The
	// numbers are written in the byte order of the machine, which has to be little-endian for WAV.
	const header = [
		...["RIFF", 36 + length, "WAVE", "fmt ", 16, 0x10001, rate, rate, 0x80001, "data", length].map((part) =>
			typeof part === "string"
				? new TextEncoder().encode(part)
				: new Uint8Array(new Uint32Array([part]).buffer),
		),
	];
	// Samples of 8 bits are unsigned, so silence is the middle value 128 and not 0. The header
	// then overwrites the first 44 bytes.
	const bytes = new Uint8Array(44 + length).fill(128);
	bytes.set(header.flatMap((part) => [...part]));
	return bytes;
}

// The sound of the WebKit that runs here comes from elsewhere than that of iPhones.
it.skipIf(server.browser === "webkit")("plays the book's sounds, and tells how they are doing", async () => {
	// The first source has a type that no browser plays, so the second has to be chosen. It is
	// also the only one of the two that the frame can deliver.
	const sources = [
		{ isDataUrl: false, remote: false, src: "odd.xyz", type: "audio/x-unheard-of" },
		{ isDataUrl: false, remote: false, src: "sound.wav", type: "audio/wav" },
	];
	// The button fills the frame, so a click at any point of it starts the script, and playing
	// begins within a real click.
	frame = await ScriptedFrame.open({
		body: `<button id="b" style="position: fixed; inset: 0">Play</button><audio id="a" data-lumestra-media-sources='${JSON.stringify(sources)}'/>`,
		files: { "sound.wav": createSound(), "other.wav": createSound() },
		scripts: [
			`$("b").onclick = () => {
			const audio = $("a"), made = new Audio("other.wav");
			tell(audio.src, audio.getAttribute("src"));
			audio.currentTime = 0.25;
			audio.muted = made.muted = true;
			audio.onplay = () => tell("playing", audio.src, audio.currentTime >= 0.25);
			audio.onplaying = () => setTimeout(() => audio.remove());
			audio.play().catch((error) => tell(String(error)));
			made.play().then(() => tell("made"), (error) => tell(String(error)));
			const paused = new Audio("other.wav");
			paused.play().then(() => tell("paused", paused.paused));
			paused.pause();
			const silent = new Audio("other.wav");
			silent.oncanplay = silent.onerror = ({ type }) => tell(type); }`,
		],
	});
	await click(frame);
	const types = () => frame.ofType("MEDIA_ELEMENT_EVENT").map(({ engineEventType }) => engineEventType);
	// The script removes the audio element once it plays, so this event ends the list, and the
	// checks of `types()` below see all that came before.
	await until(() => expect(types().at(-1)).toBe("mediaElementOutsideVisiblePages"));
	expect(frame.told[0]).toEqual(["sound.wav", "sound.wav"]);
	// A browser's own `play()` is rejected when `pause()` follows at once. Here the promise has to
	// be fulfilled, with the element paused. The last element never plays and must get to
	// "canplay" from its address alone.
	const told = [["playing", "sound.wav", true], ["made"], ["paused", true], ["canplay"]];
	await until(() => expect(frame.told).toEqual(expect.arrayContaining(told)));
	expect(frame.told).not.toContainEqual(["error"]);
	// Events may repeat and others may come between, so only the presence of these types counts.
	expect([...new Set(types())]).toEqual(
		expect.arrayContaining(["mediaElementInsideVisiblePages", "mediaElementReady", "mediaElementPlay"]),
	);
	// Paths start at the body: an empty path with offset 1 is its second child, the audio element
	// behind the button.
	expect(frame.ofType("MEDIA_ELEMENT_EVENT")[0]).toMatchObject({
		containerPath: [],
		nodeOffset: 1,
		instanceId: 1,
	});
});

it("shows each picture in its own proportions when scripts change them", async () => {
	// The first picture is 20 by 20 and the second 60 by 20, so a size kept from the first would
	// show as a wrong width.
	frame = await ScriptedFrame.open({
		body: `<img id="i" alt="" ${imageSource("one.svg")}/>`,
		files: { "one.svg": picture(20), "two.svg": picture(60) },
		init: { needsReflowableLayoutFixes: true },
		scripts: [`$("i").onload = ({ target }) => tell(target.width, target.height); $("i").src = "two.svg";`],
	});
	await until(() => expect(frame.told).toEqual([[60, 20]]));
});

it("loads scripts and stylesheets that scripts ask for", async () => {
	frame = await ScriptedFrame.open({
		body: `<p id="p">x</p>`,
		files: {
			"more.js": `tell("more"); document.currentScript.id = "ran"`,
			"more.css": "p { color: rgb(1, 2, 3) }",
		},
		scripts: [
			`const script = document.createElement("script"), link = document.createElement("link");
			script.onload = () => tell("script", script.id, script.src);
			script.src = "more.js";
			link.rel = "stylesheet";
			link.onload = () => tell("link", getComputedStyle($("p")).color);
			link.setAttribute("href", "more.css");
			const missing = document.createElement("script");
			missing.onerror = () => tell("missing");
			missing.src = "nowhere.js";
			document.head.append(script, link, missing);`,
		],
	});
	// Four loads end in any order, one of them with an error, hence the count first and the sorted
	// list after it. Sorting does no harm, as `told` makes a new array on each reading.
	await until(() => expect(frame.told).toHaveLength(4));
	expect(frame.told.sort()).toEqual([
		["link", "rgb(1, 2, 3)"],
		["missing"],
		["more"],
		["script", "ran", "more.js"],
	]);
});

it("lets a script of the book find the address that the book gave it", async () => {
	const script = createScript("const me = document.currentScript; tell(me.src, me.getAttribute('src'))");
	// The script's text is in the node already; this attribute only keeps the address that it had
	// in the book.
	const attributes = [{ name: "data-lumestra-org-src", value: "lib/widget.js" }];
	// `scripts` within `init` replaces the list that the frame would build, so the helpers have to
	// be added by hand, in front of the script that calls `tell`.
	frame = await ScriptedFrame.open({
		body: "",
		init: { scripts: [createScript(helpers), { ...script, attributes }] },
	});
	await until(() => expect(frame.told).toEqual([["lib/widget.js", "lib/widget.js"]]));
});
