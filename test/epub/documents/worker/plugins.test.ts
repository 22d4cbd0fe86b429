import { describe, expect, it } from "vitest";
import type {
	ElementPairs,
	StylesheetPluginName,
	StylesheetPluginOptions,
} from "../../../../src/epub/documents/stylesheets/stylesheetPluginTypes.ts";
import type { DocumentResources } from "../../../../src/epub/documents/worker/DocumentResources.ts";
import { DocumentStyles } from "../../../../src/epub/documents/worker/DocumentStyles.ts";
import { parseDeclarationList, parseStylesheet } from "../../../../src/epub/documents/worker/parseCss.ts";
import { runPlugin } from "../../../../src/epub/documents/worker/runPlugin.ts";
import { writeDeclarations, writeRules } from "../../../../src/epub/documents/worker/writeCss.ts";

const folder = "https://book/css/";

/** A publication below https://book/ whose files are stylesheets, or images and fonts that exist when listed. */
function createResources(files: Record<string, string> = {}): DocumentResources {
	const find = async (url: string) => files[url.replace("https://book/", "")] ?? null;
	return {
		resolveUrl: async (href: string, baseUrl: string) => {
			const url = href.startsWith("data:") ? "data:,limited" : new URL(href, baseUrl).href;
			return {
				url,
				accepted: url.startsWith("https://book/"),
				supportedByBrowser: false,
				drawingSize: url.endsWith("svg") ? 1_500_000 : 0,
			};
		},
		fetchStylesheet: async (url: string) => {
			const css = await find(url);
			return css === null ? null : parseStylesheet(css);
		},
		fetchImage: async ({ url }: { url: string }, inline: boolean) =>
			(await find(url)) && {
				url: `${inline ? "data:" : "blob:"}${await find(url)}`,
				metadata: {
					url,
					pixels: url.endsWith("large.png") ? 10_000_000 : 1_000_000,
					tags: url.endsWith("large.svg") ? 100_000 : 0,
				},
			},
		fetchFontUrl: async (url: string) => (await find(url)) && `blob:${await find(url)}`,
		countMatches: async (_id: number, selectors: string[]) =>
			selectors.map((text) => (text.includes("unused") ? 0 : text.length)),
	} as unknown as DocumentResources;
}

const createPairs = (pairs: Partial<ElementPairs> = {}): ElementPairs => ({
	siblings: 0,
	ancestors: 0,
	depth: 1,
	elements: 0,
	...pairs,
});

