/*
 * Checks that a position in a document, given as a path of child indexes from the body and an
 * offset, can be carried across recorded DOM changes and back. A DomMutationRecorder makes the
 * changes and keeps the records, and the two mapping functions take a position and those records.
 * A large random test compares positions by the letter that follows them, and smaller ones pin
 * down the edge cases. The last groups check what the recorder notes and how the content root is
 * found.
 */
import { describe, expect, it } from "vitest";
import type { DomPosition } from "../../../../src/epub/contracts.ts";
import { DomMutationRecorder } from "../../../../src/epub/documents/dom/DomMutationRecorder.ts";
import {
	contentRootOf,
	domPositionFromPoint,
	resolveDomPosition,
} from "../../../../src/epub/documents/dom/domPositions.ts";
import {
	mapDomPositionBackward,
	mapDomPositionForward,
} from "../../../../src/epub/documents/dom/positionMapping.ts";

/**
 * The body is parsed as XML, so the markup must be well-formed, and neighbouring texts arrive as
 * one node.
 */
function parse(body: string): Document {
	const markup = `<html xmlns="http://www.w3.org/1999/xhtml"><head/><body>${body}</body></html>`;
	return new DOMParser().parseFromString(markup, "application/xhtml+xml");
}

function textsOf(document: Document): Text[] {
	const walker = document.createTreeWalker(document.body, NodeFilter.SHOW_TEXT);
	const texts: Text[] = [];
	while (walker.nextNode()) {
		texts.push(walker.currentNode as Text);
	}
	return texts;
}

/** The letter that follows a point. */
function letterAt(document: Document, position: DomPosition): string | undefined {
	const { node, offset } = resolveDomPosition(position, document.body);
	const range = document.createRange();
	// The range runs from the point to the end of the body, and its string holds only text. Its
	// first character is thus the next letter, even across tags and comments, and undefined when
	// no text follows.
	range.setStart(node, offset);
	range.setEnd(document.body, document.body.childNodes.length);
	return range.toString()[0];
}

function positionsByLetter(document: Document): Map<string, DomPosition> {
	const positions = new Map<string, DomPosition>();
	for (const text of textsOf(document)) {
		// Array.from() splits by code points while offsets count UTF-16 units. The two agree here
		// because the letters used each take one unit.
		for (const [offset, letter] of Array.from(text.data).entries()) {
			positions.set(letter, domPositionFromPoint(text, offset) as DomPosition);
		}
	}
	return positions;
}

function createRandom(seed: number): (limit: number) => number {
	let state = seed;
	return (limit) => {
		// The same seed gives the same sequence, so a failing seed can be replayed. The product
		// stays far below 2^53 and is exact. A seed of 0 would give nothing but zeros.
		state = (state * 48271) % 2147483647;
		return state % limit;
	};
}

