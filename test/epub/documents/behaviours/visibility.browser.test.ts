/*
 * Checks what happens to a document when its page is shown or hidden: animations and transitions,
 * embedded frames, and the colour painted behind the page. Each test creates a document from a
 * piece of body markup, awaits show() for the document inside the frame, and then switches the
 * page with setVisible(). The handle is kept in one shared variable that afterEach closes, so a
 * test that opens several documents has to close the earlier ones itself.
 */
import { afterEach, expect, it, vi } from "vitest";
import { Logger } from "../../../../src/core/logging/Logger.ts";
import type { EpubRemoteResourcePolicyType } from "../../../../src/epub/contracts.ts";
import { createShownDocument, type ShownDocument } from "../view/showDocument.ts";

let shown: ShownDocument;

afterEach(() => shown.close());

it("moves only what is shown", async () => {
	// At 100 seconds the animation can't end while the test is looking.
	const animation = "animation: turn 100s";
	// The paragraphs differ in where their motion comes from: #sheet is animated by a stylesheet,
	// #both has a paused inline animation with its original values in data attributes, and #moved
	// has only a transition waiting in an attribute.
	shown = createShownDocument({
		body: `<style data-lumestra-css-pause-animation="">* { animation-play-state: paused !important }</style>
			<style>@keyframes turn { to { opacity: 0 } } #sheet { ${animation} }</style>
			<p id="sheet">A</p>
			<p id="both" style="${animation}; animation-play-state: paused !important"
				data-lumestra-css-animation-original="${animation}" data-lumestra-css-transition="transition: opacity 1s">B</p>
			<p id="moved" style="color: red" data-lumestra-css-transition="transition: color 1s">C</p>`,
	});
	const frameDocument = await shown.show();
	const read = () =>
		["sheet", "both", "moved"].map((id) => {
			const element = frameDocument.querySelector(`#${id}`) as Element;
			const { animationPlayState, transitionDuration } = getComputedStyle(element);
			return `${animationPlayState} ${transitionDuration}`;
		});
	// Not every change has to take effect within the call, so the checks wait 60 ms, which is a
	// few frames.
	const aFewFrames = () => new Promise((resolve) => setTimeout(resolve, 60));
	await aFewFrames();
	expect(read()).toEqual(["running 0s", "running 1s", "running 1s"]);
	// These are #sheet and #both. A third entry would mean that giving #moved its transition back
	// had set that transition off.
	expect(frameDocument.getAnimations()).toHaveLength(2);
	shown.page.setVisible(false);
	await aFewFrames();
	expect(read()).toEqual(["paused 0s", "paused 0s", "paused 0s"]);
	// Three switches without a pause between them: only the last one may count, and no leftover of
	// the hiding may arrive later.
	shown.page.setVisible(true);
	shown.page.setVisible(false);
	shown.page.setVisible(true);
	await aFewFrames();
	expect(read(), "after quick changes").toEqual(["running 0s", "running 1s", "running 1s"]);
});

it("leaves the styles of a chapter alone that has no animations", async () => {
	shown = createShownDocument({
		body: '<link rel="stylesheet" data-lumestra-css-pause-animation=""/><p>A</p>',
	});
	const frameDocument = await shown.show();
	const countStyles = () => frameDocument.querySelectorAll("link, style").length;
	// Counted while the page is shown; hiding must neither add a style nor take one away.
	const before = countStyles();
	shown.page.setVisible(false);
	expect(countStyles()).toBe(before);
});

it("loads frames of the web while shown, where they are allowed, and never one that could reach the reader", async () => {
	const warn = vi.spyOn(Logger, "logWarning").mockImplementation(() => {});
	// The flag says whether the frame loads when everything is allowed. The markup parser turns
	// "&#9;" into a tab, which URL parsing drops, so that entry amounts to a script address.
	const sources: [string, boolean][] = [
		["data:text/html,hello", true],
		[`${location.origin}/anything.html`, false],
		[`blob:${location.origin}/1`, false],
		["java&#9;script:parent.document.title='x'", false],
		["two.xhtml", false],
		["", false],
	];
	const frames = sources.map(([src]) => `<iframe data-lumestra-iframe-src="${src}"></iframe>`);
	const show = async (policyType: EpubRemoteResourcePolicyType) => {
		const remoteResourcesNonScriptedDocumentsOptions = { policyType, whitelistDirectives: [] };
		shown = createShownDocument({
			body: frames.join(""),
			options: { remoteResourcesNonScriptedDocumentsOptions },
		});
		const frameDocument = await shown.show();
		return Array.from(frameDocument.querySelectorAll("iframe"));
	};
	// A frame counts as loaded when it has a src attribute; until then its address waits in the
	// data attribute.
	const areLoaded = (elements: Element[]) => elements.map((frame) => frame.hasAttribute("src"));
	expect(areLoaded(await show("DENY_ALL"))).not.toContain(true);
	shown.close();
	// Forgets the warnings of the round with DENY_ALL, so that the count below covers the second
	// round alone.
	warn.mockClear();

	const elements = await show("ALLOW_ALL");
	expect(areLoaded(elements)).toEqual(sources.map(([, isLoaded]) => isLoaded));
	expect(elements[0]?.sandbox.contains("allow-scripts")).toBe(true);
	// A sandbox without this token gives the frame an origin of its own. Its scripts may run, but
	// they can't reach into the page around it.
	expect(elements[0]?.sandbox.contains("allow-same-origin")).toBe(false);
	shown.page.setVisible(false);
	expect(areLoaded(elements)).not.toContain(true);
	expect(warn).toHaveBeenCalledTimes(4);
	warn.mockRestore();
});

it("paints the page in the document's colour", async () => {
	// A background on html wins over the one on body, its alpha is dropped so that the page is
	// opaque, and white stands in when there is neither.
	const cases: [string, string][] = [
		["<style>body { background: navy }</style>", "rgb(0, 0, 128)"],
		["<style>html { background: rgba(255, 0, 0, .5) } body { background: navy }</style>", "rgb(255, 0, 0)"],
		["", "rgb(255, 255, 255)"],
	];
	for (const [body, expected] of cases) {
		shown = createShownDocument({ body });
		await shown.show();
		expect((shown.target.firstElementChild as HTMLElement).style.backgroundColor).toBe(expected);
		// Makes room for the next case. The last document is closed again by afterEach, so close()
		// has to bear a second call.
		shown.close();
	}
});
