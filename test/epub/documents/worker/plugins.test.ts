/*
 * Runs stylesheet plugins one at a time on small styles and compares the CSS they leave behind,
 * and what they report, with expected texts. `run` parses the CSS and a style attribute into a
 * `DocumentStyles`, lets `runPlugin` change it in place and writes each part out again. Resources
 * come from `createResources`, which answers from a table of files, so nothing is fetched from a
 * network. The groups cover plugins that rewrite values and selectors, resolve imports, load
 * images and fonts, and report findings.
 */
import { describe, expect, it } from "vitest";
import type {
	StylesheetPluginName,
	StylesheetPluginOptions,
} from "../../../../src/epub/documents/stylesheets/stylesheetPluginTypes.ts";
import type { DocumentResources } from "../../../../src/epub/documents/worker/DocumentResources.ts";
import { DocumentStyles } from "../../../../src/epub/documents/worker/DocumentStyles.ts";
import { parseDeclarationList, parseStylesheet } from "../../../../src/epub/documents/worker/parseCss.ts";
import { runPlugin } from "../../../../src/epub/documents/worker/runPlugin.ts";
import { writeDeclarations, writeRules } from "../../../../src/epub/documents/worker/writeCss.ts";

/**
 * Main stylesheets lie here and the document in `text/`, so the same relative address can lead to
 * different files from a rule and from a style attribute.
 */
const folder = "https://book/css/";

/** A publication below https://book/ whose files are stylesheets, or images and fonts that exist when listed. */
function createResources(files: Record<string, string> = {}): DocumentResources {
	// Table keys are paths below the publication's root. A remote address keeps its host, matches
	// no key and so counts as missing.
	const find = async (url: string) => files[url.replace("https://book/", "")] ?? null;
	return {
		resolveUrl: async (href: string, baseUrl: string) => {
			const url = new URL(href, baseUrl).href;
			return { url, accepted: url.startsWith("https://book/"), supportedByBrowser: false };
		},
		fetchStylesheet: async (url: string) => {
			const css = await find(url);
			// Parses anew on each call, so a stylesheet imported twice yields separate rules that
			// can be changed on their own.
			return css === null ? null : parseStylesheet(css);
		},
		// A file's content serves as its loaded address: "A" becomes `blob:A`, or `data:A` when
		// inlined. A missing file passes its null through.
		fetchImageUrl: async ({ url }: { url: string }, inline: boolean) =>
			(await find(url)) && `${inline ? "data:" : "blob:"}${await find(url)}`,
		fetchFontUrl: async (url: string) => (await find(url)) && `blob:${await find(url)}`,
		// A selector whose text contains "unused" matches no element. That is why
		// `.unused::before` loses its image to `data:,` below, while `.used:hover` keeps its own.
		matchSelectors: async (_id: number, selectors: string[]) =>
			selectors.map((text) => !text.includes("unused")),
	} as unknown as DocumentResources;
}

async function run<Name extends StylesheetPluginName>(
	name: Name,
	options: StylesheetPluginOptions[Name],
	css: string,
	{ files, attribute = "" }: { files?: Record<string, string>; attribute?: string } = {},
) {
	// One stylesheet and one element with a style attribute, each with its own base address.
	const styles = new DocumentStyles(
		"https://book/text/1.xhtml",
		[{ baseUrl: `${folder}main.css`, rules: parseStylesheet(css) }],
		[{ declarations: parseDeclarationList(attribute) }],
	);
	// The plugin changes `styles` and returns just its report, so the styles must be written out
	// after this call.
	const result = await runPlugin({ name, options } as never, styles, createResources(files));
	// Runs of white space shrink to one space, so that expectations do not depend on line breaks.
	// A sheet that the plugin did not create is written as an empty text.
	const write = (sheet: { rules: never[] } | undefined) =>
		writeRules(sheet?.rules ?? [])
			.replace(/\s+/g, " ")
			.trim();
	return {
		result,
		css: write(styles.stylesheets[0] as never),
		before: write(styles.before as never),
		after: write(styles.after as never),
		attribute: styles.attributes.map(({ declarations }) => writeDeclarations(declarations)).join(),
	};
}

