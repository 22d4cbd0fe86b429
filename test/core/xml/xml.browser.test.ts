import { afterEach, beforeEach, describe, expect, it } from "vitest";
import { XmlNamespace } from "../../../src/core/dom/XmlNamespace.ts";
import { type ILogger, Logger } from "../../../src/core/logging/Logger.ts";
import { isWebKit } from "../../../src/core/platform/isWebKit.ts";
import { DomParser } from "../../../src/core/xml/DomParser.ts";
import { XhtmlParser } from "../../../src/core/xml/XhtmlParser.ts";
import { XmlSerializer } from "../../../src/core/xml/XmlSerializer.ts";

const xhtml = (body: string) => `<html xmlns="${XmlNamespace.HTML}"><body>${body}</body></html>`;

describe("DomParser", () => {
	it.each([
		["parseXmlString", "<a><b></a>"],
		["parseXmlString", ""],
		["parseXmlString", "plain text"],
		["parseXmlString", `<svg xmlns="${XmlNamespace.SVG}"><g></svg>`],
		["parseXhtmlString", xhtml("<p>&nbsp;</p>")],
		["parseXhtmlString", xhtml("<p>")],
	] as const)("%s reports the error of %j", (method, text) => {
		expect(() => new DomParser()[method](text, "OPS/a.xml")).toThrow(
			/^\[lumestra\.core\.xml\] DOM_PARSE_ERROR :: "OPS\/a\.xml": ./,
		);
	});

	it("parses what is well-formed", () => {
		expect(new DomParser().parseXmlString("<a><b/></a>", "").documentElement.localName).toBe("a");
		expect(new DomParser().parseHtmlString('<p>a<?b c="d"?>', "").body.innerHTML).toBe(
			'<p>a<!--?b c="d"?--></p>',
		);
	});

	it("reads no endless rows of comments, but all of the text around them", () => {
		const parse = (content: string) => new DomParser().parseXhtmlString(xhtml(`<p>${content}</p>`), "").body;
		const honest = "a<!--<b>--> <![CDATA[<i>&]]>".repeat(900);
		expect(parse(honest).firstElementChild?.childNodes.length).toBe(3600);
		for (const content of [honest.repeat(3), `${honest}${"<?b c?>".repeat(300)}`]) {
			expect(parse(content).firstElementChild?.childNodes.length).toBe(1);
			expect(parse(content).textContent).toBe("a <i>&".repeat(content.split("CDATA").length - 1));
		}
		const inHtml = new DomParser().parseHtmlString("a</ b>".repeat(9000), "").body;
		expect(inHtml.childNodes.length).toBe(4001);
		const entity = `<!DOCTYPE html [<!ENTITY a "a&#60;!--b-->">]>${xhtml("&a;".repeat(9000))}`;
		expect(() => new DomParser().parseXhtmlString(entity, "")).toThrow();
	});

	it("reads formulas by the thousand, but nothing that a few lines make costly for each element", () => {
		const parse = (type: string, text: string) => new DomParser().parseXmlString(`${type}<a>${text}</a>`, "");
		const formulas = '<m xmlns="m" xmlns:a="a" a:b=">"><i/></m><!--</a>-->'.repeat(900);
		expect(
			parse('<!DOCTYPE a [<!ENTITY e "&#38;#38;">]>', `&e;${formulas}`).querySelectorAll("i").length,
		).toBe(900);
		const namespaces = Array.from({ length: 150 }, (_, index) => ` xmlns:a${index}="a"`).join("");
		const elements = "<i/>".repeat(15_000);
		for (const [type, text] of [
			["", `<b${namespaces}>${elements}</b>`],
			["", `${'<b xmlns="b" c="/>">'.repeat(150)}${elements}${"</b>".repeat(150)}`],
			[`<!DOCTYPE a [<!ENTITY f "&e;&e;"><!ENTITY e "${elements}">]>`, "&f;".repeat(20)],
			[
				`<!DOCTYPE a [${Array.from({ length: 20_000 }, (_, i) => `<!ENTITY e${i} "&e${i + 1};">`).join("")}]>`,
				"&e0;",
			],
			[`<!DOCTYPE a [<!ATTLIST i b CDATA "${"b".repeat(10_000)}">]>`, elements],
		] as const) {
			expect(() => parse(type, text)).toThrow("Too many namespaces");
		}
	});

	it("reads elements without an end as browsers do, but only as many as they can bear", () => {
		const parse = (text: string) => new DomParser().parseHtmlString(text, "").documentElement;
		const soup = `<!DOCTYPE html><title>t</title>${"<p><font size=2>a &amp; b<i>c \u{1f600}".repeat(4000)}`;
		expect(parse(soup).outerHTML).toBe(
			new DOMParser().parseFromString(soup, "text/html").documentElement.outerHTML,
		);
		const anchors = '<p><a id="a"/>a</p>'.repeat(6000);
		expect(parse(anchors).textContent).toBe("a".repeat(6000));
		expect(parse(`<p>a</p><p ${"b ".repeat(600_000)}>b`).textContent).toBe("a");
		// End tags in attributes end nothing.
		for (const start of ["", "<template>"]) {
			const endless = Array.from(
				{ length: 1000 },
				(_, index) => `<p><font title="</font>" color="${index}">a`,
			);
			expect(parse(start + endless.join("")).querySelectorAll("font").length).toBeLessThan(20_000);
		}
		expect(parse(`${'<b title="</b>">a'.repeat(90_000)}`).textContent?.length).toBeLessThan(15_000);
	});

	it("reads long texts, but not those that thousands of lost tags part", () => {
		const parse = (text: string) =>
			new DomParser().parseHtmlString(text, "").documentElement.textContent ?? "";
		const letters = "a".repeat(500);
		expect(parse(`<p>${letters.repeat(1000)}</p>${"<p>a</p>".repeat(1000)}`)).toHaveLength(501_000);
		expect(parse(`<p>${`${letters}</q>`.repeat(300)}`)).toHaveLength(150_000);
		// WebKit writes long texts into several nodes, and never copies much.
		const most = isWebKit() ? 2_000_000 : 1_000_000;
		for (const [start, lost] of [
			["<p>", "</q>"],
			["<table>", "<tr>"],
		] as const) {
			expect(parse(start + (letters + lost).repeat(4000)).length).toBeLessThanOrEqual(most);
		}
	});

	it("lifts what is nested too deeply for a layout", () => {
		const parse = (depth: number, inner: string) =>
			new DomParser().parseXhtmlString(xhtml(`${"<i>a".repeat(depth)}${inner}${"b</i>".repeat(depth)}`), "");
		// Root and body take two levels.
		const allowed = parse(253, "<p>c</p>");
		expect(allowed.querySelector("p")?.parentElement?.childNodes).toHaveLength(3);
		expect(parse(252, "<p><b>c</b></p><p>d</p>").body.textContent).toContain("cd");
		const lifted = parse(3000, "<p>c</p><!--d-->");
		const paragraph = lifted.querySelector("p") as Element;
		expect(lifted.body.textContent).toBe(`${"a".repeat(3000)}c${"b".repeat(3000)}`);
		expect(paragraph.textContent).toBe("c");
		expect(paragraph.nextSibling?.nodeType).toBe(Node.COMMENT_NODE);
		expect(lifted.evaluate("count(//*[count(ancestor::*) > 255])", lifted).numberValue).toBe(0);
		expect(lifted.evaluate("count(//*)", lifted).numberValue).toBe(256);
		// Few may lie deep.
		const crowded = parse(200, "<b>c</b>".repeat(20_000));
		expect(crowded.querySelectorAll("i").length).toBeLessThan(120);
		expect(crowded.querySelectorAll("b")).toHaveLength(20_000);
	});
});

