/*
 * Times the repair of self-closing tags in an old XHTML chapter, alone and as part of XhtmlParser.
 * The browser's HTML parser reads the same text as a yardstick, so the limit follows the speed of
 * the machine.
 */
import { Logger } from "../src/core/logging/Logger.ts";
import { repairSelfClosingTags } from "../src/core/xml/repairSelfClosingTags.ts";
import { XhtmlParser } from "../src/core/xml/XhtmlParser.ts";
import { type Benchmark, fastest, results } from "./measure.ts";
import { createParagraphs } from "./texts.ts";

/** As EPUB 2 books have them: not well-formed without the doctype's entities. */
function createOldChapter(length: number): string {
	const paragraphs = createParagraphs(length).map(
		(text, index) => `<p class="indent"><a id="p${index}"/>${text.replace(" ", "&nbsp;")}<br/></p>`,
	);
	return `<?xml version="1.0" encoding="utf-8"?>
		<!DOCTYPE html PUBLIC "-//W3C//DTD XHTML 1.1//EN" "http://www.w3.org/TR/xhtml11/DTD/xhtml11.dtd">
		<html xmlns="http://www.w3.org/1999/xhtml"><head><title/></head><body>${paragraphs.join("\n")}</body></html>`;
}

const measureRepair = (text: string) => fastest(() => results.push(repairSelfClosingTags(text).length), 20);

export const benchmarks: Benchmark[] = [
	{
		name: "XHTML: an EPUB 2 chapter of 1 MB",
		async run() {
			// Silences the logger, so that writing messages doesn't count in the times.
			Logger.setLogger({ logError() {}, logInfo() {}, logWarning() {} });
			const text = createOldChapter(1_000_000);
			const parse = await fastest(() =>
				results.push(new DOMParser().parseFromString(text, "text/html").body.childNodes.length),
			);
			const yardstick = { name: "parse as HTML", value: parse };
			const repair = await measureRepair(text);
			const whole = await fastest(() =>
				results.push(new XhtmlParser(text, "chapter.xhtml", false).isHtmlDocument()),
			);
			// Repair may take half as long as the HTML parse: 5 ms if that takes 10. In the last
			// figure, linear work would give about 2 and quadratic work about 4, so 2.5 tells them
			// apart.
			return [
				{ of: "repair", value: repair, unit: "ms", limit: parse / 2, yardstick },
				{ of: "failed parse, repair and parse", value: whole, unit: "ms", yardstick },
				{
					of: "repair of twice the text",
					value: (await measureRepair(createOldChapter(2_000_000))) / repair,
					unit: "times",
					limit: 2.5,
				},
			];
		},
	},
];