// Some expected values need arithmetic. With a page height of 640, `50vh` is 320px and `-5DVH` is
// -32px; `line-height: normal` is taken as 1.2, so a factor of 1.5 gives 1.8. The selectors for
// first and last children exclude children of a marked parent unless they carry a mark themselves,
// so that the edge of a page fragment does not pass for the edge of the chapter.
describe("plugins that rewrite declarations and selectors", () => {
	// Absolute sizes double, so 10px becomes 20px and `small`, taken as 13px, becomes 26px.
	// Relative sizes such as `.9em` stay, since they follow a parent that is scaled already; on
	// the root they need an extra rule, where 90% becomes 180%. A custom property gets a scaled
	// copy with its own name, because the same variable may also set a width, which must not grow.
	const larger = { scaleFactor: 2, rootClasses: ["root"] };
	// Colours are replaced by their role and brightness. A dark ground such as `#333` becomes
	// `#222`, written as 34, and a light one `#111`, written as 17. Letters in `#999` become 221
	// when no ground is known but 238 on a dark ground, even if an ancestor's rule sets it. The
	// background of an `hr` that is 1px high counts as a line and gets the colour of letters.
	const palette = {
		accent: "#00f",
		backgroundDark: "#222",
		backgroundLight: "#111",
		foregroundDark: "#ddd",
		foregroundLight: "#eee",
	};

	// Rows give plugin, options, input and output. In the spacing rows, vertical writing turns
	// each side a quarter: top goes to left, right to top, bottom to right and left to bottom, so
	// `1px 2px 3px 4px` becomes `2px 3px min(4px, 2em) 1px`, with the new bottom capped at 2em.
	// This happens only if the root itself is vertical; a vertical paragraph or class further down
	// leaves its margins alone. In the sibling rows, marks in an attribute replace neighbours that
	// a page may lack, and each rewritten step has its own number.
	it.each<[StylesheetPluginName, unknown, string, string]>([
		[
			"vhToPx",
			{ pageHeight: 640 },
			"a{height:calc(50vh - 1px);top:-5DVH;width:5vw}",
			"a {height: calc(320px - 1px);top: -32px;width: 5vw}",
		],
		["fontScale", larger, "p{font-size:10px;line-height:12pt}", "p {font-size: 20px;line-height: 24pt}"],
		["fontScale", larger, "p{font:bold 10px/1.5em 'A 3px'}", "p {font: bold 20px/1.5em 'A 3px'}"],
		["fontScale", larger, "p{font-size:.9em}q{font-size:small}", "p {font-size: .9em} q {font-size: 26px}"],
		["fontScale", larger, "html,body{font-size:90%}", "html,body {font-size: 90%} html {font-size: 180%}"],
		[
			"fontScale",
			larger,
			".root,b{font-size:1em}.root p,.roots{font-size:2em}",
			".root,b {font-size: 1em} .root:where(:root) {font-size: 2em} .root p,.roots {font-size: 2em}",
		],
		[
			"fontScale",
			larger,
			"body{font-size:medium;border-width:medium}",
			"body {font-size: 100%;border-width: medium}",
		],
		[
			"fontScale",
			larger,
			":root{--a:10px;--b:var(--a)}p{font-size:var(--b)}q{width:var(--a)}",
			":root {--a: 10px;--a-lumestra-size: 20px;--b: var(--a);--b-lumestra-size: var(--a-lumestra-size)} " +
				"p {font-size: var(--b-lumestra-size)} q {width: var(--a)}",
		],
		[
			"customPalette",
			palette,
			"p{--a:#000;color:var(--a);background:var(--a)}q{color:var(--none,#000)}",
			"p {--a: #000;--a-lumestra-text: rgb(221, 221, 221);--a-lumestra-ground: rgb(34, 34, 34);" +
				"color: var(--a-lumestra-text);background: var(--a-lumestra-ground)} q {color: var(--none,rgb(221, 221, 221))}",
		],
		[
			"customPalette",
			palette,
			"p{color:oklch(.9 0 0);background:color-mix(in srgb,red,blue)}q{color:windowtext}b{color:initial;border:0 solid}",
			"p {color: rgb(238, 238, 238);background: rgb(17, 17, 17)} q {color: rgb(221, 221, 221)} " +
				"b {color: rgb(221, 221, 221);border: 0 solid}",
		],
		[
			"lineHeightScale",
			{ scaleFactor: 1.5 },
			"p{line-height:2}q{line-height:normal}",
			"p {line-height: 3} q {line-height: 1.8}",
		],
		[
			"lineHeightScale",
			{ scaleFactor: 1.5 },
			"p{font:1em/2 a}q{font:1em a}",
			"p {font: 1em/3 a} q {font: 1em/1.8 a}",
		],
		[
			"textAlign",
			{ defaultAlignment: "left", preserved: ["center"] },
			"p{text-align:justify}h1{text-align:center}",
			"p {text-align: left} h1 {text-align: center}",
		],
		[
			"touchAction",
			{ fullTouchActionSupport: true, nativePanXAllowed: false, nativePanYAllowed: true },
			"a{touch-action:none}",
			"a {touch-action: pan-y}",
		],
		[
			"namespaceRemover",
			null,
			"@namespace svg 'x';svg|a,[epub|type~='b']{c:d}",
			"a,[epub\\:type~='b'] {c: d}",
		],
		[
			"vendorUnprefixer",
			null,
			"a{-epub-hyphens:auto;-epub-text-combine:horizontal}",
			"a {-epub-hyphens: auto;hyphens: auto;-epub-text-combine: horizontal;text-combine-upright: all}",
		],
		[
			"vendorUnprefixer",
			null,
			"a{-webkit-hyphens:auto;-moz-hyphens:none}b{-ms-flex:1;flex:2}",
			"a {-webkit-hyphens: auto;hyphens: auto;-moz-hyphens: none} b {-ms-flex: 1;flex: 2}",
		],
		[
			"firstPseudoSelectorRewriter",
			null,
			"p:first-child b{c:d}",
			"p:first-child:not(:where([data-lumestra-fragmented-at-start] > :not([data-lumestra-first-child]))) b {c: d}",
		],
		[
			"firstPseudoSelectorRewriter",
			null,
			"p:last-child{c:d}",
			"p:last-child:not(:where([data-lumestra-fragmented-at-end] > :not([data-lumestra-last-child]))) {c: d}",
		],
		[
			"firstPseudoSelectorRewriter",
			null,
			"p::first-letter{c:d}",
			"p:not(:where([data-lumestra-fragmented-at-start]))::first-letter {c: d}",
		],
		[
			"phoneColors",
			{ isPageDark: false },
			"@supports (color-scheme:dark){a{b:c}}@media print,(prefers-color-scheme:dark){a{b:c}}@media not (prefers-color-scheme:dark){a{color-scheme:dark light}}",
			"@supports (color-scheme:dark) { a {b: c} } @media print,(grid) { a {b: c} } @media not (grid) { a {color-scheme: light} }",
		],
		[
			"siblingSelectorRewriter",
			null,
			"h1+p+p{c:d}p+p{text-indent:1em}",
			'p:is(p:is(h1 + *, :where([data-lumestra-sibling-marks~="0"])) + *, :where([data-lumestra-sibling-marks~="1"])) {c: d} p+p {text-indent: 1em}',
		],
		[
			"siblingSelectorRewriter",
			null,
			"tr.a:nth-child(2n) b,h1 ~ p > q::before,a[b~=c]{d:e}",
			'tr.a:is(:nth-child(2n):not(:where([data-lumestra-siblings-marked] > *)), [data-lumestra-sibling-marks~="0"]) b, p:is(h1 ~ *, :where([data-lumestra-sibling-marks~="1"])) > q::before, a[b~=c] {d: e}',
		],
		[
			"unsupportedReflowDeclarationRemover",
			null,
			"a{-epub-writing-mode:vertical-rl;column-count:2;position:fixed;break-before:page;display:block}",
			"a {break-before: page;display: block;transform: translate(0)}",
		],
		[
			"turnVerticalSpacing",
			{ rootClasses: ["v"] },
			"html{writing-mode:vertical-rl;margin:1px 2px 3px 4px}p{margin-left:12em;padding:auto 1em}",
			"html {writing-mode: vertical-rl;margin: 2px 3px min(4px, 2em) 1px} p {margin-bottom: min(12em, 2em);padding: 1em auto min(1em, 2em) auto}",
		],
		[
			"turnVerticalSpacing",
			{ rootClasses: ["v"] },
			"body.v{-epub-writing-mode:vertical-lr}p{margin:1px 2px 3px;padding-right:5px}",
			"body.v {-epub-writing-mode: vertical-lr} p {margin: 2px 3px min(2px, 2em) 1px;padding-bottom: min(5px, 2em)}",
		],
		[
			"turnVerticalSpacing",
			{ rootClasses: ["v"] },
			"body p,.h{writing-mode:vertical-rl;margin-left:1px}",
			"body p,.h {writing-mode: vertical-rl;margin-left: 1px}",
		],
		[
			"turnVerticalSpacing",
			{ rootClasses: ["v"] },
			".v{writing-mode:vertical-rl}.h{writing-mode:horizontal-tb}.v p{margin-top:2em;border-right:1px solid;border:0;border-width:1px 0 0 0}",
			".v {writing-mode: vertical-rl} .h {writing-mode: horizontal-tb} .v p {margin-left: 2em;border-top: 1px solid;border: 0;border-width: 0 0 0 1px}",
		],
		[
			"defaultCss",
			{
				preventContextMenu: false,
				preventContextMenuOnMediaElements: false,
				webkitUserSelectRemoverEnabled: true,
			},
			"a{-webkit-user-select:none;b:c}",
			"a {b: c}",
		],
		[
			"backgroundImageFilter",
			{ jobId: 1 },
			".unused::before{background:url(a) red}.used:hover{background:url(b)}@keyframes unused{to{background:url(a)}}",
			'.unused::before {background: url("data:,") red} .used:hover {background: url(b)} @keyframes unused { to {background: url(a)} }',
		],
		[
			"customPalette",
			palette,
			"p{color:#333;background:rgba(250,250,250,.5) url(red)}",
			"p {color: rgb(221, 221, 221);background: rgba(17, 17, 17, 0.5) url(red)}",
		],
		[
			"customPalette",
			palette,
			"a:link{color:navy}p{border:1px solid white;color:inherit}",
			"a:link {color: rgb(0, 0, 255)} p {border: 1px solid rgb(238, 238, 238);color: inherit}",
		],
		[
			"customPalette",
			palette,
			"p{color:#999}q{color:#999;background:#333}b a{color:#fff}",
			"p {color: rgb(221, 221, 221)} q {color: rgb(238, 238, 238);background: rgb(34, 34, 34)} " +
				"b a {color: rgb(238, 238, 238)}",
		],
		[
			"customPalette",
			palette,
			"hr{border:0;height:1px;background:#ccc}p hr.a{background:white url(a.png)}",
			"hr {border: 0;height: 1px;background: rgb(221, 221, 221)} p hr.a {background: rgb(17, 17, 17) url(a.png)}",
		],
		[
			"customPalette",
			palette,
			".a{fill:#fff;stroke:#000}.b{fill:#fcc}",
			".a {fill: rgb(17, 17, 17);stroke: rgb(221, 221, 221)} .b {fill: rgb(58, 17, 17)}",
		],
		[
			"customPalette",
			palette,
			".a{background:#333}.a p{color:#999}",
			".a {background: rgb(34, 34, 34)} .a p {color: rgb(238, 238, 238)}",
		],
	])("%s %j: %s", async (name, options, css, expected) => {
		// The table holds options of different plugins in one column, so their type is lost and
		// has to be cast away.
		expect((await run(name, options as never, css)).css).toBe(expected);
	});

	it("let letters on dark grounds be light where those of the page are dark", async () => {
		// Here the page is white and its letters are dark brown, `#321`, which would be hard to
		// read on a ground that stays dark.
		const sepia = { ...palette, backgroundLight: "#fff", foregroundDark: "#321" };
		const { attribute, before, css } = await run("customPalette", sepia, ".a{background:#333}", {
			attribute: "background:rgba(0,0,0,.1);color:#999",
		});
		const ink = "--lumestra-ink-on-dark";
		// The dark ground also sets a variable with the light letter colour, 238, which elements
		// inside it inherit.
		expect(css).toBe(`.a {background: rgb(34, 34, 34);${ink}: rgb(238, 238, 238)}`);
		// Black at a tenth of its strength lets the ground behind it show, so it does not decide
		// the letter colour. The variable is inherited instead, and without a dark ancestor the
		// fallback 51, 34, 17 (`#321`) applies.
		expect(attribute).toContain(`;${ink}: inherit;color: var(${ink}, rgb(51, 34, 17))`);
		// Links follow the same variable and fall back to the accent colour on the page's own
		// ground.
		expect(before).toContain(`:where(a[href]) {color: var(${ink}, rgb(0, 0, 255))}`);
	});

	it("also rewrite style attributes", async () => {
		const { attribute } = await run("fontScale", larger, "", {
			attribute: "font-size:10px;top:1px",
		});
		expect(attribute).toBe("font-size: 20px;top: 1px");
	});

	it("leave out custom CSS that is no text", async () => {
		const { before, after } = await run("customCss", { cssBefore: ["a{b:c}", 5], cssAfter: ["d{e:f}"] }, "");
		// The number in `cssBefore` is skipped without failing, and its neighbour is still used.
		expect([before, after]).toEqual(["a {b: c}", "d {e: f}"]);
	});
});