async function run<Name extends StylesheetPluginName>(
	name: Name,
	options: StylesheetPluginOptions[Name],
	css: string,
	{ files, attribute = "" }: { files?: Record<string, string>; attribute?: string } = {},
) {
	const styles = new DocumentStyles(
		"https://book/text/1.xhtml",
		[{ baseUrl: `${folder}main.css`, rules: parseStylesheet(css) }],
		[{ declarations: parseDeclarationList(attribute) }],
	);
	const result = await runPlugin({ name, options } as never, styles, createResources(files));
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

describe("plugins that rewrite declarations and selectors", () => {
	const counters = "counter(a) ".repeat(30).trim();
	const picture = `url("data:image/png;base64,${"A".repeat(2000)}")`;
	const palette = {
		accent: "#00f",
		backgroundDark: "#222",
		backgroundLight: "#111",
		foregroundDark: "#ddd",
		foregroundLight: "#eee",
	};

	it.each<[StylesheetPluginName, unknown, string, string]>([
		[
			"vhToPx",
			{ pageHeight: 640 },
			"a{height:calc(50vh - 1px);top:-5DVH;width:5vw}",
			"a {height: calc(320px - 1px);top: -32px;width: 5vw}",
		],
		[
			"fontScale",
			{ scaleFactor: 2 },
			"p{font-size:10px;line-height:12pt}",
			"p {font-size: 20px;line-height: 24pt}",
		],
		["fontScale", { scaleFactor: 2 }, "p{font:bold 10px/1.5em 'A 3px'}", "p {font: bold 20px/1.5em 'A 3px'}"],
		[
			"fontScale",
			{ scaleFactor: 2 },
			"p{font-size:.9em}q{font-size:small}",
			"p {font-size: .9em} q {font-size: 26px}",
		],
		[
			"fontScale",
			{ scaleFactor: 2 },
			"html,body{font-size:90%}",
			"html,body {font-size: 90%} html {font-size: 180%}",
		],
		[
			"fontScale",
			{ scaleFactor: 2 },
			"body{font-size:medium;border-width:medium}",
			"body {font-size: 100%;border-width: medium}",
		],
		[
			"fontScale",
			{ scaleFactor: 2 },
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
			"siblingSelectorRewriter",
			null,
			"tr.a:nth-child(2n) b,h1 ~ p > q::before,a[b~=c]{d:e}",
			'tr.a:is(:nth-child(2n):not(:where([data-lumestra-siblings-marked] > *)), [data-lumestra-sibling-marks~="0"]) b, p:is(h1 ~ *, :where([data-lumestra-sibling-marks~="1"])) > q::before, a[b~=c] {d: e}',
		],
		[
			"selectorLimit",
			createPairs({ siblings: 3_600_000, ancestors: 72_000 }),
			"a~b{c:d}a:has(b){c:d}a~c{c:d}[a~=b] c{c:d}a > b{&{c:d}&{&{&{&{c:d}}}}}",
			"a~b {c: d} a:has(b) {c: d} [a~=b] c {c: d} a > b {&{c:d}}",
		],
		[
			"selectorLimit",
			createPairs({ siblings: 30_000_000 }),
			"a:nth-child(2n of b){c:d}a:nth-child(2n){c:d}a~b{c:d}a:has(b){c:d}.a\\:b-1\\/2{c:d}",
			"a:nth-child(2n of b) {c: d} a:nth-child(2n) {c: d} a:has(b) {c: d} .a\\:b-1\\/2 {c: d}",
		],
		[
			"selectorLimit",
			createPairs({ siblings: 100_000_000 }),
			"a:nth-last-child(2){c:d}a:nth-last-of-type(2){c:d}a:nth-child(2){c:d}a:nth-of-type(1){c:d}",
			"a:nth-last-child(2) {c: d} a:nth-child(2) {c: d}",
		],
		[
			"paintLimit",
			{ elements: 5000, lines: 5000 },
			"a{box-shadow:0 0 9px red;text-shadow:0 0 5em red,0 0 5em red;stroke-dasharray:.1 2;filter:blur(2px) hue-rotate(90deg)}",
			"a {box-shadow: 0 0 9px red;stroke-dasharray: .1 2;filter: blur(2px) hue-rotate(90deg)}",
		],
		[
			"paintLimit",
			{ elements: 500, lines: 0 },
			`a{box-shadow:${"1px 0 red,".repeat(39)}1px 0 red}b{text-shadow:${"1px 0 red,".repeat(40)}1px 0 red}`,
			`a {box-shadow: ${"1px 0 red,".repeat(39)}1px 0 red}`,
		],
		[
			"paintLimit",
			{ elements: 5000, lines: 5000 },
			":root{--a:.001}a{stroke-dasharray:var(--a);filter:url(b.svg#c);b:c}a{&{filter:blur(99px)}b:c}",
			":root {--a: .001} a {b: c} a {b: c}",
		],
		[
			"paintLimit",
			{ elements: 5000, lines: 5000, sources: ["b", "c"] },
			"a{fill:url(#a);stroke:url('#%62') red;mask:url(#\\63 );marker:url(#d) red;background:url(b.svg#e)}",
			"a {fill: none;stroke: url('#%62') red;mask: url(#\\63 );marker: red;background: url(b.svg#e)}",
		],
		[
			"selectorLimit",
			createPairs({ elements: 4200 }),
			Array.from({ length: 600 }, (_, index) => `p:not(.a${index}){}.a${index} q{}`).join("") +
				"p{c:d}p q{c:d}",
			"p q {c: d}",
		],
		["selectorLimit", createPairs({ elements: 1_000_000 }), "a{c:d}a{c:d}b{c:d}", "a {c: d} b {c: d}"],
		[
			"selectorLimit",
			createPairs({ ancestors: 10_000, depth: 100 }),
			`a:is(:is(:is(b *) *) *){c:d}a *{& *{& *{c:d}}}[a*=${"b".repeat(300)}]{c:d}a:is(b *) *{& b{c:d}}`,
			"a:is(b *) * {& b{c:d}}",
		],
		[
			"selectorLimit",
			createPairs(),
			`a{${"&".repeat(100)}{${"&".repeat(100)}{${"&".repeat(100)}{c:d}}}}b{&:hover,& i{&:focus,q{c:d}}}`,
			"b {&:hover,& i{&:focus,q{c:d}}}",
		],
		[
			"selectorLimit",
			createPairs({ elements: 33_000 }),
			`:root{--a:${"b ".repeat(300)}}a{--b:rgb(var(--a))}a{c:${"d,".repeat(300)}}i::highlight(a){c:d}a,i{c:d}`,
			`:root {--a: ${"b ".repeat(300).trim()}} a,i {c: d}`,
		],
		[
			"valueLimit",
			createPairs(),
			`a{content:counter(a) '. '}a{content:${picture}}b{c\\6fntent:${counters}}c{&:before{content:${counters}}}`,
			`a {content: counter(a) '. '} a {content: ${picture}}`,
		],
		[
			"valueLimit",
			createPairs(),
			`:root{--a:var(--b) var(--b);--b:${counters.slice(200)};--c:'x'}a{content:var(--a)}b{content:var(--c)}`,
			`:root {--a: var(--b) var(--b);--b: ${counters.slice(200)};--c: 'x'} b {content: var(--c)}`,
		],
		[
			"valueLimit",
			createPairs({ elements: 9000 }),
			`a{content:'${"a".repeat(200)}'}b{content:'b' counter(a) counter(b) counter(c)}c{list-style:'${"a".repeat(200)}'}`,
			"b {content: 'b' counter(a) counter(b) counter(c)}",
		],
		[
			"valueLimit",
			createPairs({ elements: 9000 }),
			"a{background:red fixed}b{background:url(fixed.png)}c{contain:strict}body{background:red fixed}",
			"b {background: url(fixed.png)} body {background: red fixed}",
		],
		[
			"valueLimit",
			createPairs({ siblings: 5_000_000 }),
			"a{grid-auto-flow:dense}b{grid-template-columns:repeat(500,1px)}c{grid-template-columns:100px 1fr}",
			"c {grid-template-columns: 100px 1fr}",
		],
		[
			"valueLimit",
			createPairs(),
			":root{--a:9999}a{grid-area:9/9999}b{grid:repeat(var(--a),1px)/1px}c{grid-template-rows:repeat(100,1fr)}",
			":root {--a: 9999} c {grid-template-rows: repeat(100,1fr)}",
		],
		[
			"valueLimit",
			createPairs(),
			"a{\\61nchor-name:--a;top:1px}b{top:calc(\\61nchor(top) + 1px);left:anchor(--a right);color:red;view-timeline:--t}",
			"a {top: 1px} b {color: red}",
		],
		[
			"valueLimit",
			createPairs(),
			":root{--a:2 / 9px}a{columns:var(--a)}b{columns:2;column-height:9px;position-try-fallbacks:--b,--c}",
			":root {--a: 2 / 9px} b {columns: 2}",
		],
		[
			"valueLimit",
			createPairs(),
			"@counter-style a{system:numeric;symbols:'0' '1';pad:99 '0'}@counter-style b{system:symbolic;symbols:'*' 'dagger'}@counter-style c{symbols:'*'}",
			"@counter-style a {system: numeric;symbols: '0' '1'} @counter-style b {system: symbolic;range: 1 1000} @counter-style c {symbols: '*';range: 1 1000}",
		],
		[
			"valueLimit",
			createPairs(),
			`:root{--a:'${"-".repeat(99)}'}a{hyphenate-character:var(--a)}b{margin:--\\66(1px);hyphenate-character:'='}c{content:--f()}i{top:--f\0()}s{content-visibility:auto}`,
			`:root {--a: '${"-".repeat(99)}'} b {hyphenate-character: '='}`,
		],
		[
			"valueLimit",
			createPairs(),
			`a{color:Revert-Layer;top:1px}b{background:-webkit-cross-fade(red,blue,50%)}c{position-try:flip-block}d{counter-reset:${"e ".repeat(99)}}f{counter-reset:e 1 g}`,
			"a {top: 1px} f {counter-reset: e 1 g}",
		],
		[
			"valueLimit",
			createPairs({ siblings: 5_000_000 }),
			`a{order:1;top:1px;animation:a 1s,b 1s,c 1s,d 1s,e 1s}b{content:${"linear-gradient(red,blue)".repeat(99)}}@property --a{syntax:'*'}c{--b:${"1 ".repeat(400)}}d{--a:${"1 ".repeat(70)}}`,
			`a {top: 1px} @property --a {syntax: '*'} c {--b: ${"1 ".repeat(400).trim()}}`,
		],
		[
			"valueLimit",
			createPairs({ siblings: 5e9 }),
			`html,:root{--a:${"1 ".repeat(99)}}a{--b:var(--a);all:unset}b{--c:1px;margin:var(--c)}c{margin:var(--a)}:root p{--d:${"1 ".repeat(99)}}`,
			`html,:root {--a: ${"1 ".repeat(99).trim()}} b {--c: 1px;margin: var(--c)}`,
		],
		[
			"valueLimit",
			createPairs({ siblings: 5_000_000 }),
			":root{--a:ruby}a{display:var(--a)}b{display:Ruby-Text}c{display:block}",
			":root {--a: ruby} c {display: block}",
		],
		[
			"valueLimit",
			createPairs(),
			`a{offset-path:path('${"M0 0".repeat(999)}')}b{offset-path:path('M0 0')}@keyframes c{to{top:0}}@keyframes d{${"1%,2%{top:0}".repeat(300)}}@keyframes e{to{all:unset}}`,
			"b {offset-path: path('M0 0')} @keyframes c { to {top: 0} } @keyframes d { } @keyframes e { }",
		],
		[
			"valueLimit",
			createPairs({ elements: 5000 }),
			`a{clip-path:path('${"M0 0".repeat(999)}')}b{clip-path:path('M0 0')}`,
			"b {clip-path: path('M0 0')}",
		],
		[
			"valueLimit",
			createPairs(),
			":root{--a:Linear-Gradient(red,blue)}a{shape-outside:var(--a);float:left}b{shape-outside:url(a.png) circle()}",
			":root {--a: Linear-Gradient(red,blue)} a {float: left} b {shape-outside: url(a.png) circle()}",
		],
		[
			"valueLimit",
			createPairs(),
			`a{mask:${"url(a.png),".repeat(60)}url(a.png);background:url(a.png),linear-gradient(red,blue)}`,
			"a {background: url(a.png),linear-gradient(red,blue)}",
		],
		[
			"valueLimit",
			createPairs(),
			":root{--a:url(a.png);--b:image-set('a.png' 1x)}a{shape-outside:var(--a)}b{shape-outside:var(--b)}c{shape-outside:image-set(url(a.png) 1x)}",
			":root {--a: url(a.png);--b: image-set('a.png' 1x)} c {shape-outside: image-set(url(a.png) 1x)}",
		],
		[
			"valueLimit",
			createPairs({ elements: 10_000 }),
			"a{--a:attr(a type(*));content:attr(a);will-change:top;transform-style:preserve-3d;position-try:--b;container:c/size}body{container-type:size}",
			"a {content: attr(a)} body {container-type: size}",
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
			"backgroundImageFilter",
			{ jobId: 1 },
			"h1{background:url(a.svg)}list{list-style:url(a.svg)}.crowded{-webkit-mask:url(a.svg);mask:url(b.png)}",
			'h1 {background: url(a.svg)} list {list-style: url(a.svg)} .crowded {-webkit-mask: url("data:,");mask: url(b.png)}',
		],
		[
			"backgroundImageFilter",
			{ jobId: 1 },
			":root{--a:url(a.svg);--b:url(b.png)}crowded{background:var(--a)}h1{b{mask:url(b.svg)}}@keyframes k{to{mask:url(c.svg)}}",
			':root {--a: url("data:,");--b: url(b.png)} crowded {background: var(--a)} h1 {b{mask:url("data:,")}} @keyframes k { to {mask: url("data:,")} }',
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
		expect((await run(name, options as never, css)).css).toBe(expected);
	});

	it("let text run around pictures that a browser can search for their outlines in a moment", async () => {
		const css = (names: string[]) =>
			names.map((name) => `${name} {shape-outside: url(${name}.png)}`).join(" ");
		const files = Object.fromEntries(
			["a", "large", "overcrowded", "b"].map((name) => [`css/${name}.png`, name]),
		);
		const kept = await run("backgroundImageFilter", { jobId: 1 }, css(["a", "large", "overcrowded", "b"]), {
			files,
		});
		expect(kept.css).toBe(
			css(["a", "large", "overcrowded", "b"]).replace(/(?:large|overcrowded)\.png/g, '"data:,"'),
		);
	});

	it("read a long row of hyphens in a moment", async () => {
		const css = `a {--b: ${"-".repeat(300_000)}}`;
		expect((await run("valueLimit", createPairs(), css)).css === css).toBe(true);
	});

	it("let letters on dark grounds be light where those of the page are dark", async () => {
		const sepia = { ...palette, backgroundLight: "#fff", foregroundDark: "#321" };
		const { attribute, before, css } = await run("customPalette", sepia, ".a{background:#333}", {
			attribute: "background:rgba(0,0,0,.1);color:#999",
		});
		const ink = "--lumestra-ink-on-dark";
		expect(css).toBe(`.a {background: rgb(34, 34, 34);${ink}: rgb(238, 238, 238)}`);
		expect(attribute).toContain(`;${ink}: inherit;color: var(${ink}, rgb(51, 34, 17))`);
		expect(before).toContain(`:where(a[href]) {color: var(${ink}, rgb(0, 0, 255))}`);
	});

	it("also rewrite style attributes", async () => {
		const { attribute } = await run("fontScale", { scaleFactor: 2 }, "", {
			attribute: "font-size:10px;top:1px",
		});
		expect(attribute).toBe("font-size: 20px;top: 1px");
	});

	it("let columns stand in columns once", async () => {
		const pairs = createPairs();
		const css = "a{columns:2!important;b{col\\75mns:2}}c:hover{-webkit-column-count:2}";
		const result = await run("valueLimit", pairs, css, { attribute: "column-width:9px!important" });
		expect(result).toMatchObject({
			css: "a {columns: 2} c:hover {-webkit-column-count: 2}",
			after: `${Array(3).fill(':is(a,c,[style*="column"])').join(" ")} {columns: auto !important}`,
			attribute: "column-width: 9px",
		});
	});

	it("let reflections, grids, flexible boxes, shapes, sticky elements and trimmed lines stand in others of their kind once", async () => {
		const css =
			"a{-webkit-box-reflect:below}b{position:sticky!important}c{position:absolute!important}d{aspect-ratio:1}e{-webkit-box-flex:1}f{grid-template-rows:subgrid}g{text-box:trim-both cap alphabetic}";
		const { after } = await run("valueLimit", createPairs(), css);
		expect(after).toBe(
			":is(a) :is(a) :is(a) {-webkit-box-reflect: none !important} :is(b) :is(b) :is(b) {position: static !important} :is(d) :is(d) :is(d) {aspect-ratio: auto !important} :is(e) :is(e) :is(e) {-webkit-box-flex: 0 !important} :is(f) :is(f) :is(f) {grid-template: none !important} :is(g) :is(g) :is(g) {text-box-trim: none !important}",
		);
	});

	it("let heights in percent stand in each other a few times", async () => {
		const css = "a {height: 50%!important;width: 50%} b {c{max-height:50%}} d {height: 5px}";
		const result = await run("valueLimit", createPairs(), css);
		expect(result.css).toBe("a {height: 50% !important;width: 50%} b {c{max-height:50%}} d {height: 5px}");
		expect(result.after).toContain(`${":is(a,:is(b) c) ".repeat(9)}{height: auto !important;`);
	});

	it("let grids, paddings in percent and outlines stand in each other a few times", async () => {
		const css =
			"a,::after{display:grid}b{&:hover,> c{padding:5%}}d{display:none;padding:0% 1em;outline:medium none}e{outline:auto}";
		const { after } = await run("valueLimit", createPairs(), css);
		const write = (selectors: string, style: string) =>
			`${`:is(${selectors}) `.repeat(9)}{${style} !important}`;
		expect(after).toBe(
			[
				write("a", "display: block"),
				write(":is(b),:is(b) > c", "padding: 0"),
				write("e", "outline: none"),
			].join(" "),
		);
		const turned = await run(
			"valueLimit",
			createPairs(),
			"a{display:grid}b{writing-mode:vertical-rl!important}",
		);
		expect(turned.css).toBe("a {display: grid} b {writing-mode: vertical-rl}");
		expect(turned.after).toContain(`${":is(a) ".repeat(4)}{writing-mode: inherit !important}`);
	});

	it("round sizes of letters where there are too many, and drop what is still too much", async () => {
		const write = (count: number, value: (index: number) => string) =>
			Array.from({ length: count }, (_, index) => `a {font-size: ${value(index)}}`).join(" ");
		const few = write(200, (index) => `${index / 100}px`);
		expect((await run("valueLimit", createPairs(), few)).css).toBe(few);
		const many = write(5000, (index) => `${10 + index / 1000}px`);
		const { css } = await run("valueLimit", createPairs(), `${many} b {font: 12.34px a;width: 12.34px}`);
		const sizes = new Set(css.match(/(?<=size: )[\d.]+/g));
		expect(css.match(/font-size/g)).toHaveLength(5000);
		expect(sizes.size).toBeLessThan(30);
		expect(css).toMatch(/b \{font: 12\.\d+px a;width: 12\.34px\}$/);
		const calculated = write(2000, (index) => `calc(1px * ${index})`);
		expect((await run("valueLimit", createPairs(), calculated)).css.match(/font-size/g)).toHaveLength(250);
		const variables = write(2000, (index) => `var(--a); --a: var(--b); --b: ${10 + index / 1000}px`);
		const properties = (await run("valueLimit", createPairs(), variables)).css.match(/--b: [\d.]+/g);
		expect(new Set(properties).size).toBeLessThan(20);
	});

	it("leave out custom CSS that is no text", async () => {
		const { before, after } = await run("customCss", { cssBefore: ["a{b:c}", 5], cssAfter: ["d{e:f}"] }, "");
		expect([before, after]).toEqual(["a {b: c}", "d {e: f}"]);
	});
});

describe("import", () => {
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
		const chain = Object.fromEntries(
			Array.from({ length: 30 }, (_, index) => [
				`css/${index}.css`,
				`@import '${index + 1}.css';@import '${index + 1}.css';a{b:c}`,
			]),
		);
		const { css } = await run("import", null, "@import '0.css';", { files: chain });
		expect(css.split("a {b: c}").length).toBeLessThan(300);
	});
});

