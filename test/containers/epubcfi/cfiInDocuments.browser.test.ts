/*
 * Writes EPUB CFIs for places in small XML documents, resolves them again and compares where they
 * lead. The package document supplies the spine items that a path passes before its "!", and a
 * chapter or page supplies what follows. The resolver takes these documents one after another and
 * names the element it needs followed next. The target it returns stays tied to it, so errors met
 * later still show up there. The documents are shared, and nothing changes their nodes once the
 * one text below is split.
 */
import { describe, expect, it } from "vitest";
import { EpubCfiBuilder } from "../../../src/containers/epubcfi/EpubCfiBuilder.ts";
import { EpubCfiParser } from "../../../src/containers/epubcfi/EpubCfiParser.ts";
import { EpubCfiResolver } from "../../../src/containers/epubcfi/EpubCfiResolver.ts";
import { EpubCfiSelector } from "../../../src/containers/epubcfi/EpubCfiSelector.ts";

const parseXml = (text: string) => new DOMParser().parseFromString(text, "application/xml");

/**
 * The spine is the third child element and so has step 6, which makes its items /6/2 and /6/4.
 * Elements take even steps and text odd ones, so the line break before the spine shifts nothing.
 */
const opf = parseXml(`<package><metadata id="m"/><manifest><item id="i1"/></manifest>
	<spine><itemref id="r1"/><itemref id="r2"/></spine></package>`);
const [firstRef, secondRef] = Array.from(opf.querySelectorAll("itemref")) as unknown as [Element, Element];

/** Everything that counts differently: mixed content, neighbouring texts, a comment, CDATA, empty elements. */
const chapter = parseXml(
	`<html><head/><body id="b">ab<p>cd<b>e</b><i>f</i>gh<!-- no text -->ij<![CDATA[kl]]>m</p><p/><p><br/><br/></p>n</body></html>`,
);
const firstText = chapter.querySelector("p")?.firstChild as Text;
// The parser makes one text node of "cd", so neighbouring texts have to be made by hand. A CFI
// counts "c" and "d" as one text under a single odd step.
firstText.splitText(1);

function resolve(text: string, ...documents: Document[]) {
	const resolver = new EpubCfiResolver(text);
	const asked = documents.map((document, index) => {
		// The documents must come in the order in which the path enters them. Null means that the
		// resolver has no further element to follow.
		return resolver.continueResolving(document, `doc${index}`)?.element ?? null;
	});
	return { target: resolver.getResolvedTarget(), asked, resolver };
}

describe("positions in a document", () => {
	const positions: [node: Node, offset: number][] = [];
	const walker = chapter.createTreeWalker(chapter.documentElement, NodeFilter.SHOW_ALL);
	// Collects the boundary points in and below the root element: between child nodes for
	// elements, between characters for text and CDATA. A comment gives only its offset 0.
	for (let node: Node | null = walker.currentNode; node; node = walker.nextNode()) {
		const length = node.nodeType === 1 ? node.childNodes.length : (node as CharacterData).length;
		for (let offset = 0; offset <= (node.nodeType === 8 ? 0 : length); offset++) {
			positions.push([node, offset]);
		}
	}
	const textUpTo = (node: Node, offset: number) => {
		// A new range starts at the beginning of the document, so its text is all that precedes
		// the position. Comments add nothing to it. Positions in different nodes thus count as
		// equal if the same text lies before them, which is needed because a CFI cannot tell the
		// end of "c" from the start of "d".
		const range = chapter.createRange();
		range.setEnd(node, offset);
		return range.toString();
	};

	function build(range: Range): EpubCfiBuilder {
		const builder = new EpubCfiBuilder();
		builder.appendLocalPathTo(firstRef);
		builder.appendTerminalDomRange(range);
		return builder;
	}

	it("come back from every range, written as one CFI or joined of two", () => {
		const range = chapter.createRange();
		for (const [startIndex, start] of positions.entries()) {
			for (const end of positions.slice(startIndex)) {
				range.setStart(...start);
				range.setEnd(...end);
				// Setting an end that lies before the start moves the start there too. A changed
				// start therefore marks a pair in reverse order.
				if (range.startContainer !== start[0] || range.startOffset !== start[1]) {
					continue; // An element's end comes before it in this list, and after it in the document.
				}
				// This has to become text before the range is used again for the single positions
				// below.
				const whole = build(range).toString();
				const [startCfi, endCfi] = [start, end].map((position) => {
					range.setStart(...position);
					range.collapse(true);
					return new EpubCfiSelector(build(range).getEpubCfiRootNode());
				}) as [EpubCfiSelector, EpubCfiSelector];
				const joined = startCfi.createRangeSelectorTo(endCfi)?.getValue() ?? "";
				for (const cfi of [whole, joined]) {
					const { target } = resolve(cfi, opf, chapter, chapter);
					const resolved = target.createDomRange();
					const texts = resolved && [
						textUpTo(resolved.startContainer, resolved.startOffset),
						textUpTo(resolved.endContainer, resolved.endOffset),
					];
					// The CFI is given as the message, since a failure among so many pairs could
					// not be located otherwise.
					expect(texts, cfi).toEqual([textUpTo(...start), textUpTo(...end)]);
					expect([target.getResolverErrors(), target.hasErrors()], cfi).toEqual([[], false]);
				}
			}
		}
	});
});

