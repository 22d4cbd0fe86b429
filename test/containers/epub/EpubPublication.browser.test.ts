/*
 * Builds small EPUB books in memory from fragments of package markup and checks what the opened
 * publication makes of them, from metadata and spine to navigation and media overlays. A test
 * hands `createBook` just the parts it cares about, then questions the returned `publication`, or
 * reads `backing.requests` to see which files were really fetched. The shared `log` collects what
 * the library logs, so warnings can be compared as text and in order. Hooks empty that log and
 * swap the global logger before each test, and put the earlier logger back afterwards.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from "vitest";
import type { IEpubMetadataEntry } from "../../../src/containers/epub/EpubOpfMetadata.ts";
import { ChannelError } from "../../../src/containers/messaging/ChannelError.ts";
import { ErrorResourceResponse } from "../../../src/core/io/resourceResponses.ts";
import { type ILogger, Logger } from "../../../src/core/logging/Logger.ts";
import { type BookParts, createBook } from "./createBook.ts";

/**
 * Taken while the module loads, before a hook replaces the logger, so that `afterEach` can put
 * this very instance back.
 */
const before = Logger.getInstance();
let log: string[];

beforeEach(() => {
	log = [];
	// The level becomes part of the entry, so a warning that turns into an error fails the
	// comparison.
	const note = (level: string) => (value: unknown) => {
		log.push(`${level}: ${value}`);
	};
	Logger.setLogger({
		logError: note("error"),
		logInfo: note("info"),
		logWarning: note("warning"),
	} as ILogger);
});

afterEach(() => {
	Logger.setLogger(before);
	vi.restoreAllMocks();
});

const xhtml = `media-type="application/xhtml+xml"`;

describe("metadata", () => {
	/** One line for an entry: its property without the namespace's beginning, value, and what refines it. */
	const describeEntry = ({ property, content, contentScheme, refinedBy }: IEpubMetadataEntry): string => {
		const { name, namespace } = property;
		const scheme = contentScheme ? ` as ${contentScheme.name}` : "";
		const refinements = refinedBy.length > 0 ? ` (${refinedBy.map(describeEntry).join(", ")})` : "";
		return `${namespace?.split("/").filter(Boolean).pop() ?? ""}|${name}=${content.value}${scheme}${refinements}`;
	};

	const warning = "warning: [core.publication.epub] INVALID_OPF_METADATA :: ";
	// The spaces around `aut` must be gone in the expected `role=aut`, unlike the value of an EPUB
	// 2 `meta`, which keeps its spaces.
	const creator = `<dc:creator opf:role=" aut " opf:file-as="M, H">H M</dc:creator>`;
	// In the deep case level 0 writes id `r9` refining the title `r10`, and level 11 writes `r-2`
	// refining `r-1`: a chain of twelve, hence twelve closing brackets. Among the prefixes, a
	// namespace declared in the XML wins over the reserved meaning of `dcterms`, `schema:b:c`
	// keeps just `b` as its name, and an unknown prefix stays in the name while the entry itself
	// is kept.
	const cases: [name: string, parts: BookParts, entries: string[], warnings: string[]][] = [
		[
			"attributes refine in EPUB 2",
			{ version: "2.0", metadata: creator },
			["1.1|creator=H M (opf|role=aut, opf|file-as=M, H)"],
			[],
		],
		["attributes mean nothing in EPUB 3", { metadata: creator }, ["1.1|creator=H M"], []],
		[
			"EPUB 2 names keep their value as written",
			{ metadata: `<meta name="cover" content=" id "/>` },
			["|cover= id "],
			[],
		],
		[
			"refinements of refinements in any order",
			{
				metadata: `<meta refines="#role" property="role" scheme="marc:relators">deep</meta>
					<meta refines="#t" property="title-type" id="role">main</meta><dc:title id="t">T</dc:title>
					<meta refines="#nobody" property="role">lost</meta><meta refines="t" property="role">x</meta>`,
			},
			["1.1|title=T (#|title-type=main (#|role=deep as relators))"],
			["Invalid EPUB 3 subexpression meta element"],
		],
		[
			"what stands inside a statement is its text, and refinements go deep",
			{
				metadata: `<dc:title id="r10">A <dc:subject>B</dc:subject></dc:title>${Array.from(
					{ length: 12 },
					(_, level) =>
						`<meta id="r${11 - level - 2}" refines="#r${11 - level - 1}" property="role">x</meta>`,
				).join("")}`,
			},
			[`1.1|title=A B${" (#|role=x".repeat(12)}${")".repeat(12)}`],
			[],
		],
		[
			"prefixes: declared, in the package's attribute, reserved, unknown",
			{
				packageAttributes: `prefix="own: http://own.example/voc bad: :::"`,
				metadata: `<meta xmlns:dcterms="http://declared/x" property="dcterms:modified">1</meta>
					<meta property="own:a">2</meta><meta property="schema:b:c">3</meta>
					<meta property="what:d">4</meta><meta property="e">5</meta>`,
			},
			["x|modified=1", "voc|a=2", "schema.org|b=3", "|what:d=4", "|e=5"],
			[
				`Package attribute "prefix" contains invalid namespace URI: :::`,
				`Found unknown property "what:d" in element <meta>`,
				`Found unknown property "e. Expected a namespace prefix.`,
			],
		],
		[
			"elements that say nothing",
			{ metadata: `<dc:title> </dc:title><meta/><meta property="dcterms:a"/><x xmlns="y">z</x>` },
			[],
			["Found empty dc:title", "Invalid metadata element", "Expected meta element to contain text content."],
		],
	];
	it.each(cases)("%s", async (_name, parts, entries, warnings) => {
		const { publication } = await createBook(parts);
		// `createBook` writes its own `dc:identifier` ahead of the metadata of a case, so that
		// entry is split off before comparing.
		const [identifier, ...others] = publication.getMetadata().getAll();
		expect(identifier?.property.name).toBe("identifier");
		expect(others.map(describeEntry)).toEqual(entries);
		expect(log).toEqual(warnings.map((text) => warning + text));
	});

	it("tells direction, language and places of the main elements", async () => {
		const { publication } = await createBook({
			metadata: `<dc:title xml:lang="ar" dir="rtl">T</dc:title><dc:creator>C</dc:creator><dc:language>ar</dc:language>
				<dc:title>U</dc:title><meta property="media:duration">0:01:00</meta>`,
		});
		const metadata = publication.getMetadata();
		// Indexes count entries of all kinds in document order: identifier 0, title T 1, creator
		// 2, language 3, title U 4.
		expect(metadata.toJSON()).toMatchObject({
			identifierIndexes: [0],
			languageIndexes: [3],
			titleIndexes: [1, 4],
			type: "EPUB_PUBLICATION_METADATA",
			uniqueIdentifier: { property: { name: "identifier" } },
		});
		expect(metadata.getTitles()[0]?.content).toEqual({ dir: "RTL", lang: "ar", value: "T" });
		expect(metadata.getMediaOverlayMetadata().getDurationMs()).toBe(60_000);
	});
});

