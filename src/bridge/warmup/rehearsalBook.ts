/*
 * Builds the files of a tiny EPUB in memory, keyed by their paths in the container, for the
 * rehearsal to open. The container file leads to the package, the package lists two chapters, a
 * style sheet and an image, and the spine sets the image page before the text. The strings refer
 * to one another by name, so a file, its manifest entry and the links to it have to be renamed
 * together.
 */
import { Base64 } from "../../core/util/Base64.ts";

/**
 * The body goes in unescaped, so it has to be well-formed XML by itself. Each chapter brings a
 * linked sheet as well as a style element, so that both ways of styling run. The link is relative:
 * `c.css` lies beside the chapters.
 */
const writeChapter = (body: string) =>
	'<?xml version="1.0" encoding="UTF-8"?><html xmlns="http://www.w3.org/1999/xhtml" xmlns:epub="http://www.idpf.org/2007/ops" lang="en"><head><title>a</title><meta charset="utf-8"/>' +
	`<link rel="stylesheet" type="text/css" href="c.css"/><style>.b { margin: 1em 0 }</style></head><body epub:type="bodymatter">${body}</body></html>`;

/**
 * The sentence has 45 characters with its space, so six make 270. The second chapter sets the
 * paragraph twelve times, which gives over 3,200 characters to flow. An `id` in here would be
 * repeated as often; the link's target `d` is the section around it.
 */
const paragraph =
	`<p class="a">${"Words to be set in lines and cut into pages. ".repeat(6)}` +
	'<i>And</i> <a href="b.xhtml#d">so</a> <span style="font-weight: bold; color: #333">on</span>.</p>';

/** A rule for each thing that books often ask for. The font is none that has to be loaded. */
const styles = `@charset "utf-8";
@namespace epub "http://www.idpf.org/2007/ops";
@font-face { font-family: "A"; font-weight: normal; font-style: normal; src: local("serif") }
@page { margin: 1em }
body { margin: 0 5%; padding: 0; color: rgb(0, 0, 0); background-color: #fff; font-family: "A", Georgia, serif; line-height: 1.4 }
h1, h2, h3 { font-size: 1.5em; text-align: center; page-break-after: avoid }
p { margin: 0; text-align: justify; text-indent: 1em; widows: 2; orphans: 2 }
h1 + p, .b > p:first-child { text-indent: 0 }
h1 + p::first-letter { font-size: 2em }
p.a i { font-style: italic; font-variant: small-caps }
a { color: inherit; text-decoration: none }
a:hover { text-decoration: underline }
section[epub|type~="chapter"] { page-break-before: always; border: 0 solid black }
img { max-width: 100%; height: auto }
ul li { list-style-type: none; -webkit-hyphens: auto }
@media screen and (min-width: 100px) { .b { font-size: 0.9em; background: none } }`;

/** A small book that takes the ways of a real one: a cover, and flowing text with styles on more than one page. */
export const rehearsalFiles: Readonly<Record<string, string | Uint8Array>> = {
	mimetype: "application/epub+zip",
	"META-INF/container.xml":
		'<container xmlns="urn:oasis:names:tc:opendocument:xmlns:container"><rootfiles><rootfile full-path="a.opf" media-type="application/oebps-package+xml"/></rootfiles></container>',
	"META-INF/encryption.xml": '<encryption xmlns="urn:oasis:names:tc:opendocument:xmlns:container"/>',
	"a.opf":
		'<package xmlns="http://www.idpf.org/2007/opf" version="3.0" unique-identifier="a">' +
		'<metadata xmlns:dc="http://purl.org/dc/elements/1.1/"><dc:identifier id="a">a</dc:identifier><dc:title>a</dc:title><dc:language>en</dc:language></metadata>' +
		'<manifest><item id="a" href="a.xhtml" media-type="application/xhtml+xml"/><item id="b" href="b.xhtml" media-type="application/xhtml+xml"/>' +
		'<item id="c" href="c.css" media-type="text/css"/><item id="d" href="d.gif" media-type="image/gif" properties="cover-image"/></manifest>' +
		'<spine><itemref idref="a"/><itemref idref="b"/></spine></package>',
	"a.xhtml": writeChapter('<div><img src="d.gif" alt="a" title="a"/></div>'),
	"b.xhtml": writeChapter(
		`<section epub:type="chapter" id="d"><h1>A</h1>${paragraph.repeat(6)}<div class="b">${paragraph.repeat(6)}</div></section>`,
	),
	"c.css": styles,
	"d.gif": Base64.decode("R0lGODlhAQABAIAAAAAAAP///yH5BAEAAAAALAAAAAABAAEAAAIBRAA7"),
};