describe("EpubCfiBuilder", () => {
	const body = chapter.querySelector("body") as Element;
	const [first, empty] = Array.from(chapter.querySelectorAll("p")) as unknown as [Element, Element];
	// In the first paragraph, b is step 2, i is step 4, and all text behind them is step 5. Offset
	// 1 lies between "c" and "d" and becomes character 1 of step 1. Offset 1.5 in "gh" is rounded
	// up to 2. The paragraph's end is step 6, one past its last element, and an empty paragraph
	// gives step 0.
	const cases: [node: Node, offset: number, cfi: string][] = [
		[first, 1, "/4[b]/2/1:1"],
		[first, 2, "/4[b]/2/2"],
		[first.childNodes[4] as Node, 1.5, "/4[b]/2/5:2"],
		[first, first.childNodes.length, "/4[b]/2/6"],
		[empty, 0, "/4[b]/4/0"],
		[body, 0, "/4[b]/1:0"],
	];
	it.each(cases)("writes the position %s %d", (node, offset, cfi) => {
		const builder = new EpubCfiBuilder();
		builder.appendTerminalDomPosition(node, offset);
		// The path is built from its end here: the position comes first, then the way through the
		// spine is put before it, together with the "!".
		builder.prependLocalPathTo(secondRef);
		expect(builder.toString()).toBe(`epubcfi(/6/4[r2]!${cfi})`);
	});

	it("refuses to go on behind a range, and text without an element", () => {
		// The parsed CFI already splits into a start and an end path, so there is no single end
		// left to append to.
		const builder = new EpubCfiBuilder(EpubCfiParser.parse("epubcfi(/4,/2,/4)"));
		for (const append of [
			() => builder.appendLocalPathTo(body),
			() => builder.appendTerminalDomPosition(body, 0),
			() => builder.appendTerminalIndirection(),
		]) {
			expect(append).toThrow("[lumestra.core.selector.epubcfi] RANGE_PATHS_ALREADY_SET :: ");
		}
		expect(() => new EpubCfiBuilder().appendTerminalDomPosition(new Text("a"), 0)).toThrow(
			"CONTAINER_NOT_ATTACHED_TO_DOCUMENT",
		);
	});
});