describe("spine and manifest", () => {
	// The fallbacks `png`, `loop`, `svg` run in a circle and `lonely` points to itself, so
	// following them has to stop at an item already visited. Item `b` is used as an overlay
	// although it is an XHTML page, and no spine names it.
	const manifest = `<item id="a" href="a.xhtml" ${xhtml} properties="scripted remote-resources" media-overlay="b"/>
		<item id="b" href="b%7E1.xhtml" ${xhtml}/>
		<item id="png" href="p.png" media-type="image/png" fallback="loop"/>
		<item id="loop" href="l.bin" media-type="x/y" fallback="svg"/>
		<item id="svg" href="p.svg" media-type="IMAGE/svg+xml" fallback="png"/>
		<item id="lonely" href="lonely.png" media-type="image/png" fallback="lonely"/>`;

	it("follow fallbacks, leave out what is missing and count without gaps", async () => {
		const { publication } = await createBook({
			manifest,
			spine: `<itemref idref="a" linear="no"/><itemref idref="none"/><itemref idref="png"/><itemref idref="lonely"/>`,
		});
		const spine = publication.getSpine();
		// The reference to the unknown `none` drops out before places are given, so `png` gets 1,
		// not 2. It is shown as the SVG, reached through `loop`; `lonely` finds nothing better
		// than itself and stays a PNG.
		expect(
			spine.map((document) => `${document.getIndexInSpine()} ${document.getContentUrl().pathname}`),
		).toEqual(["0 /OEBPS/a.xhtml", "1 /OEBPS/p.svg", "2 /OEBPS/lonely.png"]);
		expect(spine[0]?.toJSON()).toEqual({
			hasRemoteResources: true,
			indexInSpine: 0,
			inLinearContent: false,
			layout: "REFLOWABLE",
			mediaType: "application/xhtml+xml",
			pageSpreadSlot: "AUTO",
			syntheticSpreadBehavior: "AUTO",
			scripted: true,
		});
		// The `media-overlay` of `a` leads to an XHTML item, which yields no overlay URL.
		expect(spine[0]?.getMediaOverlayUrl()).toBeNull();

		// Query and fragment play no part in the lookup, and the next line shows that a difference
		// in case doesn't prevent a match either.
		expect(publication.getContentDocumentByUrl("OEBPS/a.xhtml?x#y")).toBe(spine[0]);
		expect(publication.getContentDocumentByUrl("OEBPS/LONELY.png")).toBe(spine[2]);
		// A manifest item outside the spine still opens as a document, with -1 as its place. `~`,
		// `%7E` and `%7e` name the same file, so the second lookup must return the same object.
		const outside = publication.getContentDocumentByUrl("OEBPS/b~1.xhtml");
		expect(outside?.getIndexInSpine()).toBe(-1);
		expect(publication.getContentDocumentByUrl("OEBPS/b%7e1.xhtml")).toBe(outside);
		publication.destroy();
		expect(publication.getSpine()).toEqual([]);
	});

	it("open no pictures as documents", async () => {
		const { publication } = await createBook({ manifest });
		// The same path gave a document in the test above because the spine listed it there; here
		// it is just a manifest item with an image type.
		expect(publication.getContentDocumentByUrl("OEBPS/lonely.png")).toBeNull();
		expect(publication.getContentDocumentByUrl("OEBPS/none.xhtml")).toBeNull();
		// An address that can't be parsed gives null like a missing file, not an exception.
		expect(publication.getContentDocumentByUrl("http://[")).toBeNull();
	});

	it("report broken items and go on", async () => {
		const { publication } = await createBook({
			manifest: `<x xmlns="y"/><item id="a" media-type="x/y"/><item id="b" href="http://[" media-type="x/y"/>
				<item id="c" href="c.xhtml" ${xhtml}/>`,
			spine: `<itemref/><itemref idref="c"/>`,
		});
		expect(publication.getSpine()).toHaveLength(1);
		// Places count from 0 and include the foreign `x` element, so the item without `href` is
		// `item[1]`, while the first spine reference is `itemref[0]`.
		expect(log[0]).toContain(`ITEM_ATTRIBUTE_NOT_FOUND :: attrName="href" in /manifest/item[1]`);
		expect(log[1]).toContain("INVALID_MANIFEST_ITEM_URL :: http://[: ");
		expect(log[2]).toContain(`ITEMREF_ATTRIBUTE_NOT_FOUND :: attrName="idref" in /spine/itemref[0]`);
	});

	it("give media types and fallbacks to the resources", async () => {
		const { publication, backing } = await createBook({
			manifest: `${manifest}<item id="m" href="m.xyz" media-type="audio/M4A"/>
				<item id="n" href="n.mp3" media-type="audio/m4a"/>`,
			files: { "OEBPS/p.svg": "<svg/>", "OEBPS/p.png": "png", "OEBPS/extra.css": "css" },
		});
		const provider = publication.getEpubResourceProvider();
		const types = provider.getResourceManifest().map(({ mediaType }) => mediaType);
		// Both items declare the same type in different case, yet the file name has its say:
		// `m.xyz` ends up as `audio/mp4` and `n.mp3` as `audio/mpeg`.
		expect(types.slice(-2)).toEqual(["audio/mp4", "audio/mpeg"]);
		// Opening the book has already requested its container and package files. Emptying the
		// array leaves just the requests made from here on.
		backing.requests.length = 0;
		const response = await provider.fetch("OEBPS/p.png#x", { accept: ["image/svg+xml"] });
		expect([await response.asText(), response.getMetadata().mediaType]).toEqual(["<svg/>", "image/svg+xml"]);
		expect((await provider.fetchMetadata("OEBPS/p.png", { accept: ["image/*"] })).mediaType).toBe(
			"image/png",
		);
		// This file isn't in the manifest, so its type can't come from there.
		expect((await provider.fetchMetadata("OEBPS/extra.css")).mediaType).toBe("text/css");
		expect(backing.requests).toEqual(["OEBPS/p.svg", "OEBPS/p.png", "OEBPS/extra.css"]);
	});

	it("give a file that got lost once, before or after its first bytes", async () => {
		const { publication, backing } = await createBook({ manifest, files: { "OEBPS/extra.css": "css" } });
		const provider = publication.getEpubResourceProvider();
		const lost = new ChannelError("zip", "REMOTE_ERROR");
		// Just the first call is replaced; the next one reaches the real `fetch`, so getting `css`
		// proves a second attempt.
		const fetch = vi.spyOn(backing, "fetch").mockRejectedValueOnce(lost);
		expect(await (await provider.fetch("OEBPS/extra.css")).asText()).toBe("css");
		// Here the call succeeds and the error sits in the response, so repeating rejected calls
		// alone wouldn't be enough.
		fetch.mockResolvedValueOnce(new ErrorResourceResponse({ url: "" }, lost));
		expect(await (await provider.fetch("OEBPS/extra.css")).asText()).toBe("css");
	});
});

