/** The smallest book that takes the ways of a real one: flowing text with a stylesheet, on more than one page. */
export const rehearsalFiles: Readonly<Record<string, string>> = {
	mimetype: "application/epub+zip",
	"META-INF/container.xml":
		'<container xmlns="urn:oasis:names:tc:opendocument:xmlns:container"><rootfiles><rootfile full-path="a.opf" media-type="application/oebps-package+xml"/></rootfiles></container>',
	"META-INF/encryption.xml": '<encryption xmlns="urn:oasis:names:tc:opendocument:xmlns:container"/>',
	"a.opf":
		'<package xmlns="http://www.idpf.org/2007/opf" version="3.0" unique-identifier="a">' +
		'<metadata xmlns:dc="http://purl.org/dc/elements/1.1/"><dc:identifier id="a">a</dc:identifier><dc:title>a</dc:title><dc:language>en</dc:language></metadata>' +
		'<manifest><item id="b" href="b.xhtml" media-type="application/xhtml+xml"/><item id="c" href="c.css" media-type="text/css"/></manifest>' +
		'<spine><itemref idref="b"/></spine></package>',
	"b.xhtml":
		'<html xmlns="http://www.w3.org/1999/xhtml"><head><title>a</title><link rel="stylesheet" href="c.css"/></head><body><h1>A</h1>' +
		`${`<p class="a">${"Words to be set in lines and cut into pages. ".repeat(6)}<i>And</i> so on.</p>`.repeat(12)}</body></html>`,
	"c.css": "body { margin: 5% } h1 { font-size: 1.5em } p { margin: 0; text-indent: 1em } .a { color: #222 }",
};