describe("import", () => {
	// The two stylesheets import each other, so following each import blindly would not end. The
	// address on `//cdn` is outside the publication and cannot be put in place.
	const files = {
		"css/a.css": "@import 'sub/b.css' print; a{b:url(a.png)}",
		"css/sub/b.css": "@import '../a.css'; @import '//cdn/c.css'; @namespace e 'e'; b{c:d}",
	};

	it("puts rules in place, inside the conditions of the import", async () => {
		const { css } = await run("import", null, "@import url(a.css) layer(x) supports(top:0) screen;c{d:e}", {
			files,
		});
		expect(css).toBe(
			"@import url(\"https://cdn/c.css\") print; @namespace e 'e'; @media screen { @layer x { @supports (top:0) { @media print { b {c: d} } a {b: url(a.png)} } } } c {d: e}",
		);
	});

	it("ignores what browsers ignore", async () => {
		expect((await run("import", null, "c{d:e}@import 'a.css';", { files })).css).toBe("c {d: e}");
		expect((await run("import", null, "@import 'missing.css';c{d:e}", { files })).css).toBe("c {d: e}");
	});

	it("ends when every stylesheet imports the next one twice", async () => {
		// Without a limit the copies would double at each of the 30 levels, up to about a billion
		// for the last one.
		const chain = Object.fromEntries(
			Array.from({ length: 30 }, (_, index) => [
				`css/${index}.css`,
				`@import '${index + 1}.css';@import '${index + 1}.css';a{b:c}`,
			]),
		);
		const { css } = await run("import", null, "@import '0.css';", { files: chain });
		// Splitting gives one part more than there are copies, so this allows at most 298 of them.
		expect(css.split("a {b: c}").length).toBeLessThan(300);
	});
});