describe("XhtmlParser", () => {
	let log: string[];
	const previous = Logger.getInstance();

	beforeEach(() => {
		log = [];
		const write = (level: string) => (value: unknown) =>
			log.push(`${level} ${value}`.split("\n", 1)[0] ?? "");
		const logger: ILogger = {
			logError: write("error"),
			logInfo: write("info"),
			logWarning: write("warning"),
		};
		Logger.setLogger(logger);
	});

	afterEach(() => Logger.setLogger(previous));

	it("reads XHTML and replaces an older document type", () => {
		const header = '<?xml version="1.0" encoding="UTF-8"?>';
		const doctype = '<!DOCTYPE html PUBLIC "-//W3C//DTD XHTML 1.1//EN" "http://www.w3.org/TR/xhtml11.dtd">';
		const parser = new XhtmlParser(`${header}\n${doctype}\n${xhtml("<p/>a")}`, "a", false);
		expect(parser.isXhtmlDocument()).toBe(true);
		expect(parser.getXmlHeader()).toBe(header);
		expect(parser.getDocument()?.doctype?.publicId).toBe("");
		const adding = `<!DOCTYPE html [<!ATTLIST p a CDATA "1">]>${xhtml("<p/>")}`;
		const paragraph = new XhtmlParser(adding, "a", false).getDocument()?.querySelector("p");
		expect(paragraph?.attributes.length).toBe(0);
		expect(log).toEqual([]);
	});

	it("reads no styles that would crash the browser", () => {
		const selector = `${":is(".repeat(20_000)}p${")".repeat(20_000)}`;
		const parser = new XhtmlParser(xhtml(`<style>${selector}{}</style>`), "a", false);
		expect(parser.getDocument()).toBeNull();
		const smileys = xhtml(`<p>${":( ".repeat(2000)}</p>`);
		expect(new XhtmlParser(smileys, "a", false).getDocument()).not.toBeNull();
	});

	it("takes a text that begins with the root as it is", () => {
		const parser = new XhtmlParser(xhtml("<!-- <?xml?><html -->"), "a", false);
		expect([parser.isXhtmlDocument(), parser.getXmlHeader()]).toEqual([true, ""]);
		expect(parser.getDocument()?.doctype).toBeNull();
	});

	it("repairs what is not well-formed and reads it as HTML", () => {
		const parser = new XhtmlParser(
			`<!DOCTYPE html>${xhtml("<p id='a'/>b&nbsp;<br\r\n/>c")}`,
			"x.html",
			false,
		);
		expect([parser.isXhtmlDocument(), parser.isHtmlDocument()]).toEqual([false, true]);
		expect(parser.getDocument()?.body.innerHTML).toBe('<p id="a"></p>b&nbsp;<br>c');
		expect(parser.getParserError()?.querySelector("parsererror")).not.toBeNull();
		expect(log).toEqual([
			expect.stringMatching(/^warning \[lumestra\.core\.xml\] DOM_PARSE_ERROR :: "x\.html": /),
			'warning [lumestra.core.xml] INVALID_XHTML_DOCUMENT :: path="x.html"',
			"info Falling back to HTML parser for: x.html",
		]);
	});

	it.each(["", "<br>"])("counts the text as the page will: %s", (fault) => {
		const markup = xhtml(`${fault}<p>a&#13;\nb&#xd;&#10;c&#13;&#13;\nd</p>`);
		const document = new XhtmlParser(markup, "x", false).getDocument();
		expect(document?.querySelector("p")?.textContent).toBe("a\nb\nc\n\nd");
	});

	it("makes one line break of a closed one, and counts two elements as ever", () => {
		const markup = xhtml("<p>a<br></br>b&nbsp;</br>c</p>");
		const paragraph = new XhtmlParser(markup, "x", false).getDocument()?.querySelector("p");
		expect(Array.from(paragraph?.children ?? [], ({ localName }) => localName)).toEqual(["br", "span", "br"]);
	});

	it("keeps the text of sections that only XML knows", () => {
		const css = "<![CDATA[i > b {}]]>";
		const markup = xhtml(`<style>${css}</style><pre><![CDATA[if (a<b && b>c)]]></pre><p><![CDATA[>&nbsp;`);
		const body = new XhtmlParser(markup, "x", false).getDocument()?.body;
		expect(Array.from(body?.children ?? [], (element) => element.textContent)).toEqual([
			"i > b {}",
			"if (a<b && b>c)",
			"\u00a0",
		]);
	});

	it("leaves the body in its place where a title stands without a head", () => {
		const text = `<html xmlns="${XmlNamespace.HTML}"><title>a</title><link/><body><p>b</p></body></html>`;
		expect(new XhtmlParser(text, "x", false).isXhtmlDocument()).toBe(true);
	});

	it("reads another root as HTML, without repair", () => {
		const parser = new XhtmlParser("<p><i/>a</p>", "x", false);
		expect(parser.getDocument()?.querySelector("i")?.textContent).toBe("a");
		expect(parser.getParserError()).toBeNull();
		expect(log).toEqual(['warning [lumestra.core.xml] INVALID_XHTML_DOCUMENT :: path="x" rootTagName="p"']);
	});

	it.each([
		["behind a title without text, in HTML", "<html><head><title/></head><body><p>a</p>b</body></html>"],
		["in a second body", xhtml("<p>a</p></body><body><i/>b")],
		["without a body", `<html xmlns="${XmlNamespace.HTML}"><head/><p>a</p><p>b</p></html>`],
	])("loses no text %s", (_name, text) => {
		expect(new XhtmlParser(text, "x", false).getDocument()?.body.textContent).toBe("ab");
	});

	it("reads well-formed text as HTML when told to", () => {
		const parser = new XhtmlParser(xhtml("<p/>"), "x", true);
		expect([parser.isXhtmlDocument(), parser.isHtmlDocument()]).toEqual([false, true]);
	});

	it.each(["", '<!DOCTYPE HTML PUBLIC "-//W3C//DTD HTML 3.2//EN">'])(
		"ends a paragraph before a table, as the page does: %s",
		(doctype) => {
			const parser = new XhtmlParser(`${doctype}<html><p>a<table><tr><td>b</table>`, "x", true);
			expect(parser.getDocument()?.querySelector("table")?.parentElement?.localName).toBe("body");
		},
	);

	it("leaves no document when the HTML parser fails too", () => {
		const parser = new XhtmlParser("<parsererror>", "x", true);
		expect(parser.getDocument()).toBeNull();
		expect(parser.getParserError()).not.toBeNull();
		expect(log[1]).toBe('error [lumestra.core.xml] INVALID_HTML_DOCUMENT :: path="x"');
	});
});