describe("positions carried across changes", () => {
	it("point to the same letter both ways after any mix of changes", () => {
		let compared = 0;
		for (let seed = 1; seed <= 300; seed++) {
			const random = createRandom(seed);
			// Each letter is handed out once, so it names one place in the tree. Starting at
			// 0x4e00 keeps the letters apart from markup and from the "new" of added elements.
			let nextLetter = 0x4e00;
			const takeText = () =>
				String.fromCharCode(...Array.from({ length: 1 + random(6) }, () => nextLetter++));
			const writeTree = (depth: number): string =>
				Array.from({ length: 1 + random(4) }, () => {
					const kind = random(5);
					// One draw in five gives a comment, two give text and two a nested element,
					// which becomes text once the depth is used up.
					return kind === 0 ? "<!--c-->" : kind > 2 || !depth ? takeText() : `<i>${writeTree(depth - 1)}</i>`;
				}).join("");
			const markup = writeTree(3);
			// The same markup is parsed twice: one tree stays as it was to supply the original
			// positions, the other is changed.
			const source = parse(markup);
			const changed = parse(markup);
			const recorder = new DomMutationRecorder();
			for (let change = 0; change < 6; change++) {
				const elements = changed.body.querySelectorAll("*:not(x)");
				// For an empty list the limit is 1 and the index 0, which finds undefined, and the
				// branches below then pass over it.
				const element = elements[random(elements.length || 1)];
				const texts = textsOf(changed);
				const text = texts[random(texts.length || 1)];
				const added = changed.createElement("b");
				added.textContent = "new";
				const kind = random(6);
				if (kind === 0 && text && text.length > 1 && text.parentNode?.nodeName !== "x") {
					// Both pieces get at least one letter: a text of four is split after one, two
					// or three.
					const first = 1 + random(text.length - 1);
					recorder.splitText(text, [first, text.length - first], "x");
				} else if (element && kind === 1) {
					recorder.replace(added, element);
				} else if (element && kind === 2) {
					recorder.insertBefore(added, element);
				} else if (element && kind === 3) {
					const siblings = Array.from(element.childNodes);
					const start = random(siblings.length || 1);
					// A run of neighbours, as wrap() gets it. For an element without children the
					// run is empty.
					recorder.wrap(siblings.slice(start, start + 1 + random(siblings.length)), "u");
				} else if (element && kind > 3) {
					recorder.remove(element);
				}
			}
			const sourcePositions = positionsByLetter(source);
			const records = recorder.getRecords();
			for (const [letter, position] of positionsByLetter(changed)) {
				const original = sourcePositions.get(letter);
				// The letters of "new" have no original and are left out. Letters that went with a
				// removed element don't come up at all.
				if (original) {
					const forward = mapDomPositionForward(original, records);
					// Forward, only the letter has to match, because a boundary between two pieces
					// can be written as the end of one or the start of the next. Backward, the
					// exact original position is required from either form.
					expect(letterAt(changed, forward), `forward, seed ${seed}`).toBe(letter);
					expect(mapDomPositionBackward(forward, records), `there and back, seed ${seed}`).toEqual(original);
					expect(mapDomPositionBackward(position, records), `back, seed ${seed}`).toEqual(original);
					compared++;
				}
			}
		}
		// Guards against changes that remove so much that hardly anything is compared.
		expect(compared).toBeGreaterThan(1000);
	});

	it("land where a removed element was, and between joined texts", () => {
		const document = parse("ab<i>cd</i>ef");
		const recorder = new DomMutationRecorder();
		recorder.remove(document.querySelector("i") as Element);
		const records = recorder.getRecords();
		// There are two records because removing the element leaves "ab" and "ef" side by side,
		// and these are then joined.
		expect(records.map(({ type, offset }) => [type, offset])).toEqual([
			[2, 1],
			[2, 0],
		]);
		// A point inside "cd" falls to the place where the element was, after "ab" at offset 2.
		// One letter into "ef" becomes 2 + 1 = 3 in the joined text.
		expect(mapDomPositionForward({ path: [1, 0], offset: 1 }, records)).toEqual({ path: [0], offset: 2 });
		expect(mapDomPositionForward({ path: [2], offset: 1 }, records)).toEqual({ path: [0], offset: 3 });
	});

	// The text is split into five and five letters. Offset 7 lies in the second piece at 7 - 5 =
	// 2, while offset 5, the boundary itself, stays at the end of the first.
	it.each([
		[7, [0, 1, 0], 2],
		[5, [0, 0, 0], 5],
	])("leave a boundary in a split text to the earlier piece: %i", (offset, path, mappedOffset) => {
		const document = parse("<p>0123456789</p>");
		const recorder = new DomMutationRecorder();
		recorder.splitText(textsOf(document)[0] as Text, [5, 5], "x");
		const records = recorder.getRecords();
		const mapped = mapDomPositionForward({ path: [0, 0], offset }, records);
		expect(mapped).toEqual({ path, offset: mappedOffset });
		expect(mapDomPositionBackward(mapped, records)).toEqual({ path: [0, 0], offset });
		// This point lies in the paragraph, before its text. It moves into the first piece's
		// element, and on the way back it must become a point in the paragraph again, not one in
		// the text.
		const beforeText = { path: [0], offset: 0 };
		const firstPiece = mapDomPositionForward(beforeText, records);
		expect(firstPiece).toEqual({ path: [0, 0], offset: 0 });
		expect(mapDomPositionBackward(firstPiece, records)).toEqual(beforeText);
	});

	it("count from the start of a page, and back", () => {
		// The page begins before child 3 of the node at [2, 1], and that place becomes the new
		// origin. An index is reduced only as long as the path follows the page start: [2, 1, 4]
		// becomes [0, 0, 1], [2, 3] becomes [0, 2], but in [4, 1] only the first index changes, to
		// 2.
		const pageStart = { type: 5, path: [2, 1], containerType: 1, offset: 3 } as const;
		for (const [position, mapped] of [
			[
				{ path: [2, 1, 4], offset: 6 },
				{ path: [0, 0, 1], offset: 6 },
			],
			[
				{ path: [2, 1], offset: 5 },
				{ path: [0, 0], offset: 2 },
			],
			[
				{ path: [2, 3], offset: 1 },
				{ path: [0, 2], offset: 1 },
			],
			[
				{ path: [4, 1], offset: 0 },
				{ path: [2, 1], offset: 0 },
			],
			[
				{ path: [], offset: 5 },
				{ path: [], offset: 3 },
			],
		] as const) {
			expect(mapDomPositionForward(position, [pageStart])).toEqual(mapped);
			expect(mapDomPositionBackward(mapped, [pageStart])).toEqual(position);
		}
		// A position before the page start isn't clamped: 1 - 2 gives the index -1.
		expect(mapDomPositionForward({ path: [1], offset: 0 }, [pageStart]).path).toEqual([-1]);
	});
});