describe("urlLoader", () => {
	const files = { "img/a.svg": "A", "css/b.png": "B" };
	// Covers a fragment, a `URL` in capitals, a bare string within `image-set`, and `url(#e)`,
	// which points into the document itself and must stay as it is. The remote import is dropped
	// because remote resources are not allowed in this test.
	const css = "@import '//cdn/x.css';a{b:url(../img/a.svg#i) URL('b.png');c:image-set('b.png' 1x);d:url(#e)}";

	it("refers to loaded resources", async () => {
		const { css: rewritten } = await run("urlLoader", { allowRemoteResources: false, inline: false }, css, {
			files,
		});
		// `../img/a.svg` starts from the folder of the stylesheet and so finds "A"; its fragment
		// `#i` is put back behind the loaded address.
		expect(rewritten).toBe('a {b: url("blob:A#i") url("blob:B");c: image-set(url("blob:B") 1x);d: url(#e)}');
	});

	it("drops what is missing, and what is remote unless that is allowed", async () => {
		const remote = "a{b:url(none.png) url(//cdn/a.png)}@font-face{src:url(//cdn/f.ttf)}";
		const run2 = async (allowRemoteResources: boolean) =>
			(await run("urlLoader", { allowRemoteResources, inline: true }, remote)).css;
		// The empty address `data:,` takes the place of what cannot be had, so the declaration
		// stays valid and the other images in it still count.
		expect(await run2(false)).toBe('a {b: url("data:,") url("data:,")} @font-face {src: url("data:,")}');
		// Allowing remote resources does not help `none.png`, which belongs to the publication and
		// is missing.
		expect(await run2(true)).toBe(
			'a {b: url("data:,") url("https://cdn/a.png")} @font-face {src: url(//cdn/f.ttf)}',
		);
	});

	it("drops rules that nobody knows if they hold addresses", async () => {
		const unknown = "@future{a{b:url(//cdn/a.png)}}@later{c:d}";
		const options = { allowRemoteResources: false, inline: false };
		expect((await run("urlLoader", options, unknown)).css).toBe("@later{c:d}");
	});

	it("resolves style attributes against the document", async () => {
		const { attribute } = await run("urlLoader", { allowRemoteResources: false, inline: true }, "", {
			files,
			attribute: "background:url('../img/a.svg')",
		});
		// Resolved against the document in `text/`, `../img/a.svg` is `img/a.svg`, and inlining
		// gives it the prefix `data:`.
		expect(attribute).toBe('background: url("data:A")');
	});
});

