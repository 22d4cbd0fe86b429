/*
 * Checks how a document is kept from running scripts or loading what it may not: by a whitelist of
 * elements and attributes, by a content security policy, and by taking scripts out. The whitelist
 * and policy groups parse markup, pass it through a ContentDocumentTransformer and compare what
 * remains with the expected text. The group about the hostile chapter shows documents in a frame
 * and counts how often their scripts reach the page. Processors change the parsed document in
 * place, so every count starts from a new one.
 */
import { afterEach, describe, expect, it, vi } from "vitest";
import { Logger } from "../../../../../src/core/logging/Logger.ts";
import { BrowserDetector } from "../../../../../src/core/platform/BrowserDetector.ts";
import type { IRemoteResourcePolicy } from "../../../../../src/epub/contracts.ts";
import {
	ContentDocumentTransformer,
	type IDocumentProcessor,
} from "../../../../../src/epub/documents/preparation/ContentDocumentTransformer.ts";
import { ensureHead } from "../../../../../src/epub/documents/preparation/ensureHead.ts";
import { IframeProcessor } from "../../../../../src/epub/documents/preparation/processors/IframeProcessor.ts";
import {
	InlineScriptProcessor,
	ScriptExtractor,
} from "../../../../../src/epub/documents/preparation/processors/scriptProcessors.ts";
import { ContentSecurityPolicyProcessor } from "../../../../../src/epub/documents/preparation/safety/ContentSecurityPolicyProcessor.ts";
import { ElementWhitelistProcessor } from "../../../../../src/epub/documents/preparation/safety/ElementWhitelistProcessor.ts";

const html = 'xmlns="http://www.w3.org/1999/xhtml"';
/**
 * The prefixes epub and e share one namespace, while o stands for one that the whitelist doesn't
 * know.
 */
const foreign =
	'xmlns:s="http://www.w3.org/2000/svg" xmlns:m="http://www.w3.org/1998/Math/MathML" ' +
	'xmlns:epub="http://www.idpf.org/2007/ops" xmlns:e="http://www.idpf.org/2007/ops" xmlns:xlink="http://www.w3.org/1999/xlink" xmlns:o="other"';

function parse(markup: string): Document {
	return new DOMParser().parseFromString(markup, "application/xhtml+xml");
}

async function transform(document: Document, ...processors: IDocumentProcessor[]): Promise<Document> {
	const transformer = new ContentDocumentTransformer();
	transformer.addProcessors(processors);
	await transformer.transform(document);
	return document;
}

