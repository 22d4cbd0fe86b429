/*
 * Checks without a browser view what the renderers derive from their options: merged values,
 * generated names and the area that pages cover. The last test covers the type check when a
 * runtime is handed back for destruction.
 */
import { expect, it } from "vitest";
import type { RendererRuntime } from "../../src/engine/view/rendererTypes.ts";
import { FlipBookRenderer } from "../../src/renderers/flipbook/FlipBookRenderer.ts";
import { SingleDocumentScrollRenderer } from "../../src/renderers/scroll/SingleDocumentScrollRenderer.ts";
import { StackRenderer } from "../../src/renderers/stack/StackRenderer.ts";
import { SinglePageSwipeRenderer } from "../../src/renderers/swipe/SinglePageSwipeRenderer.ts";
import { SpreadSwipeRenderer } from "../../src/renderers/swipe/SpreadSwipeRenderer.ts";

it("an option given as undefined goes back to its default, and the others stay", () => {
	const renderer = new StackRenderer({ name: "pile", perspectiveFactor: 3, rubberBandElasticity: 0.5 });
	// The key is present with the value undefined. A plain object spread would store undefined
	// instead of bringing back 2.
	renderer.setOptions({ perspectiveFactor: undefined });
	expect(renderer.getOptions()).toMatchObject({
		name: "pile",
		perspectiveFactor: 2,
		rubberBandElasticity: 0.5,
	});
});

it("renderers without a name get different ones", () => {
	// Two classes are used, so the numbering must not repeat between them.
	const names = [new StackRenderer(), new SingleDocumentScrollRenderer()].map((renderer) =>
		renderer.getName(),
	);
	expect(names[0]).toMatch(/^renderer_\d+$/);
	expect(names[1]).not.toBe(names[0]);
});

it.each([
	["a page of the preferred shape", new SinglePageSwipeRenderer(), false, 500 * 1000],
	["the whole view", new SinglePageSwipeRenderer({ ignoreAspectRatio: true }), false, 1001 * 1000],
	["a fixed page", new SinglePageSwipeRenderer({ ignoreAspectRatio: true }), true, 500 * 1000],
	["one page of a spread", new SpreadSwipeRenderer({ ignoreAspectRatio: true }), false, 500 * 1000],
	["an open book", new FlipBookRenderer(), false, 1000 * 1000],
	[
		"a column",
		new SingleDocumentScrollRenderer({ maxWidth: { value: 300, unit: "CSS_PIXELS" } }),
		false,
		300 * 600,
	],
])("the visible area is that of %s", (_, renderer, allFixedLayout, area) => {
	// At ratio 0.5 a page 1000 high is 500 wide, and an open book takes two, 1000. The odd width
	// shows the rounding: half of 1001 counts as 500. The column of 300 is 600 high. A fixed page
	// keeps its shape even with ignoreAspectRatio.
	expect(renderer.getVisiblePagesArea({ width: 1001, height: 1000 }, 0.5, allFixedLayout)).toBe(area);
});

it("a renderer refuses to destroy a runtime of another kind", () => {
	expect(() => new FlipBookRenderer().destroyRuntime({} as RendererRuntime)).toThrow(
		"[lumestra.readingsystem.renderer] RUNTIME_INSTANCE_TYPE_MISMATCH :: Expected a FlipBookRendererRuntime",
	);
});
