import { XmlNamespace } from "../dom/XmlNamespace.ts";

/** Tags, comments, sections and instructions. What has no end takes the rest of the text. */
const markup =
	/<!--.*?(?:-->|$)|<!\[CDATA\[(.*?)(?:\]\]>|$)|<\?.*?(?:\?>|$)|<(\/?)([a-z_][\w.:-]*)((?:\s+[\w.:-]+\s*=\s*(?:"[^"<]*"|'[^'<]*'))*)\s*(\/?)>/gis;
/** Elements that hold nothing, whether their tags say so or not. Only an older `meta` has its value in an attribute. */
const emptyElement =
	/^(?:[\w.-]+:)?(?:br|content|hr|img|item|itemref|link|meta(?=.*\scontent\s*=)|reference|rootfile)(?:\s|$)/is;
const prefixed = /(?:<|\s)([a-z_][\w-]*)(?=:[\w.-]+[\s=/>])/gi;
/** Browsers know all characters that this type names, such as `&nbsp;`, and fetch nothing for it. */
const documentType =
	'<!DOCTYPE html PUBLIC "-//W3C//DTD XHTML 1.0 Strict//EN" "http://www.w3.org/TR/xhtml1/DTD/xhtml1-strict.dtd">';
const namespaces: ReadonlyMap<string, string> = new Map([
	["dc", XmlNamespace.DC],
	["dcterms", XmlNamespace.DCTERMS],
	["epub", XmlNamespace.EPUB],
	["opf", XmlNamespace.OPF],
]);

/**
 * Makes a file well-formed that somebody put together carelessly, such as a package: with a bare "&", names of
 * characters that only HTML has, prefixes without a namespace, or a description whose tags don't match.
 */
export function repairXml(text: string): string {
	const open: string[] = [];
	let result = documentType;
	let position = 0;
	for (const match of text.matchAll(markup)) {
		const [part, section = "", slash, name, attributes = "", ending] = match;
		if (open.length > 0) {
			result += escapeText(text.slice(position, match.index) + section);
		}
		position = match.index + part.length;
		if (slash && name) {
			const level = open.lastIndexOf(name);
			result += level < 0 ? "" : endAll(open.splice(level));
		} else if (name) {
			const isEmpty = ending || emptyElement.test(name + attributes);
			const declarations = open.length === 0 ? declarePrefixes(text) : "";
			result += `<${name}${escapeText(attributes)}${declarations}${isEmpty ? "/" : ""}>`;
			if (!isEmpty) {
				open.push(name);
			}
		}
		if (name && open.length === 0) {
			break;
		}
	}
	return result + endAll(open);
}

function endAll(names: string[]): string {
	return names.reduceRight((tags, name) => `${tags}</${name}>`, "");
}

function escapeText(text: string): string {
	return text
		.replace(/[^\t\n\r -\ufffd]/g, "")
		.replace(/&(?!#?\w+;)/g, "&amp;")
		.replace(/</g, "&lt;")
		.replace(/\]\]>/g, "]]&gt;");
}

/** Attributes for the root, with the namespaces of all prefixes that have none. */
function declarePrefixes(text: string): string {
	const declared = new Set(Array.from(text.matchAll(/xmlns:([\w-]+)/g), ([, prefix = ""]) => prefix));
	const prefixes = new Set(Array.from(text.matchAll(prefixed), ([, prefix = ""]) => prefix));
	return Array.from(prefixes)
		.filter((prefix) => !/^xml/i.test(prefix) && !declared.has(prefix))
		.map((prefix) => ` xmlns:${prefix}="${namespaces.get(prefix) ?? `urn:${prefix}`}"`)
		.join("");
}