describe("XmlSerializer", () => {
	const serialize = (node: Node | null) => new XmlSerializer().serializeXml(node ?? new Text("missing"));

	it("writes nodes of HTML documents as XML", () => {
		const document = new DomParser().parseHtmlString(
			'<!DOCTYPE html><p title="&quot;">a\'s &lt;<br><!--a--b--><!----><svg viewBox="0"><path/></svg>' +
				"<script>a<b;'x<\\/script>'</script>",
			"",
		);
		expect(serialize(document.body.firstElementChild)).toBe(
			'<P title="&quot;">a&apos;s &lt;<BR /><!--a- b--><!-- --><svg viewBox="0"><path></path></svg>' +
				"<SCRIPT>a<b;'x<\\/script>'</SCRIPT></P>",
		);
		expect(serialize(document)).toMatch(/^<!DOCTYPE html><HTML><HEAD><\/HEAD><BODY><P /);
		const script = document.createElement("script");
		script.text = "x</script>";
		expect(serialize(script)).toBe("<SCRIPT>x&lt;/script></SCRIPT>");
	});

	it.each(["pre", "textarea", "div"])("keeps the empty line at the start of a %s", (name) => {
		const parser = new DomParser();
		const { body } = parser.parseHtmlString(`<${name}>\n\n\na</${name}>`, "");
		expect(parser.parseHtmlString(serialize(body), "").body.textContent).toBe(body.textContent);
	});

	it("writes what stands beside fields that are named like members of their form", () => {
		const markup = '<FORM>text<INPUT name="childNodes" /><INPUT name="attributes" /></FORM>';
		const document = new DomParser().parseHtmlString(markup, "");
		expect(serialize(document.body)).toBe(`<BODY>${markup}</BODY>`);
	});

	it("refuses other nodes inside HTML documents", () => {
		const document = new DomParser().parseHtmlString("", "");
		document.body.append(document.createProcessingInstruction("a", "b"));
		expect(() => serialize(document)).toThrow("UNSUPPORTED_NODE_TYPE :: 7");
	});

	it("leaves XML documents to the platform", () => {
		const document = new DomParser().parseXhtmlString(xhtml("<br/>it's<?a b?>"), "");
		expect(serialize(document)).toBe(xhtml("<br />it's<?a b?>"));
	});
});