describe("the whitelist", () => {
	const png = "data:image/png;base64,AA==";
	// The div between head and body belongs to neither and has to disappear, which the count of
	// two children checks. Entries in extra replace the empty lists of the host.
	const filter = async (head: string, body: string, extra = {}) => {
		const document = parse(
			`<html ${html} ${foreign}><head>${head}</head><div><p/></div><body>${body}</body></html>`,
		);
		const options = { tagNames: [], attributeNames: [], ...extra };
		await transform(document, new ElementWhitelistProcessor(options));
		expect(document.documentElement.childElementCount).toBe(2);
		return (document.head.innerHTML + document.body.innerHTML).replace(/ xmlns(?::\w+)?="[^"]*"/g, "");
	};

	// Buttons, canvases and templates go with their contents, while a form, a label or an unknown
	// HTML element becomes a div or span and keeps its text. Attributes depend on the element:
	// type stays on ol and li but not on p, and a PNG data address stays on an image but not on
	// s:use. A fill may point into its own document, as url(#a) does, but not to a file. Browsers
	// drop line feeds in an address, so vb, a line feed and script: still name a script.
	it.each([
		["<button>a</button><canvas>a</canvas><template><p/></template><object/>", "<object></object>"],
		[
			'<form action="a" class="b"><label for="c">a <i>b</i></label><input/></form><x-widget onclick="a">c</x-widget>',
			'<div class="b"><span>a <i>b</i></span></div><span>c</span>',
		],
		[
			"<e:switch><e:case><p>a</p></e:case><e:default><p>b</p></e:default></e:switch>",
			"<span><span><p>b</p></span></span>",
		],
		["<p>a<noscript><b>c</b></noscript></p>", "<p>a<span><b>c</b></span></p>"],
		['<ol type="a"><li type="i"/></ol><p type="a"/>', '<ol type="a"><li type="i"></li></ol><p></p>'],
		[
			'<table cellpadding="4" onclick="a"><tr><td valign="top">a<br clear="all"/></td></tr></table>',
			'<table cellpadding="4"><tr><td valign="top">a<br clear="all" /></td></tr></table>',
		],
		[`<img src="${png}"/><img src="data:text/html,x" srcset="a"/>`, `<img src="${png}" /><img />`],
		[
			'<a href="vb&#10;script:x" aria-label="a" data-a="b" epub:type="c" o:b="d" ping="e"/>',
			'<a aria-label="a" data-a="b" epub:type="c"></a>',
		],
		["<math><span/><mi/></math><span/>", "<math><mi></mi></math><span></span>"],
		['<m:math class="a"><m:mi/><m:none/><m:x/></m:math>', '<m:math class="a"><m:mi/><m:none/></m:math>'],
		[
			'<s:rect fill="url(#a)"/><s:rect fill=" url (a.svg)"/><s:foreignObject/>',
			'<s:rect fill="url(#a)"/><s:rect/>',
		],
		[
			'<s:mask mask-type="alpha" onclick="a"/><s:g systemLanguage="fr"/>',
			'<s:mask mask-type="alpha"/><s:g systemLanguage="fr"/>',
		],
		[`<s:image xlink:href="${png}"/><s:use xlink:href="${png}"/>`, `<s:image xlink:href="${png}"/><s:use/>`],
		["<o:p/><p data-lumestra-inline-script-onclick='a'/>", '<p data-lumestra-inline-script-onclick="a"></p>'],
	])("leaves nothing else of %s", async (body, expected) => {
		expect(await filter("", body)).toBe(expected);
	});

	it("keeps the boxes of tasks in a list, and tells which are done", async () => {
		const box = (more = "") => `<input type="checkbox" onclick="a" ${more}/>`;
		// A box is kept only at the start of a list item, even inside a paragraph or label, and
		// becomes a span that tells its state. The one after the i element and the one outside the
		// list are dropped.
		const tasks = `<ul><li>${box('checked=""')}a</li><li><p><label>${box()}b</label></p></li><li><i/>${box()}</li></ul>${box()}`;
		expect((await filter("", tasks)).replace(/ style="[^"]+"/g, "")).toBe(
			'<ul><li><span role="checkbox" aria-checked="true"></span>a</li>' +
				'<li><p><span><span role="checkbox" aria-checked="false"></span>b</span></p></li><li><i></i></li></ul>',
		);
	});

	it("keeps of the head what only describes, and what the host adds", async () => {
		const head =
			'<link rel="alternate stylesheet"/><meta charset="a"/><meta http-equiv="refresh"/><meta name="keywords"/><title/>';
		expect(await filter(head, "")).toBe('<meta name="keywords" /><title></title>');
		const extra = { tagNames: ["x-widget"], attributeNames: ["ping"] };
		expect(await filter("", '<x-widget ping=""/>', extra)).toBe('<x-widget ping=""></x-widget>');
	});

	it("is not misled by fields that are named like members of their form", async () => {
		// A form answers to the names of its images, so form.parentNode gives the image of that
		// name instead of the parent. Reading such members directly would lead to wrong nodes, yet
		// the form must still become a div and lose its target and its button.
		const names = ["localName", "namespaceURI", "parentNode", "firstChild", "attributes", "removeChild"];
		const images = names.map((name) => `<img name="${name}"/>`).join("");
		expect(await filter("", `<form target="_top">${images}<button/></form>`)).toBe(
			`<div>${images.replaceAll("/>", " />")}</div>`,
		);
	});
});

const nothingRemote: IRemoteResourcePolicy = { policyType: "DENY_ALL", whitelistDirectives: [] };

describe("the security policy", () => {
	const policyOf = async (remotePolicy: IRemoteResourcePolicy) => {
		const document = parse(`<html ${html}><head><title/></head><body/></html>`);
		await transform(document, new ContentSecurityPolicyProcessor(["a.test"], remotePolicy));
		// A policy in a meta element governs only what follows it, so it has to stand before the
		// title and everything else.
		const meta = document.head.firstElementChild;
		expect(meta?.getAttribute("http-equiv")).toBe("Content-Security-Policy");
		return meta?.getAttribute("content");
	};
	const own = "https://appinternal.lumestra.invalid com.lumestra:";

	afterEach(() => vi.restoreAllMocks());

	it("lets a document load what the reader gives it", async () => {
		expect(await policyOf(nothingRemote)).toBe(
			"default-src blob:; frame-src blob: data:; style-src blob: data: 'unsafe-inline' 'self'; " +
				`media-src blob: data: android-webview-video-poster: 'self' ${own}; ` +
				`font-src blob: data: 'self' ${own}; img-src blob: data: 'self' ${own}; ` +
				"script-src blob:; object-src 'none';",
		);
	});

	it("allows of the web what the host allows, and then no scripts at all", async () => {
		const all = await policyOf({ policyType: "ALLOW_ALL", whitelistDirectives: [] });
		expect(all).toMatch(
			/frame-src blob: data: \*;.* com\.lumestra: \*; script-src 'none'; object-src 'none';$/,
		);
		const whitelistDirectives = [{ directive: "media-src", sources: ["https://a.test", "https://b.test"] }];
		vi.spyOn(BrowserDetector, "isBrowser").mockReturnValue(true);
		const some = await policyOf({ policyType: "WHITELIST", whitelistDirectives });
		expect(some).toMatch(/media-src [^;]*com\.lumestra: https:\/\/a\.test https:\/\/b\.test;/);
		// Once in media-src and once in connect-src: a source allowed for one directive must not
		// slip into another.
		expect(some?.match(/a\.test/g)).toHaveLength(2);
		expect(some).toMatch(/script-src 'none'; object-src 'none'; connect-src a\.test;$/);
	});
});

