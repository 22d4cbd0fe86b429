/*
 * Runs the XML classes in a real browser, since they build on its parsers. DomParser turns parse
 * errors into exceptions and limits the nesting, XhtmlParser tries XML first and falls back to
 * HTML, and XmlSerializer writes the nodes of either kind of document. The XhtmlParser tests also
 * record the log, because the order of its messages shows which way the parser took.
 */
import { afterEach, beforeEach, describe, expect, it } from "vitest";
import { XmlNamespace } from "../../../src/core/dom/XmlNamespace.ts";
import { type ILogger, Logger } from "../../../src/core/logging/Logger.ts";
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
		// The wording of the reason differs between browsers, so the pattern only asks for at
		// least one character after the path.
		expect(() => new DomParser()[method](text, "OPS/a.xml")).toThrow(
			/^\[lumestra\.core\.xml\] DOM_PARSE_ERROR :: "OPS\/a\.xml": ./,
		);
	});

	it("parses what is well-formed", () => {
		expect(new DomParser().parseXmlString("<a><b/></a>", "").documentElement.localName).toBe("a");
		// HTML has no processing instructions, so the parser makes a comment of one.
		expect(new DomParser().parseHtmlString('<p>a<?b c="d"?>', "").body.innerHTML).toBe(
			'<p>a<!--?b c="d"?--></p>',
		);
	});

	it("lifts what is nested too deeply for a layout", () => {
		const parse = (depth: number, inner: string) =>
			new DomParser().parseXhtmlString(xhtml(`${"<i>a".repeat(depth)}${inner}${"b</i>".repeat(depth)}`), "");
		// Root and body take two levels.
		const allowed = parse(509, "<p>c</p>");
		// Root, body and 509 i elements make 511 levels, and the paragraph is the 512th. It still
		// stands between the a and the b of the innermost i, hence three child nodes.
		expect(allowed.querySelector("p")?.parentElement?.childNodes).toHaveLength(3);
		expect(parse(508, "<p><b>c</b></p><p>d</p>").body.textContent).toContain("cd");
		const lifted = parse(3000, "<p>c</p><!--d-->");
		const paragraph = lifted.querySelector("p") as Element;
		// The text of all 3000 levels survives, in its order.
		expect(lifted.body.textContent).toBe(`${"a".repeat(3000)}c${"b".repeat(3000)}`);
		expect(paragraph.textContent).toBe("c");
		expect(paragraph.nextSibling?.nodeType).toBe(Node.COMMENT_NODE);
		expect(lifted.evaluate("count(//*[count(ancestor::*) > 511])", lifted).numberValue).toBe(0);
		// Root, body, the paragraph and 509 i elements remain. The other 2491 i elements are gone,
		// only their text was kept.
		expect(lifted.evaluate("count(//*)", lifted).numberValue).toBe(512);
	});
});

describe("XhtmlParser", () => {
	let log: string[];
	// The logger is shared, so the one in use is kept here and put back after each test.
	const previous = Logger.getInstance();

	beforeEach(() => {
		log = [];
		// Keeps the first line of each message, as an error may carry more lines. The list is
		// looked up on each call, so a new one per test is enough.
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
		// An empty public identifier shows that the XHTML 1.1 type is no longer there.
		expect(parser.getDocument()?.doctype?.publicId).toBe("");
		expect(log).toEqual([]);
	});

	it("takes a text that begins with the root as it is", () => {
		// The header and the root name inside the comment must not be mistaken for real ones.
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
		// The self-closed paragraph got an end tag before the HTML parser saw it. Otherwise b and
		// c would have ended up inside it.
		expect(parser.getDocument()?.body.innerHTML).toBe('<p id="a"></p>b&nbsp;<br>c');
		expect(parser.getParserError()?.querySelector("parsererror")).not.toBeNull();
		expect(log).toEqual([
			expect.stringMatching(/^warning \[lumestra\.core\.xml\] DOM_PARSE_ERROR :: "x\.html": /),
			'warning [lumestra.core.xml] INVALID_XHTML_DOCUMENT :: path="x.html"',
			"info Falling back to HTML parser for: x.html",
		]);
	});

	it.each(["", "<br>"])("counts the text as the page will: %s", (fault) => {
		// Without a fault the text is read as XML, with the unclosed br as HTML. Both ways must
		// give the same characters, or positions counted in the text would differ.
		const markup = xhtml(`${fault}<p>a&#13;\nb&#xd;&#10;c&#13;&#13;\nd</p>`);
		const document = new XhtmlParser(markup, "x", false).getDocument();
		// A carriage return followed by a line feed becomes one line feed, and a lone one becomes
		// a line feed too, so two returns and a feed after c leave two.
		expect(document?.querySelector("p")?.textContent).toBe("a\nb\nc\n\nd");
	});

	it("makes one line break of a closed one, and counts two elements as ever", () => {
		const markup = xhtml("<p>a<br></br>b&nbsp;</br>c</p>");
		const paragraph = new XhtmlParser(markup, "x", false).getDocument()?.querySelector("p");
		// HTML makes a line break of a stray end tag. For the closed pair a span takes the place
		// of the second break, so later elements keep their number. The single end tag still gives
		// a br.
		expect(Array.from(paragraph?.children ?? [], ({ localName }) => localName)).toEqual(["br", "span", "br"]);
	});

	it("keeps the text of sections that only XML knows", () => {
		const css = "<![CDATA[i > b {}]]>";
		// The last section has no end, so the text is not well-formed and goes to the HTML parser.
		// That parser reads the opening up to ">" as a comment, which leaves only the no-break
		// space.
		const markup = xhtml(`<style>${css}</style><pre><![CDATA[if (a<b && b>c)]]></pre><p><![CDATA[>&nbsp;`);
		const body = new XhtmlParser(markup, "x", false).getDocument()?.body;
		expect(Array.from(body?.children ?? [], (element) => element.textContent)).toEqual([
			"i > b {}",
			"if (a<b && b>c)",
			"\u00a0",
		]);
	});

	it("leaves the body in its place where a title stands without a head", () => {
		// HTML would open the body at a wrong place here, but the text is well-formed and stays
		// XML.
		const text = `<html xmlns="${XmlNamespace.HTML}"><title>a</title><link/><body><p>b</p></body></html>`;
		expect(new XhtmlParser(text, "x", false).isXhtmlDocument()).toBe(true);
	});

	it("reads another root as HTML, without repair", () => {
		const parser = new XhtmlParser("<p><i/>a</p>", "x", false);
		// Unrepaired, the self-closed i is an open tag to the HTML parser and takes in the a.
		expect(parser.getDocument()?.querySelector("i")?.textContent).toBe("a");
		// The XML itself was well-formed. Only its root was wrong, so there is a warning but no
		// parser error.
		expect(parser.getParserError()).toBeNull();
		expect(log).toEqual(['warning [lumestra.core.xml] INVALID_XHTML_DOCUMENT :: path="x" rootTagName="p"']);
	});

	// In HTML an unclosed title would swallow everything behind it as its own text.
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

	// In quirks mode, which a missing or old document type brings about, browsers leave a table
	// inside the open paragraph. The expected parent is the body, so the parse must not happen in
	// that mode.
	it.each(["", '<!DOCTYPE HTML PUBLIC "-//W3C//DTD HTML 3.2//EN">'])(
		"ends a paragraph before a table, as the page does: %s",
		(doctype) => {
			const parser = new XhtmlParser(`${doctype}<html><p>a<table><tr><td>b</table>`, "x", true);
			expect(parser.getDocument()?.querySelector("table")?.parentElement?.localName).toBe("body");
		},
	);

	it("leaves no document when the HTML parser fails too", () => {
		// An element of this name is how browsers report a failed parse, so its presence counts as
		// a failure even in HTML.
		const parser = new XhtmlParser("<parsererror>", "x", true);
		expect(parser.getDocument()).toBeNull();
		expect(parser.getParserError()).not.toBeNull();
		expect(log[1]).toBe('error [lumestra.core.xml] INVALID_HTML_DOCUMENT :: path="x"');
	});
});

