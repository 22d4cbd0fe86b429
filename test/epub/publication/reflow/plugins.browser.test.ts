/*
 * Checks two parts of the page cutter without laying out a page: whether a parsed selector matches
 * an element, and which penalty a ratio of white space gets from a list of stops.
 */
import { expect, it } from "vitest";
import { parseSelector } from "../../../../src/epub/publication/reflow/plugins/simpleSelector.ts";
import { VerticalWhitespacePenalizerPlugin } from "../../../../src/epub/publication/reflow/plugins/VerticalWhitespacePenalizerPlugin.ts";

it.each([
	["li", "<li>", true],
	["h1, h2", "<h2>", true],
	["a[href]", '<a href="">', true],
	["a[href]", "<a>", false],
	["[epub:type=bridgehead]", '<p epub:type="bridgehead">', true],
	['[epub:type="bridgehead"]', '<p epub:type="other">', false],
	["p.a.b", '<p class="b c a">', true],
	["p.a.b", '<p class="a">', false],
	["img[src=a.png]", '<img src="a.png">', true],
	["", "<p>", false],
])("the selector %s, asked about %s, answers %s", (selector, html, isMatching) => {
	const element = new DOMParser().parseFromString(html, "text/html").body.firstElementChild;
	// A missing element gives null here, which fails either expected answer.
	expect(element && parseSelector(selector)(element)).toBe(isMatching);
});

it("prices white space along the lines between the given stops", () => {
	const price = (stops: [ratio: number, penalty: number][], ratio: number) =>
		new VerticalWhitespacePenalizerPlugin({
			stops: stops.map(([whitespaceRatio, penalty]) => ({ whitespaceRatio, penalty })),
		}).getWhitespacePenalty(ratio);
	const defaults: [number, number][] = [
		[1, 1000],
		[0.2, 100],
	];
	// The line starts from 0 at ratio 0, so 0.1 costs half of 100. Halfway between the stops, 0.6
	// costs 550.
	expect([0, 0.1, 0.2, 0.6, 1].map((ratio) => price(defaults, ratio))).toEqual([0, 50, 100, 550, 1000]);
	// A single stop extends the line from zero: 0.75 / 0.5 * 100 = 150.
	expect(price([[0.5, 100]], 0.75)).toBe(150);
	expect(price([[0, 70]], 0.3)).toBe(70);
	// Past the last stop its slope continues: 30 + (0.8 - 0.4) * 100 = 70, give or take rounding.
	expect(
		price(
			[
				[0.2, 10],
				[0.4, 30],
			],
			0.8,
		),
	).toBeCloseTo(70);
});
