/*
 * Compares childIndexOf with real positions in a list of 300 nodes, jumping between indices and
 * changing the list in between.
 */
import { expect, it } from "vitest";
import { childIndexOf } from "../../../src/core/dom/childIndexOf.ts";

it("counts the siblings before a node, in any order and while they change", () => {
	const parent = document.createElement("div");
	const children = Array.from({ length: 300 }, () => document.createElement("p"));
	parent.append(...children);
	const check = () => {
		const nodes = Array.from(parent.childNodes);
		for (const index of [0, 120, 121, 299, 60, 59, 200]) {
			// After a removal index 299 is empty, so both sides of the comparison are undefined.
			const node = nodes[index];
			expect(node && childIndexOf(node)).toBe(node && index);
		}
	};
	check();
	children[10]?.remove();
	check();
	parent.prepend("text");
	check();
	children[200]?.remove();
	check();
	expect(childIndexOf(parent)).toBe(0);
});