describe("a hostile chapter without a head", () => {
	// The chapter runs in a frame, so parent is the test page. The address of the inner iframe
	// runs one level deeper and needs a second parent.
	const attack = "parent.attacked()";
	const chapter = `<html ${html} ${foreign}><body onload="${attack}">text
		<s:svg><s:a xlink:href="java&#9;script:${attack}"><s:text>link</s:text></s:a></s:svg>
		<iframe src="java&#9;script:parent.${attack}"/><script>${attack}</script></body></html>`;

	/** Shows a document beside the page, as books are, and taps its link. */
	const countAttacks = async (document: Document): Promise<number> => {
		const attacked = vi.fn();
		Object.assign(window, { attacked });
		const text = new XMLSerializer().serializeToString(document);
		const url = globalThis.URL.createObjectURL(new Blob([text], { type: "application/xhtml+xml" }));
		const frame = window.document.createElement("iframe");
		frame.src = url;
		const loaded = new Promise((resolve) => frame.addEventListener("load", resolve));
		window.document.body.append(frame);
		await loaded;
		const shown = frame.contentDocument;
		// Without this a document that failed to show would count as zero attacks and pass.
		expect(shown?.body.textContent).toContain("text");
		shown?.querySelector("a")?.dispatchEvent(new MouseEvent("click", { bubbles: true, cancelable: true }));
		// A script address runs in a later task than the click, so the count has to wait for it.
		await new Promise((resolve) => setTimeout(resolve, 100));
		frame.remove();
		globalThis.URL.revokeObjectURL(url);
		return attacked.mock.calls.length;
	};
	const policy = () => new ContentSecurityPolicyProcessor([]);
	const prepare = (document: Document) =>
		transform(document, new ScriptExtractor(), new InlineScriptProcessor(), new IframeProcessor());

	// Four is one call each from onload, the tapped link, the inner frame and the script element.
	// Browsers ignore a policy outside the head, so the second count is the same. These counts
	// give the zeros below their meaning.
	it("attacks when nobody stops it, and where its policy stands in the body", async () => {
		expect(await countAttacks(parse(chapter))).toBe(4);
		expect(await countAttacks(await transform(parse(chapter), policy()))).toBe(4);
	});

	it("is stopped by a policy in a head of its own", async () => {
		const document = parse(chapter);
		ensureHead(document);
		expect(await countAttacks(await transform(document, policy()))).toBe(0);
	});

	it("is stopped by taking its scripts out", async () => {
		expect(await countAttacks(await prepare(parse(chapter)))).toBe(0);
	});

	it("gets a head that browsers recognise", () => {
		// The starts are no head at all, a head in another namespace, one after the body and one
		// after text. An existing HTML head must move to the front with its title; in the first
		// two cases title is null and the new head is empty.
		for (const start of ["", "<o:head/>", "<body/><head><title/></head>", "text<head><title/></head>"]) {
			const document = parse(`<html ${html} ${foreign}>${start}</html>`);
			const title = document.querySelector("title");
			ensureHead(document);
			expect(document.documentElement.firstElementChild).toBe(document.head);
			expect(document.head.firstElementChild).toBe(title);
		}
	});
});

it("reports a root that is no page", async () => {
	// A wrong root is reported as a warning and doesn't reject the transform.
	const warn = vi.spyOn(Logger, "logWarning").mockImplementation(() => {});
	await transform(
		new DOMParser().parseFromString("<a/>", "application/xml"),
		new ElementWhitelistProcessor({ tagNames: [], attributeNames: [] }),
	);
	expect(warn.mock.calls[0]?.[0]).toMatchObject({
		errorType: "READER_DOCUMENT_LOAD_ERROR",
		errorMessage: "Root elements was not <html>: Got <a>",
	});
	warn.mockRestore();
});
