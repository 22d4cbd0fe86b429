/*
 * Turns a node into markup in one of two ways. Nodes recognised as belonging to an HTML document
 * go through the recursive writers below, which pick a form by node type and join the children's
 * texts. Others go to the platform's serializer, which is created on first use and then shared.
 */
import {
	attributesOf,
	childNodesOf,
	isHtmlElement,
	isText,
	localNameOf,
	nodeTypeOf,
	rootOf,
	tagNameOf,
} from "../dom/documentMembers.ts";
import { CoreXmlError, CoreXmlErrorType } from "./CoreXmlError.ts";

const voidElements: ReadonlySet<string> = new Set(
	"area base br col command embed hr img input keygen link menuitem meta param source track wbr".split(" "),
);

/** HTML parsers drop a line break that follows directly on their start tag. */
const elementsWithoutFirstBreak: ReadonlySet<string> = new Set(["listing", "pre", "textarea"]);

const entities: Readonly<Record<string, string>> = {
	"&": "&amp;",
	"<": "&lt;",
	">": "&gt;",
	'"': "&quot;",
	"'": "&apos;",
};

let platformSerializer: XMLSerializer | undefined;

/** Writes nodes as markup that an XHTML parser can read, also those of HTML documents. */
export class XmlSerializer {
	serializeXml(node: Node): string {
		if (isOfHtmlDocument(node)) {
			return writeNode(node);
		}
		platformSerializer ??= new XMLSerializer();
		return platformSerializer.serializeToString(node);
	}
}

/** The tag names of HTML documents are in upper case. */
function isOfHtmlDocument(node: Node): boolean {
	if (nodeTypeOf(node) === Node.DOCUMENT_NODE) {
		const root = rootOf(node as Document);
		return root !== null && tagNameOf(root) === "HTML";
	}
	// An element named `DIV` differs from its lower-case form and counts as HTML; an XHTML `div`
	// doesn't.
	return isHtmlElement(node) && tagNameOf(node) !== tagNameOf(node).toLowerCase();
}

function writeNode(node: Node): string {
	switch (nodeTypeOf(node)) {
		case Node.ELEMENT_NODE:
			return writeElement(node as Element);
		// CDATA sections come out as plain escaped text, without their markers.
		case Node.TEXT_NODE:
		case Node.CDATA_SECTION_NODE:
			return escapeText((node as CharacterData).data);
		case Node.COMMENT_NODE:
			// XML allows no double hyphen inside a comment: `a--b` becomes `a- b`. An empty
			// comment gets a space.
			return `<!--${escapeText((node as Comment).data.replace(/--/g, "- ")) || " "}-->`;
		case Node.DOCUMENT_NODE:
			return Array.from(childNodesOf(node), writeNode).join("");
		case Node.DOCUMENT_TYPE_NODE:
			return writeDocumentType(node as DocumentType);
		default:
			// Processing instructions, for example, end here. One of them deep inside makes the
			// whole call fail, with no partial result.
			throw new CoreXmlError(CoreXmlErrorType.UNSUPPORTED_NODE_TYPE, null, String(nodeTypeOf(node)));
	}
}

function writeElement(element: Element): string {
	const localName = localNameOf(element);
	const tagName = tagNameOf(element);
	const attributes = Array.from(
		attributesOf(element),
		({ name, value }) => ` ${escapeText(name)}="${escapeText(value)}"`,
	).join("");
	const isHtml = isHtmlElement(element);
	// Returns before the children are looked at, since these elements can't have an end tag in
	// HTML.
	if (isHtml && voidElements.has(localName)) {
		return `<${tagName}${attributes} />`;
	}
	const children = Array.from(childNodesOf(element), localName === "script" ? writeScriptPart : writeNode);
	const content = children.join("");
	// In a `pre`, "\nx" is written as "\n\nx", so one break is left after a parser has dropped the
	// first.
	const needsBreak = isHtml && content.startsWith("\n") && elementsWithoutFirstBreak.has(localName);
	return `<${tagName}${attributes}>${needsBreak ? "\n" : ""}${content}</${tagName}>`;
}

function writeScriptPart(node: Node): string {
	return isText(node) ? node.data.replace(/<\/script>/g, "&lt;/script>") : writeNode(node);
}

function writeDocumentType({ name, publicId, systemId }: DocumentType): string {
	if (!name) {
		return "";
	}
	const publicPart = publicId ? ` PUBLIC "${publicId}"` : "";
	const systemPart = systemId ? ` "${systemId}"` : "";
	return `<!DOCTYPE ${name}${publicPart}${systemPart}>`;
}

function escapeText(text: string): string {
	// A single pass, so the "&" of a new entity isn't escaped again: "<" gives "&lt;", not
	// "&amp;lt;". Quotes are included because attribute values come through here too.
	return text.replace(/[&<>"']/g, (character) => entities[character] ?? character);
}