describe("urlLoader", () => {
	const files = { "img/a.svg": "A", "css/b.png": "B" };
	const css = "@import '//cdn/x.css';a{b:url(../img/a.svg#i) URL('b.png');c:image-set('b.png' 1x);d:url(#e)}";

	it("refers to loaded resources", async () => {
		const { css: rewritten } = await run("urlLoader", { allowRemoteResources: false, inline: false }, css, {
			files,
		});
		expect(rewritten).toBe('a {b: url("blob:A#i") url("blob:B");c: image-set(url("blob:B") 1x);d: url(#e)}');
	});

	it("drops what is missing, and what is remote unless that is allowed", async () => {
		const remote = "a{b:url(none.png) url(//cdn/a.png)}@font-face{src:url(//cdn/f.ttf)}";
		const run2 = async (allowRemoteResources: boolean) =>
			(await run("urlLoader", { allowRemoteResources, inline: true }, remote)).css;
		expect(await run2(false)).toBe('a {b: url("data:,") url("data:,")} @font-face {src: url("data:,")}');
		expect(await run2(true)).toBe(
			'a {b: url("data:,") url("https://cdn/a.png")} @font-face {src: url(//cdn/f.ttf)}',
		);
	});

	it("leaves out pictures that would stop the page together with those before them", async () => {
		const names = ["large.png", "a/large.png", "b.png", "large.png", "large.svg", "a/large.svg"];
		const { css: rewritten } = await run(
			"urlLoader",
			{ allowRemoteResources: false, inline: false },
			names.map((name) => `a{b:url(${name})}`).join(""),
			{ files: Object.fromEntries(names.map((name) => [`css/${name}`, name])) },
		);
		const shown = ["blob:large.png", "data:,", "blob:b.png", "blob:large.png", "blob:large.svg", "data:,"];
		expect(rewritten.match(/[^"]+(?="\))/g)).toEqual(shown);
	});

	it("has the page look through drawings that could cost much", async () => {
		const drawing = (content: string) => `"data:image/svg+xml,${encodeURIComponent(content)}"`;
		const costly = drawing("<use/>".repeat(50));
		const load = async (css: string) =>
			(await run("urlLoader", { allowRemoteResources: false, inline: false }, css)).css;
		expect(await load(`a{b:url(${costly});--c:${costly}}@future{d:url(${costly})}`)).toBe(
			'a {b: url("data:,limited");--c: url("data:,limited")}',
		);
		expect(await load(`a{b:url(${drawing("<use/>")})}`)).toContain("use");
	});

	it("resolves style attributes against the document", async () => {
		const { attribute } = await run("urlLoader", { allowRemoteResources: false, inline: true }, "", {
			files,
			attribute: "background:url('../img/a.svg')",
		});
		expect(attribute).toBe('background: url("data:A")');
	});
});

