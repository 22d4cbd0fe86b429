/**
 * In one text, with instructions and CDATA sections. Whenever a node follows, WebKit looks back over all of them for the
 * last element: 20,000 in a row take seconds.
 */
const mostComments = 2000;
/** Whatever follows on a "<" and is no tag. */
const noTag = /<(?:[!?]|\/[^a-z])/gi;
/** Those without an end take the rest of the text. */
const comment = /<!--.*?(?:-->|$)|<\?.*?(?:\?>|$)|<!\[CDATA\[(.*?)(?:\]\]>|$)/gs;
const declaration = /^<\?xml(?:-stylesheet)?\s/;
/** Also with escaped characters. The entity could repeat it without end. */
const commentInEntity =
	/<!ENTITY[^"'<>]*(?:"[^"]*(?:<[!?&]|&#(?:0*60|x0*3c);)|'[^']*(?:<[!?&]|&#(?:0*60|x0*3c);))/i;
const escapes: Readonly<Record<string, string>> = { "&": "&amp;", "<": "&lt;", ">": "&gt;" };

/** Takes the comments out of a text with too many of them, and ends it where that isn't enough. */
export function limitComments(text: string): string {
	if (commentInEntity.test(text)) {
		return "";
	}
	if ((text.match(noTag)?.length ?? 0) <= mostComments) {
		return text;
	}
	const plainer = text.replace(comment, (part: string, section = "") =>
		declaration.test(part) ? part : section.replace(/[&<>]/g, (character: string) => escapes[character]),
	);
	return plainer.slice(0, Array.from(plainer.matchAll(noTag))[mostComments]?.index);
}
