/**
 * The PDF library collects the signs of a text from left to right and turns Arabic and Hebrew round at its end. These
 * changes have each sign stand where that puts it in its place.
 */
export const rightToLeftText = [
	[
		"    let twoLastCharsPos = 0;\n",
		`    let twoLastCharsPos = 0;
    let signsBefore = "";
    let isHalfSpace = false;
`,
	],
	// Vowel signs are drawn before their letter. The blank to the left of both came between them.
	[
		"        if (!category.isZeroWidthDiacritic && !compareWithLastPosition(scaledDim)) {\n",
		`        if (isVowelSign(glyph.unicode)) {
          signsBefore += turnSign(glyph.unicode);
          textState.translateTextMatrix(charSpacing * textState.textHScale, 0);
          continue;
        }
        if (!category.isZeroWidthDiacritic && !compareWithLastPosition(scaledDim)) {
`,
	],
	[
		"          textChunk.str.push(glyphUnicode);\n",
		`          textChunk.str.push(signsBefore + turnSign(normalizeUnicode(glyphUnicode)));
          signsBefore = "";
`,
	],
	// Office programs draw the half-spaces within Persian words as blanks that say what they mean. Words were parted there.
	[
		`          case OPS.beginMarkedContentProps:
            flushTextContentItem();
`,
		`          case OPS.beginMarkedContentProps:
            isHalfSpace = args[1] instanceof Dict && args[1].get("ActualText") === "\\xfe\\xff\\x20\\x0c";
            if (isHalfSpace) {
              signsBefore += "\\u200c";
              break;
            }
            flushTextContentItem();
`,
	],
	[
		`          case OPS.endMarkedContent:
            flushTextContentItem();
`,
		`          case OPS.endMarkedContent:
            if (isHalfSpace) {
              isHalfSpace = false;
              resetLastChars();
              break;
            }
            flushTextContentItem();
`,
	],
];
