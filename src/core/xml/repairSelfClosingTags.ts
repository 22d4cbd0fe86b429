const voidElements: ReadonlySet<string> = new Set(
	"area base br col embed hr img input link meta param source track wbr".split(" "),
);

const greaterThan = 0x3e;
const quotationMark = 0x22;
const apostrophe = 0x27;
const nameEnds: ReadonlySet<number> = new Set(Array.from("\t\n\f\r />\0", (end) => end.charCodeAt(0)));

/**
 * Gives self-closing tags an end tag, as in `<div></div>` for `<div/>`: the HTML parser ignores the "/" and
 * would put all that follows inside the element. Everything else stays as it is.
 */
export function repairSelfClosingTags(text: string): string {
	let result = "";
	let copied = 0;
	let position = text.indexOf("<");
	while (position >= 0) {
		let end: number;
		if (isLetter(text.charCodeAt(position + 1))) {
			const nameEnd = findNameEnd(text, position + 1);
			end = findTagEnd(text, nameEnd);
			if (text.startsWith("/>", end - 1)) {
				const name = text.slice(position + 1, nameEnd);
				if (!voidElements.has(name.toLowerCase())) {
					result += `${text.slice(copied, end - 1)}></${name}>`;
					copied = end + 1;
				}
			}
		} else {
			end = skipOtherMarkup(text, position + 1);
		}
		position = text.indexOf("<", end);
	}
	return copied === 0 ? text : result + text.slice(copied);
}

function isLetter(code: number): boolean {
	const lowerCase = code | 0x20;
	return lowerCase >= 0x61 && lowerCase <= 0x7a;
}

/** Compares character codes: a chapter can have ten thousands of tags. */
function findNameEnd(text: string, start: number): number {
	let position = start;
	while (position < text.length && !nameEnds.has(text.charCodeAt(position))) {
		position++;
	}
	return position;
}

/** The position of the character that ends a tag, or the end of the text. */
function findTagEnd(text: string, start: number): number {
	for (let position = start; position < text.length; position++) {
		const code = text.charCodeAt(position);
		if (code === greaterThan || code === 0) {
			return position;
		}
		if (code === quotationMark || code === apostrophe) {
			position = text.indexOf(text.charAt(position), position + 1);
			if (position < 0) {
				return text.length;
			}
		}
	}
	return text.length;
}

/** The position after an end tag, a comment or the like; `start` is that of the character after its "<". */
function skipOtherMarkup(text: string, start: number): number {
	switch (text[start]) {
		case "/":
			return isLetter(text.charCodeAt(start + 1)) ? findTagEnd(text, start + 1) : after(text, ">", start + 1);
		case "?":
			return after(text, ">", start + 1);
		case "!":
			if (text.startsWith("--", start + 1)) {
				return skipComment(text, start + 3);
			}
			return text.startsWith("[CDATA[", start + 1)
				? after(text, "]]>", start + 8)
				: after(text, ">", start + 1);
		default:
			return start + 1;
	}
}

/** Comments end where the HTML parser ends them: "<!-->" and "<!--->" are whole comments. */
function skipComment(text: string, start: number): number {
	if (text.startsWith(">", start) || text.startsWith("->", start)) {
		return after(text, ">", start);
	}
	const end = /--!?>/g;
	end.lastIndex = start;
	return end.test(text) ? end.lastIndex : text.length;
}

function after(text: string, terminator: string, start: number): number {
	const index = text.indexOf(terminator, start);
	return index < 0 ? text.length : index + terminator.length;
}
