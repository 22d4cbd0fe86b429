/*
 * Checks which renderer selectRenderer takes out of a list. Each table row gives names, areas and
 * rule results, which become FakeRenderers with responsive rules. All rows are judged against the
 * same facts, and the winner's name is compared, with undefined for no winner.
 */
import { expect, it } from "vitest";
import { toResponsiveViewRule } from "../../../../src/engine/view/runtime/ResponsiveViewRule.ts";
import { selectRenderer } from "../../../../src/engine/view/runtime/rendererSelection.ts";
import { FakeRenderer } from "../../../support/FakeRenderer.ts";

const facts = {
	allFixedLayout: false,
	pageAspectRatio: 0.7,
	readerViewDimensions: { width: 600, height: 800 },
};

it.each<[string, [name: string, area: number, matches?: boolean][], string | undefined]>([
	[
		"the largest area wins",
		[
			["a", 1, true],
			["b", 3, true],
			["c", 2, true],
		],
		"b",
	],
	[
		"the first wins a tie",
		[
			["a", 2, true],
			["b", 2, true],
		],
		"a",
	],
	[
		"a matching rule goes before a larger area",
		[
			["a", 9],
			["b", 1, true],
		],
		"b",
	],
	[
		"without a match those without a rule are taken",
		[
			["a", 9, false],
			["b", 1],
		],
		"b",
	],
	[
		"so are they when no match gives an area",
		[
			["a", Number.NaN, true],
			["b", 0],
		],
		"b",
	],
	["a rule that does not match keeps its renderer out", [["a", 9, false]], undefined],
])("%s", (_, renderers, expected) => {
	// A row without a third value passes null, so its renderer has no rule at all, which is not
	// the same as a rule that answers false.
	const added = renderers.map(([name, area, matches]) => ({
		renderer: new FakeRenderer({ area, name }),
		rule: toResponsiveViewRule(matches === undefined ? null : () => matches),
	}));
	expect(selectRenderer(added, facts)?.getName()).toBe(expected);
});
