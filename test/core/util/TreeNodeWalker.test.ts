/*
 * Checks the walk through a forest in document order, the jump to a given node and the two ways of
 * finding children: a function given to the walker, or the node's own getChildren.
 */
import { expect, it } from "vitest";
import { TreeNodeWalker } from "../../../src/core/util/TreeNodeWalker.ts";

const tree: Record<string, string[]> = { root: ["A", "B"], A: ["A1"], A1: ["A11"], second: ["C"] };
const createWalker = () => new TreeNodeWalker(["root", "second"], (name) => tree[name] ?? []);

it("meets each node before its children, then fails", () => {
	const walker = createWalker();
	const met: string[] = [];
	while (walker.hasNext()) {
		met.push(walker.next());
	}
	expect(met).toEqual(["root", "A", "A1", "A11", "B", "second", "C"]);
	expect(() => walker.next()).toThrow(/^TREE_NODE_WALKER_ALREADY_AT_END$/);
	expect(new TreeNodeWalker([]).hasNext()).toBe(false);
});

it("advances to a node, or to the end", () => {
	const walker = createWalker();
	walker.advanceToNode("B");
	expect(walker.next()).toBe("B");
	// A lies before B and has been passed. The search only goes forward, so it runs to the end.
	walker.advanceToNode("A");
	expect(walker.hasNext()).toBe(false);
});

it("asks nodes for their children when it has no function for them", () => {
	const leaf = { getChildren: () => [] };
	// No second argument, so the walker relies on getChildren.
	const walker = new TreeNodeWalker<object>([{ getChildren: () => [leaf] }]);
	walker.next();
	expect(walker.next()).toBe(leaf);
});