describe("rendition", () => {
	// The `ipad` platform says `false` while the options of a case go under `*`, so a fixed layout
	// in the result can come from `*` alone.
	const displayOptions = (options: string) => ({
		"META-INF/com.apple.ibooks.display-options.xml": `<display_options><platform name="ipad">
			<option name="fixed-layout">false</option></platform><platform name="*">${options}</platform></display_options>`,
	});
	const rendition = (name: string, value: string) => `<meta property="rendition:${name}">${value}</meta>`;
	// In the last case the display options outweigh the metadata: `fixed-layout` is read as true
	// despite its spaces and beats `reflowable`. Of the two orientation locks the first one,
	// `landscape-only`, is kept. The cover is found by `properties` in one case and by the `cover`
	// meta element in the other.
	const cases: [name: string, parts: BookParts, expected: object][] = [
		["nothing", {}, { defaultLayout: "REFLOWABLE", preferredOrientation: "AUTO", coverImageUrl: null }],
		[
			"properties of the package",
			{
				metadata:
					rendition("layout", "pre-paginated") +
					rendition("spread", "portrait") +
					rendition("flow", "scrolled-doc"),
				spineAttributes: `page-progression-direction="rtl"`,
				manifest: `<item id="c" href="c.jpg" media-type="image/jpeg" properties="cover-image"/>`,
			},
			{
				coverImageUrl: "test://book/OEBPS/c.jpg",
				defaultLayout: "PRE_PAGINATED",
				pageProgressionDirection: "RTL",
				preferredFlowMode: "SCROLLED_DOC",
				preferredSyntheticSpreadBehavior: "BOTH",
			},
		],
		[
			"display options beside a layout that is called reflowable",
			{
				metadata: `${rendition("layout", "reflowable")}<meta name="cover" content="c"/>`,
				manifest: `<item id="c" href="c.jpg" media-type="image/jpeg"/>`,
				files: displayOptions(`<option name="fixed-layout"> true </option>
					<option name="orientation-lock">landscape-only</option><option name="orientation-lock">none</option>`),
			},
			{
				coverImageUrl: "test://book/OEBPS/c.jpg",
				defaultLayout: "PRE_PAGINATED",
				preferredOrientation: "LANDSCAPE",
			},
		],
	];
	it.each(cases)("follows %s", async (_name, parts, expected) => {
		const { publication } = await createBook(parts);
		expect(publication.toJSON()).toMatchObject(expected);
	});

	it("lets a place in the spine decide otherwise", async () => {
		// The unknown `x` is passed over, and of the two contradicting page spreads the first,
		// right, is expected to hold.
		const properties =
			"x page-spread-right rendition:page-spread-left rendition:spread-none rendition:layout-pre-paginated";
		const { publication } = await createBook({
			manifest: `<item id="a" href="a.xhtml" ${xhtml}/>`,
			spine: `<itemref idref="a" properties="${properties}"/>`,
		});
		expect(publication.getSpine()[0]?.toJSON()).toMatchObject({
			layout: "PRE_PAGINATED",
			pageSpreadSlot: "RIGHT",
			syntheticSpreadBehavior: "NONE",
		});
	});
});

