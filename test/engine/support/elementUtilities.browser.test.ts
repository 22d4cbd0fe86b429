/*
 * Checks on a real element that camel-case and dashed names are both applied, that unknown names
 * and the method name setProperty are skipped, and that keys missing from a new style are listed.
 */
import { expect, it } from "vitest";
import { applyStyles, getMissingKeys } from "../../../src/engine/support/elementUtilities.ts";

it("styles an element with what the platform knows, and finds what a new style leaves out", () => {
	const element = document.createElement("div");
	const style = { backgroundColor: "red", "pointer-events": "none", setProperty: "x", unknown: "1" };
	applyStyles(element, style);
	expect(element.outerHTML).toBe('<div style="background-color: red; pointer-events: none;"></div>');
	expect(getMissingKeys({ unknown: "2", toString: "own" }, style)).toEqual([
		"backgroundColor",
		"pointer-events",
		"setProperty",
	]);
});