describe("fontLoader", () => {
	it("takes the first source that can be had and names the families", async () => {
		const face =
			"@font-face{font-family:'My Font';src:url(a.eot);src:url(x.woff),local(b),url(a.otf) format('opentype'),url(c.ttf)}";
		const { css, result, before } = await run(
			"fontLoader",
			{ inline: false, defaultFontFamily: "Georgia, serif", fontSet: null },
			`${face}@font-face{font-family:Gone;src:url(gone.otf)}`,
			{ files: { "css/a.otf": "A", "css/c.ttf": "C" } },
		);
		expect(css).toBe(
			"@font-face {font-family: 'My Font';src: local(b), url(\"blob:A\") format('opentype')} @font-face {}",
		);
		expect(before).toBe(":where(:root) {font-family: Georgia, serif}");
		expect(result).toEqual({ fontFamilyNames: ["My Font"] });
	});

	it("names only so many families that the book doesn't hold", async () => {
		const names = Array.from({ length: 1000 }, (_, index) => `f${index}`);
		const { css } = await run(
			"fontLoader",
			{ inline: false, defaultFontFamily: null, fontSet: null },
			`@font-face{font-family:f999;src:url(a.otf)}p{font:1em var(--f)}${names.map((name, index) => `p{--${name}:${index}px;font:1em ${name}}`).join("")}`,
			{ files: { "css/a.otf": "A" } },
		);
		expect(css.match(/f\d+(?=\})/g)).toEqual([...names.slice(0, 300), "f999"]);
	});

	it.each([
		["each has characters of its own", (index: number) => `;unicode-range:U+${index}??`, 300],
		["they share some", (index: number) => `;unicode-range:u+${index}??,U+41-5A`, 50],
		["they have all", (index: number) => `;font-weight:${index}`, 50],
		["their ranges can't be read", (index: number) => `;unicode-range:U+${index}?? U+41`, 50],
	])("loads the faces of a family by their characters: %s", async (_, describeFace, loaded) => {
		const faces = Array.from({ length: 300 }, (_, index) => {
			const family = index % 2 ? "Song" : "song";
			return `@font-face{font-family:${family};src:url(a.otf)${describeFace(index + 100)}}`;
		});
		const { css } = await run(
			"fontLoader",
			{ inline: false, defaultFontFamily: null, fontSet: null },
			faces.join(""),
			{ files: { "css/a.otf": "A" } },
		);
		expect(css.match(/blob:A/g)).toHaveLength(loaded);
	});

	it.each([
		["p:before{content:''}q{content:none}", []],
		["li:before{content:'\\2767'}", ["F"]],
	])("loads no font for a document without text, unless its styles write some: %s", async (css, families) => {
		const own = await run("defaultReflowableCss", { removeTopMarginsOnFragmentedElements: true }, "");
		const { result } = await run(
			"fontLoader",
			{ inline: false, defaultFontFamily: null, fontSet: null, isTextless: true },
			`@font-face{font-family:F;src:url(a.otf)}${css}${own.after}`,
			{ files: { "css/a.otf": "A" } },
		);
		expect(result).toEqual({ fontFamilyNames: families });
	});

	it("adds the host's fonts and skips what it cannot read", async () => {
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
		["*{animation:none}a{animation:b 1s}", ["a"]],
		["a{b:c;&:first-child,> d{e &{animation:b 1s}}}", ["e :is(:is(a):first-child,:is(a) > d)"]],
		["a:hover{&::after{animation:b 1s}}:focus{b{animation:b 1s}}", [":is(a)", ":is(*) b"]],
	])("valueLimit, without rules that stop animations: %s", async (css, queries) => {
		const { result } = await run("valueLimit", createPairs(), css);
		expect(result).toMatchObject({ rules: queries.map((query) => ({ kind: "animation", query })) });
	});

	it.each([
		[
			"a{transform:rotateY(9deg) translate3d(1px,2px,3px) rotateZ(4deg) scale3d(2,2,1)}",
			[/transform: translate\(1px,2px\) rotate\(4deg\) scale\(2,2\) !important/],
		],
		["a{transform:matrix3d(1)}", [/transform: none !important/]],
		["a{--b:9999px;height:var(--b)}", [/^a .*height: auto !important/, /^math :is\(a\) .*width: auto/]],
		["a{height:100vh;border-radius:9999px;margin:0 0 0 -9999px}", []],
		// Only style attributes outweigh what hides the far parts of a chapter.
		["a{display:block!important}", []],
	])("valueLimit, for what is costly in a crowd: %s", async (css, plainStyles) => {
		const { result } = await run("valueLimit", createPairs(), css);
		expect(result).toEqual({
			rules: plainStyles.map((style) => expect.objectContaining({ plainCss: expect.stringMatching(style) })),
			attributes: [],
		});
	});

	it.each([
		["a:focus{outline:thin dotted}b{border-radius:0}", []],
		["a:focus{outline:thin dotted}b{border-radius:0 9px}", ["a"]],
		["a{filter:blur(1px)}b{filter:none}", ["a"]],
	])("paintLimit: %s", async (css, paintedSelectors) => {
		const { result } = await run("paintLimit", { elements: 1, lines: 0, sources: null }, css);
		expect(result).toMatchObject({ paintedSelectors });
	});

	it.each([
		["body{background:#fff url(a)}", "rgb(255, 255, 255)"],
		["html{background-color:red!important}html{background:blue}body{background:#fff}", "rgb(255, 0, 0)"],
		["@media print{body{background:red}}p{background:red}", ""],
	])("pageBackgroundGetter: %s", async (css, backgroundColor) => {
		expect((await run("pageBackgroundGetter", null, css)).result).toEqual({ backgroundColor });
	});
});