describe("navigation", () => {
	const nav = `<item id="nav" href="nav.xhtml" ${xhtml} properties="nav"/>`;
	const ncx = `<item id="ncx" href="toc.ncx" media-type="application/x-dtbncx+xml"/>`;
	const page = `<html xmlns="http://www.w3.org/1999/xhtml"><body><nav/></body></html>`;
	const files = { "OEBPS/nav.xhtml": page, "OEBPS/toc.ncx": "<ncx/>" };
	// An undefined file is removed from the container while the manifest still names it, which
	// costs one warning. In the last case the replacement makes the media type `application/svg`,
	// so the page is passed over without a warning although its file exists.
	const cases: [name: string, parts: BookParts, type: string, warnings: number][] = [
		["the page where there are both", { manifest: nav + ncx, files }, "nav", 0],
		[
			"the file when the page is missing",
			{ manifest: nav + ncx, files: { ...files, "OEBPS/nav.xhtml": undefined } },
			"ncx",
			1,
		],
		[
			"the file when the page is a picture",
			{ manifest: nav.replace("xhtml+xml", "svg") + ncx, files },
			"ncx",
			0,
		],
	];
	it.each(cases)("takes %s", async (_name, parts, type, warnings) => {
		const { publication, backing } = await createBook({ ...parts, spineAttributes: `toc="ncx"` });
		expect((await publication.fetchNavigationDocument()).getType()).toBe(type);
		expect(log).toHaveLength(warnings);
		// The NCX must not be requested at all when the page is good, not merely ignored.
		expect(backing.requests.includes("OEBPS/toc.ncx")).toBe(type === "ncx");
	});

	it("fails when there is neither", async () => {
		// `toc` names an id that no manifest item has, and there is no navigation page either.
		const { publication } = await createBook({ spineAttributes: `toc="none"` });
		await expect(publication.fetchNavigationDocument()).rejects.toThrow(
			"[core.publication.epub] INVALID_OR_MISSING_NAV_OR_NCX_DOCUMENT :: ",
		);
	});
});

