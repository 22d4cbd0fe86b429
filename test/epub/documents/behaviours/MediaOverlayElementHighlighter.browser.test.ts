/*
 * Checks which elements of a document carry the classes of a media overlay. createHighlighter
 * builds the class names from stubs of the book's metadata and the reader options; a test then
 * sets segment, document and, where needed, pause state, and reads the marks back from the page.
 */
import { expect, it } from "vitest";
import type { IEpubReaderPublication, MediaOverlayTextTarget } from "../../../../src/epub/contracts.ts";
import { MediaOverlayElementHighlighter } from "../../../../src/epub/documents/behaviours/MediaOverlayElementHighlighter.ts";
import { getMediaOverlayClasses } from "../../../../src/epub/documents/behaviours/mediaOverlayMarks.ts";

function createHighlighter(activeClass: string | null, ancestorClass: string | null) {
	const metadata = { getActiveClassName: () => activeClass, getPlaybackActiveClassName: () => null };
	const mediaOverlayOptions = {
		activeElementAncestorClass: ancestorClass,
		fallbackPlaybackActiveClass: "playing",
	};
	const classes = getMediaOverlayClasses({
		getOptions: () => ({ mediaOverlayOptions }),
		getSourcePublication: () => ({ getMetadata: () => ({ getMediaOverlayMetadata: () => metadata }) }),
	} as unknown as IEpubReaderPublication);
	return new MediaOverlayElementHighlighter(classes);
}

const target = (selector: string | null) => ({ selector }) as MediaOverlayTextTarget;

it("marks what is read, its ancestors, and the page that plays", () => {
	const parse = () =>
		new DOMParser().parseFromString("<div><p id='a'></p><p id='b.c'></p></div><p id='d'></p>", "text/html");
	const marked = (page: Document, name: string) =>
		Array.from(page.querySelectorAll(`.${name}`), ({ id, localName }) => id || localName);
	const page = parse();
	const highlighter = createHighlighter("active", "around");
	highlighter.setPaused(false);
	highlighter.setActiveSegment(target("#a"));
	// Segment and play state were set before there was a document, and must take effect once it
	// arrives.
	highlighter.setDocument(page);
	expect([marked(page, "active"), marked(page, "playing")]).toEqual([["a"], ["html"]]);
	expect(marked(page, "around")).toEqual(["html", "body", "div"]);
	// The id holds a dot. Read as a CSS selector, #b.c would look for an element b with class c.
	highlighter.setActiveSegment(target("#b.c"));
	expect(marked(page, "active")).toEqual(["b.c"]);
	// The new target lies outside the div, which must lose its mark while html and body keep
	// theirs.
	highlighter.setActiveSegment(target("#d"));
	expect(marked(page, "around")).toEqual(["html", "body"]);
	highlighter.setPaused(true);
	// A target without an id clears the active mark and those around it, and the pause clears the
	// playing one. Class attributes left empty are allowed.
	highlighter.setActiveSegment(target("#"));
	expect(page.querySelectorAll("[class]:not([class=''])")).toHaveLength(0);
	highlighter.destroy();
	highlighter.setActiveSegment(target("#a"));
	expect(marked(page, "active")).toEqual([]);
});

// Without a class from the book a default is used, and a value with a space becomes two classes.
it.each([
	[null, "-epub-media-overlay-active"],
	["two names", "two names"],
])("with the class %s from the book marks by %s", (activeClass, marks) => {
	const page = new DOMParser().parseFromString("<p id='a'></p>", "text/html");
	const highlighter = createHighlighter(activeClass, null);
	highlighter.setDocument(page);
	highlighter.setActiveSegment(target("#a"));
	expect(page.body.innerHTML).toBe(`<p id="a" class="${marks}"></p>`);
});