describe("fontLoader", () => {
	it("takes the first source that can be had and names the families", async () => {
		// The later `src` replaces the earlier one, as in CSS, so `a.eot` is not considered.
		const face =
			"@font-face{font-family:'My Font';src:url(a.eot);src:url(x.woff),local(b),url(a.otf) format('opentype'),url(c.ttf)}";
		const { css, result, before } = await run(
			"fontLoader",
			{ inline: false, defaultFontFamily: "Georgia, serif", fontSet: null },
			`${face}@font-face{font-family:Gone;src:url(gone.otf)}`,
			{ files: { "css/a.otf": "A", "css/c.ttf": "C" } },
		);
		// `x.woff` is missing and is skipped. `local(b)` stays, but nobody can tell whether the
		// device has it, so the search goes on to `a.otf`, which ends it before `c.ttf`. The
		// second face finds no source, so it is emptied and its family is not reported.
		expect(css).toBe(
			"@font-face {font-family: 'My Font';src: local(b), url(\"blob:A\") format('opentype')} @font-face {}",
		);
		// `:where` has no specificity, so a font that the book sets on its root wins over this
		// default.
		expect(before).toBe(":where(:root) {font-family: Georgia, serif}");
		expect(result).toEqual({ fontFamilyNames: ["My Font"] });
	});

	it.each([
		["p:before{content:''}q{content:none}", []],
		["li:before{content:'\\2767'}", ["F"]],
	])("loads no font for a document without text, unless its styles write some: %s", async (css, families) => {
		// Adds the rules that the reader itself puts after those of the book, to make sure that
		// they do not count as written text and cause a font to load.
		const own = await run("defaultReflowableCss", { removeTopMarginsOnFragmentedElements: true }, "");
		const { result } = await run(
			"fontLoader",
			{ inline: false, defaultFontFamily: null, fontSet: null, isTextless: true },
			`@font-face{font-family:F;src:url(a.otf)}${css}${own.after}`,
			{ files: { "css/a.otf": "A" } },
		);
		// Empty content and `none` write nothing, so no font is needed; the character `\2767` has
		// to be drawn, and so `F` is loaded.
		expect(result).toEqual({ fontFamilyNames: families });
	});

	it("adds the host's fonts and skips what it cannot read", async () => {
		// Mixes usable entries with ones that must be skipped: a function as a value, a face that
		// is a plain string, a value whose brace would end the rule early, an entry without a
		// selector and a selector with an open brace.
		const fontSet = {
			defaults: { fontFamily: "Own", onClick: () => {} },
			fontFaces: [{ fontFamily: "Own", src: "url(https://host/own.woff2)" }, "?"],
			selectors: [{ selector: "h1", fontFamily: "Own", top: "0} a{b:c" }, {}, { selector: "a{" }],
		};
		const { before, after, result } = await run(
			"fontLoader",
			{ inline: false, defaultFontFamily: null, fontSet },
			"",
		);
		expect(before).toBe(
			"@font-face {font-family: Own;src: url(https://host/own.woff2)} :where(:root) {font-family: Own}",
		);
		// The rule for `h1` survives without its `top`. It stands after the book's styles and is
		// marked important, so that the host's choice wins.
		expect(after).toBe("h1 {font-family: Own !important}");
		expect(result).toEqual({ fontFamilyNames: ["Own"] });
	});
});

