/*
 * Tests plain-object copies of XML nodes. One kind carries attributes and children downwards, the
 * other describes an event's target and carries its ancestors upwards. Type checks have to tell
 * the two apart.
 */
import { expect, it, vi } from "vitest";
import { EngineEventTargetNodeUtils } from "../../../src/core/dom/EngineEventTargetNodeUtils.ts";
import { NodeDataUtils } from "../../../src/core/dom/NodeDataUtils.ts";

const xml = `<x:a xmlns:x="urn:x" x:src="1" x:id="2">one<!-- no --><b><c/></b></x:a>`;

function parse(text: string): Element {
	return new DOMParser().parseFromString(text, "application/xml").documentElement;
}

it("copies an element with its elements and texts", () => {
	const element = parse(xml);
	const copy = NodeDataUtils.createXmlElementNodeData(element, true);
	expect(copy).toMatchObject({ namespaceURI: "urn:x", nodeName: "a", nodeType: 1, prefix: "x" });
	// The node name loses its prefix, and x:src is left out although x:id is copied.
	expect(copy.attributes.map(({ prefix, localName, value }) => [prefix, localName, value])).toEqual([
		["xmlns", "x", "urn:x"],
		["x", "id", "2"],
	]);
	// The XML comment is skipped, so the text and the element become neighbours.
	expect(copy.childNodes).toMatchObject([
		{ nodeType: 3, data: "one" },
		{ nodeName: "b", childNodes: [{ nodeName: "c", childNodes: [] }] },
	]);
	expect(NodeDataUtils.createXmlElementNodeData(element).childNodes).toEqual([]);
});

it("leaves out very long values with a warning", () => {
	const warn = vi.spyOn(console, "warn").mockImplementation(() => {});
	// One value is a single character over the limit of 10,000 and the other exactly on it. Only
	// the first may be skipped.
	const element = parse(`<x:a xmlns:x="urn:x" x:b="${"b".repeat(10_001)}" c="${"c".repeat(10_000)}"/>`);
	const names = NodeDataUtils.createXmlElementAttributeData(element).map(({ localName }) => localName);
	expect(names).toEqual(["x", "c"]);
	expect(warn.mock.calls).toEqual([
		['Skipped attribute "x:b" on <x:a>. The value exceeded the maximum length.'],
	]);
	warn.mockRestore();
});

it("copies an event's target with its ancestors, and tells the two kinds of copies apart", () => {
	const element = parse(xml);
	const target = EngineEventTargetNodeUtils.createEventTargetXmlElementNodeData(element.querySelector("c"));
	expect(target).toMatchObject({
		nodeName: "c",
		parent: { nodeName: "b", parent: { nodeName: "a", parent: null } },
	});
	// The first child is a text node, which gives null rather than the copy of its parent.
	expect(EngineEventTargetNodeUtils.createEventTargetXmlElementNodeData(element.firstChild)).toBeNull();

	const copy = NodeDataUtils.createXmlElementNodeData(element, true);
	const isTarget = EngineEventTargetNodeUtils.isEventTargetXmlElementNodeData;
	expect([isTarget(target), isTarget(copy)]).toEqual([true, false]);
	// The checks are handed over as bare functions, so they must work without "this".
	expect([target, copy].map(NodeDataUtils.isXmlElementNodeData)).toEqual([false, true]);
	expect([copy.childNodes[0], copy, null].map(NodeDataUtils.isTextNodeData)).toEqual([true, false, false]);
});