describe("a recorder", () => {
	it("leaves no note of changes in the head", () => {
		const document = parse("<p/>");
		const recorder = new DomMutationRecorder();
		// Paths count from the body, so a change in the head has no position that could be noted.
		recorder.append(document.createElement("link"), document.head);
		recorder.remove(document.head.firstChild as Node);
		expect(recorder.getRecords()).toEqual([]);
	});

	it("is not fooled by fields that are named like members of their form", () => {
		const names = ["parentNode", "previousSibling", "childNodes", "removeChild", "localName", "nodeType"];
		// A form exposes its fields by name, so form.parentNode is an input here and not the
		// parent. The recorder must get at the real members in another way.
		const fields = names.map((name) => `<input name="${name}"/>`).join("");
		const document = parse(`a<form>${fields}<i>b</i></form>`);
		const recorder = new DomMutationRecorder();
		recorder.remove(document.querySelector("i") as Element);
		recorder.remove(document.querySelector("form") as Element);
		expect(document.body.innerHTML).toBe("a");
		// The i element came after six inputs in the form, the body's child 1. The form itself
		// came after the text "a", at offset 1 of the body.
		expect(recorder.getRecords().map(({ path, offset }) => [path, offset])).toEqual([
			[[1], 6],
			[[], 1],
		]);
	});
});

describe("the content root", () => {
	it("is found where the browser knows no body", () => {
		// The root element isn't html, so document.body is null although there is a body element.
		const document = new DOMParser().parseFromString("<a><head/>x<body>y</body></a>", "application/xml");
		expect(contentRootOf(document)?.textContent).toBe("y");
	});

	it("is not mistaken for an image of that name", () => {
		// In an HTML document a named image becomes a property of the document and hides the
		// built-in one, so document.body would give the image.
		const images = '<img name="body"><img name="documentElement">';
		const document = new DOMParser().parseFromString(images, "text/html");
		expect(contentRootOf(document)?.innerHTML).toBe(images);
	});
});
