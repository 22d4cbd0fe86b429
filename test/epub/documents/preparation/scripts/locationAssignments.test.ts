/*
 * Checks a rewrite of script text: where a script assigns to the hash or href of the document's
 * location, the location gets wrapped in a call, while comparisons and lookalike names stay as
 * they are.
 */
import { expect, it } from "vitest";
import { redirectLocationAssignments } from "../../../../../src/epub/documents/preparation/scripts/locationAssignments.ts";

it.each([
	["location.hash='a'", "lumestraLocation(location).hash='a'"],
	["if (x) window.location.href = y;", "if (x) lumestraLocation(window.location).href = y;"],
	["a=>document . location.hash = a", "a=>lumestraLocation(document . location).hash = a"],
	["location.hash == 'a' || location.href=== b", null],
	["book.location.hash = 1; myLocation.hash = 2; mylocation.hash = 3", null],
	["class A { #location = {}; go() { this.#location.hash = délocation.hash = 1 } }", null],
	["location.hashes = location.hash + 1", null],
])("lets scripts change the part that is shown: %s", (script, redirected) => {
	// A null in the table means that the script must come back unchanged.
	expect(redirectLocationAssignments(script)).toBe(redirected ?? script);
});