describe("XmlSerializer", () => {
	// A missing node turns into a visible text, so that the comparison fails with a readable
	// difference.
	const serialize = (node: Node | null) => new XmlSerializer().serializeXml(node ?? new Text("missing"));

	it("writes nodes of HTML documents as XML", () => {
		const document = new DomParser().parseHtmlString(
			'<!DOCTYPE html><p title="&quot;">a\'s &lt;<br><!--a--b--><!----><svg viewBox="0"><path/></svg>' +
				"<script>a<b;'x<\\/script>'</script>",
			"",
		);
		// HTML elements are written with upper-case names, SVG ones as they are. XML forbids two
		// hyphens in a comment, so a space goes between them. Script text is not escaped.
		expect(serialize(document.body.firstElementChild)).toBe(
			'<P title="&quot;">a&apos;s &lt;<BR /><!--a- b--><!-- --><svg viewBox="0"><path></path></svg>' +
				"<SCRIPT>a<b;'x<\\/script>'</SCRIPT></P>",
		);
		expect(serialize(document)).toMatch(/^<!DOCTYPE html><HTML><HEAD><\/HEAD><BODY><P /);
		const script = document.createElement("script");
		script.text = "x</script>";
		// Here the text would end the script element early, so this one "<" is escaped.
		expect(serialize(script)).toBe("<SCRIPT>x&lt;/script></SCRIPT>");
	});

	it.each(["pre", "textarea", "div"])("keeps the empty line at the start of a %s", (name) => {
		const parser = new DomParser();
		const { body } = parser.parseHtmlString(`<${name}>\n\n\na</${name}>`, "");
		// The HTML parser drops a line feed right after the start tag of pre and textarea, but not
		// of div. The text only survives the second parse if the serializer makes up for that.
		expect(parser.parseHtmlString(serialize(body), "").body.textContent).toBe(body.textContent);
	});

	it("writes what stands beside fields that are named like members of their form", () => {
		// Fields with these names hide the form's own childNodes and attributes properties, so
		// reading them from the form would yield an input element.
		const markup = '<FORM>text<INPUT name="childNodes" /><INPUT name="attributes" /></FORM>';
		const document = new DomParser().parseHtmlString(markup, "");
		expect(serialize(document.body)).toBe(`<BODY>${markup}</BODY>`);
	});

	it("refuses other nodes inside HTML documents", () => {
		const document = new DomParser().parseHtmlString("", "");
		// Added by hand, because the HTML parser creates no such node. Its node type is 7.
		document.body.append(document.createProcessingInstruction("a", "b"));
		expect(() => serialize(document)).toThrow("UNSUPPORTED_NODE_TYPE :: 7");
	});

	it("leaves XML documents to the platform", () => {
		const document = new DomParser().parseXhtmlString(xhtml("<br/>it's<?a b?>"), "");
		// The apostrophe stays unescaped and the processing instruction is accepted, both unlike
		// in HTML documents.
		expect(serialize(document)).toBe(xhtml("<br />it's<?a b?>"));
	});
});
