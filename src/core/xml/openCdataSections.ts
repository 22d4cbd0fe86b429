const sectionStart = "<![CDATA[";
const sectionEnd = "]]>";
/** What these hold is taken as it stands. */
const rawTextTag = /<\/?(?:script|style)\b/gi;
const escapes: Readonly<Record<string, string>> = { "&": "&amp;", "<": "&lt;", ">": "&gt;" };

/** The HTML parser knows no such sections: it drops their text up to the first ">" and shows the rest with "]]>". */
export function openCdataSections(markup: string): string {
	const [start = "", ...parts] = markup.split(sectionStart);
	if (parts.length === 0) {
		return markup;
	}
	let result = start;
	let isRawText = endsInRawText(start, false);
	for (const part of parts) {
		const end = part.indexOf(sectionEnd);
		const rest = end < 0 ? sectionStart + part : part.slice(end + sectionEnd.length);
		const section = part.slice(0, Math.max(end, 0));
		result += isRawText ? section : section.replace(/[&<>]/g, (sign) => escapes[sign] ?? sign);
		result += rest;
		isRawText = endsInRawText(rest, isRawText);
	}
	return result;
}

function endsInRawText(markup: string, didBefore: boolean): boolean {
	const tags = markup.match(rawTextTag);
	return tags ? !tags[tags.length - 1]?.startsWith("</") : didBefore;
}
