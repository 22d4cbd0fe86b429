/*
 * Draws MathML elements with plain CSS boxes, through one stylesheet that is added to the
 * document's styles. Rows and tokens stay inline, fractions and limits become columns, and
 * matrices become CSS tables. Where MathML writes something after its base but shows it above or
 * in front, as the limit of `mover` or the index of `mroot`, `order: -1` moves it there without
 * touching the document. A root is a character in front of the content, with borders as the line
 * over it.
 */
import type { StylesheetPlugin } from "../StylesheetPlugin.ts";

// Flex boxes also drop the white space between elements, which formulas are full of.
const fallbackCss = `
	math, mrow, mfenced, mi, mn, mo, ms, mtext, mstyle, mpadded, merror, menclose, semantics, msub, msup, msubsup {
		display: inline;
	}
	math {font-style: normal; text-indent: 0; line-height: 1.3}
	math[display="block"] {display: block; margin: 1em 0; text-align: center}
	annotation, annotation-xml, maction > :not(:first-child) {display: none}
	mphantom {visibility: hidden}
	mi {font-style: italic}
	mi[mathvariant="normal"], mn, mo, mtext {font-style: normal}
	mo {margin: 0 0.15em}
	mo[fence="true"], mo[stretchy="false"], msub > mo, msup > mo, munder > mo, mover > mo {margin: 0}

	mfrac, munder, mover, munderover {
		display: inline-flex; flex-direction: column; align-items: center; vertical-align: middle;
		text-align: center;
	}
	mfrac > * {padding: 0 0.2em}
	munder > *, mover > *, munderover > * {line-height: 1.1}
	mfrac > :first-child {align-self: stretch; border-bottom: 1px solid currentColor}
	munder > :nth-child(2), munderover > :nth-child(2) {font-size: 0.7em}
	mover > :nth-child(2), munderover > :nth-child(3) {order: -1; font-size: 0.7em}

	msqrt, mroot {display: inline-flex; align-items: baseline}
	msqrt::before, mroot::before {content: "\\221A"}
	msqrt > *, mroot > :first-child {border-top: 1px solid currentColor}
	mroot > :nth-child(2) {order: -1; align-self: flex-start; font-size: 0.6em}

	msub > :nth-child(2), msubsup > :nth-child(2) {vertical-align: sub; font-size: 0.7em; line-height: 1}
	msup > :nth-child(2), msubsup > :nth-child(3) {vertical-align: super; font-size: 0.7em; line-height: 1}

	mtable {display: inline-table; vertical-align: middle; text-align: center}
	mtr, mlabeledtr {display: table-row}
	mtd {display: table-cell; padding: 0.2em 0.4em}
`;

/** Lays out formulas with what every web view knows, where MathML would be one line of text. */
export const mathMLFallback: StylesheetPlugin<"mathMLFallback"> = (styles) => {
	// Goes before the book's rules, so that at equal weight the book's own win. The doubled
	// backslash in the template string leaves `\221A` for CSS, the escape of the root sign.
	styles.addBefore(fallbackCss);
};
