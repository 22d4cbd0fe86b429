/*
 * Checks that self-closing tags become pairs of start and end tags, while void elements, comments
 * and other markup that only looks like a tag stay untouched.
 */
import { expect, it } from "vitest";
import { repairSelfClosingTags } from "../../../src/core/xml/repairSelfClosingTags.ts";

// "<!-->" and "<!--->" are complete comments, so the tag behind them is repaired.
it.each([
	["<div/>text", "<div></div>text"],
	["<DIV class=x/><a\n/>", "<DIV class=x></DIV><a\n></a>"],
	["a<p title='/>'/>b<i/>c", "a<p title='/>'></p>b<i></i>c"],
	["<!--><i/>", "<!--><i></i>"],
	["<!---><i/>", "<!---><i></i>"],
	["<!--!><i/>--!><i/>", "<!--!><i/>--!><i></i>"],
	["</><i/></p a='<i/>'><i/>", "</><i></i></p a='<i/>'><i></i>"],
	["1 < 2<i/>", "1 < 2<i></i>"],
])("repairs %j to %j", (text, repaired) => {
	expect(repairSelfClosingTags(text)).toBe(repaired);
});

it.each([
	["<br/><IMG src='a/'/><br\r\n/>"],
	["<p/ >"],
	["<!-- <div/> --><![CDATA[<div/>]]><?pi <div/> ?><!DOCTYPE <div/>"],
	["<!-- <i/>"],
	["<![CDATA[ <i/> ]>"],
	["<i a='/>"],
	["<"],
])("leaves %j alone", (text) => {
	expect(repairSelfClosingTags(text)).toBe(text);
});

it("reads long runs of unfinished markup in the test's time", () => {
	for (const part of ["<a ", "<!--", "<a '", "<i/>", "--!"]) {
		// Run once inside an open comment and once bare. A scan that searched to the end again
		// from every part would take quadratic time here.
		repairSelfClosingTags(`<!--${part.repeat(200_000)}`);
		repairSelfClosingTags(part.repeat(200_000));
	}
});