describe("media overlays", () => {
	const smil = (body: string) => ({
		manifest: `<item id="s" href="a.smil" media-type="application/smil+xml"/>`,
		files: {
			"OEBPS/a.smil": `<smil xmlns="http://www.w3.org/ns/SMIL" xmlns:epub="http://www.idpf.org/2007/ops">${body}</smil>`,
		},
	});
	const text = `<text src="a.xhtml#t"/>`;

	it("become a tree of texts and clips", async () => {
		const { publication } = await createBook(
			smil(`<body epub:textref="a.xhtml"><par id="p">${text}<audio src="a.mp3" clipBegin="x" clipEnd="0:00:01.5"/></par>
				<seq><par>${text}</par></seq><seq epub:textref="x"><par/></seq><par>${text}<text/></par></body>`),
		);
		const url = publication.getEpubResourceProvider().resolveUrl("OEBPS/a.smil");
		const result = url && publication.fetchMediaOverlay(url);
		// Neither call is awaited yet: both must hand out the same promise, so that one overlay
		// isn't loaded twice.
		expect(url && publication.fetchMediaOverlay(url)).toBe(result);
		const body = (await result)?.mediaOverlay.body;
		// Two of the four children survive. The unreadable `clipBegin` counts as 0, and a `seq`
		// without `textref` is kept with null. A `par` needs exactly one text, so the one with
		// none and the one with two go, and the `seq` left empty goes too.
		expect(body).toMatchObject({
			nodeName: "body",
			textRef: "a.xhtml",
			children: [
				{
					attributes: [{ localName: "id", value: "p" }],
					text: { src: "a.xhtml#t" },
					audio: { src: "a.mp3", clipBeginMs: 0, clipEndMs: 1500 },
				},
				{ nodeName: "seq", textRef: null, children: [{ audio: null }] },
			],
		});
		// Cuts off everything up to the path. A child is reported before the parent that becomes
		// empty through it.
		expect(log.map((line) => line.replace(/.* :: \/OEBPS\/a.smil:?/, ""))).toEqual([
			" invalid SMIL clock value: x",
			" seq element missing textref attribute",
			" par element missing valid text child",
			" seq element doesn't have any valid seq or par children",
			" par element missing valid text child",
		]);
	});

	it("that are broken fail, and are fetched again the next time", async () => {
		const { publication, backing } = await createBook(smil("<body><par/></body>"));
		const url = publication.getEpubResourceProvider().resolveUrl("OEBPS/a.smil");
		// A failure must not be kept like a good result: two attempts have to lead to two requests
		// for the file.
		for (let attempt = 0; attempt < 2; attempt++) {
			await expect(url && publication.fetchMediaOverlay(url)).rejects.toThrow(
				"/OEBPS/a.smil: smil body missing valid seq and par children",
			);
		}
		expect(backing.requests.filter((path) => path === "OEBPS/a.smil")).toHaveLength(2);
	});
});