describe("EpubCfiResolver", () => {
	// The body has four child elements and no text between them, so the steps 2, 4, 6 and 8 stand
	// for the child offsets 0 to 3.
	const page = parseXml(
		`<html><head/><body><p id="a">ab</p><p>cd<b/>ef</p><img id="i"/><p id="c"/></body></html>`,
	);
	const describePlace = (container: Node | undefined, offset: number | undefined) =>
		`${container?.nodeName}${container?.nodeType === 3 ? `(${container.nodeValue})` : ""} ${offset}`;

	// Step 10 is one past the last element and still valid, while 12 is out of bounds and held at
	// the same place, body 4. An ID outweighs a step that disagrees: /4/2[c] leads to the
	// paragraph c at body 3. An ID that exists nowhere leaves the step in force and is reported.
	// The last case is "unnamed" because its paragraph has an ID that the CFI does not mention.
	const cases: [cfi: string, place: string, problems: string][] = [
		["/4/4/3:1", "#text(ef) 1", ""],
		["/4/4/3:2", "#text(ef) 2", ""],
		["/4/4/3:5", "#text(ef) 2", "characters"],
		["/4/10", "body 4", ""],
		["/4/12", "body 4", "STEP_VALUE_OUT_OF_BOUNDS steps"],
		["/4/0", "body 0", ""],
		["/4/8[c]/1", "p 0", ""],
		["/4/4/7:1", "p 3", "STEP_VALUE_OUT_OF_BOUNDS steps"],
		["/4/2[c]", "body 3", "repaired"],
		["/4/20[a]", "body 0", "STEP_VALUE_OUT_OF_BOUNDS steps repaired"],
		["/4/20/2[a]", "body 0", "STEP_VALUE_OUT_OF_BOUNDS repaired"],
		["/4/2[none]", "body 0", "XML_ID_ASSERTION_FAILED"],
		["/4/2", "body 0", "unnamed"],
	];
	it.each(cases)("finds %s at %s %s", (cfi, place, problems) => {
		const { target } = resolve(`epubcfi(/6/2[r1]!${cfi})`, opf, page);
		const { parentPath } = target;
		expect(describePlace(parentPath?.container, parentPath?.offset)).toBe(place);
		// The order of this list is the order of the words in the expected texts: error types
		// first, then the flags that are set.
		const found = [
			...target.getResolverErrors().map(({ type }) => type),
			!target.isEveryStepResolved() && "steps",
			target.isSomeCharacterOffsetOutOfBounds() && "characters",
			target.isRepairedWithXmlIdAssertions() && "repaired",
			target.isMissingXmlIdAssertions() && "unnamed",
		];
		expect(found.filter(Boolean).join(" ")).toBe(problems);
	});

	it("does not take a manifest item for a spine item of the same name", () => {
		// The ID i1 exists, but in the manifest. Following it would leave the spine, so the step's
		// own item is kept and the ID is reported as failed.
		const { target, asked } = resolve("epubcfi(/6/2[i1]!/4)", opf);
		expect(asked).toEqual([firstRef]);
		expect(target.getResolverErrors()).toMatchObject([
			{ type: "XML_ID_ASSERTION_FAILED", documentUrl: "doc0" },
		]);
	});

	it("asks for both documents of a range over two chapters", () => {
		const { target, asked } = resolve("epubcfi(/6,/2!/4/2/1:1,/4!/4/2/1:1)", opf, page, chapter);
		// The package document leads to the first item, the first chapter to the item of the
		// range's end, and the second chapter to nothing more.
		expect(asked).toEqual([firstRef, secondRef, null]);
		expect([target.isOwnedBySingleDocument(), target.isDomRange()]).toEqual([false, false]);
		// A DOM range cannot span two documents, so what remains is a collapsed one at the start.
		const range = target.createDomRange();
		expect([range?.collapsed, describePlace(range?.startContainer, range?.startOffset)]).toEqual([
			true,
			"#text(ab) 1",
		]);
	});

	it("reads the offsets of pictures and the side of a break", () => {
		// Step 6 is the image. The offset text goes directly behind it, and one with two commas
		// turns the path into a range with two ends.
		const read = (offset: string) => resolve(`epubcfi(/6/2!/4/6[i]${offset})`, opf, page).target;
		expect(read("@10:20").getSpatialOffsets()).toEqual({ start: { x: 10, y: 20 }, end: null });
		expect(read("~3@10:20").getTemporalOffsets()).toEqual({ start: { seconds: 3 }, end: null });
		expect(read(":1").getElementCharacterOffsets()).toEqual({ start: { characterOffset: 1 }, end: null });
		expect(read(",@1:1,@2:2").getSpatialOffsets()).toEqual({ start: { x: 1, y: 1 }, end: { x: 2, y: 2 } });
		expect(read("").getTargetElement()?.id).toBe("i");
		expect([read(":1[;s=b]").getSideBias(), read(":1[;s=a]").getSideBias(), read("").getSideBias()]).toEqual([
			"BEFORE",
			"AFTER",
			null,
		]);
	});

	it("gives up what cannot be reached, and says so", () => {
		const { target, resolver } = resolve("epubcfi(/6/2!/4)", opf);
		// A loose element is not the document that the CFI leads into. The resolver records the
		// failed passage and stops, so there is nothing left to skip either.
		expect(resolver.continueResolving(document.createElement("p"), "loose")).toBeNull();
		expect(target.indirectionErrors).toEqual([
			{ from: null, fromPath: "doc0", target: null, targetPath: "loose" },
		]);
		expect(resolver.skipNextIndirection()).toBeNull();
		expect([target.isTargetingOpfDocument(), target.hasErrors(), target.createDomRange()]).toEqual([
			true,
			true,
			null,
		]);

		// Step 0 lies before the first item and names no element, so no document can be asked for.
		const nowhere = resolve("epubcfi(/6/0!/4)", opf);
		expect(nowhere.asked).toEqual([null]);
		expect(nowhere.target.indirectionErrors).toHaveLength(1);
		expect(resolve("no cfi", opf).target.hasErrors()).toBe(true);
	});
});