describe("plugins that report", () => {
	it("animationExtractor", async () => {
		const { css, attribute, result } = await run(
			"animationExtractor",
			null,
			"@media print{a{transition:top 1s;b:c}}d:hover{animation:e 1s}",
			{ attribute: "transition:left 2s;animation-name:f" },
		);
		expect(css).toBe("@media print { a {b: c} } d:hover {animation: e 1s}");
		expect(attribute).toBe("animation-name: f");
		expect(result).toEqual({
			pauseAnimationStylesheet:
				"d:hover {-webkit-animation-play-state: paused !important;animation-play-state: paused !important}\n",
			transitionStylesheet: "@media print {\na {transition: top 1s}\n}\n",
			transitionDeclarations: [{ index: 0, declarationCss: "transition: left 2s" }],
			pauseAnimationDeclarationsIndexes: [0],
		});
	});

	// Just left and right margins count, so `-1em 0` and a negative indent report nothing.
	// Selectors are widened to what can be looked up in a document: `a:hover > ::before` loses its
	// pseudo-class and pseudo-element and becomes `a > *`, and the prefix in `e|p` becomes `*`.
	it.each([
		["p{margin:0 1em 0 -1em}", ["p"]],
		["p{margin:-1em 0}q{text-indent:-1em}", []],
		["a:hover > ::before{margin-left:-2px}", ["a > *"]],
		["e|p:not(:focus){margin-inline:-2px 0}", ["*|p"]],
	])("negativeMarginDetector: %s", async (css, selectors) => {
		const { result } = await run("negativeMarginDetector", null, css);
		expect(result).toEqual({ negativeHorizontalMarginSelectors: selectors });
	});

	it.each([
		["body{background:#fff url(a)}", "rgb(255, 255, 255)"],
		["html{background-color:red!important}html{background:blue}body{background:#fff}", "rgb(255, 0, 0)"],
		["@media print{body{background:red}}p{background:red}", ""],
	])("pageBackgroundGetter: %s", async (css, backgroundColor) => {
		expect((await run("pageBackgroundGetter", null, css)).result).toEqual({ backgroundColor });
	});
});
