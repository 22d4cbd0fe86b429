import { XmlNamespace } from "../dom/XmlNamespace.ts";
import { CoreXmlError, CoreXmlErrorType } from "./CoreXmlError.ts";

const voidElements: ReadonlySet<string> = new Set(
	"area base br col command embed hr img input keygen link menuitem meta param source track wbr".split(" "),
);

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
	if (node.nodeType === Node.DOCUMENT_NODE) {
		const root: Element | null = (node as Document).documentElement;
		return root?.tagName === "HTML";
	}
	if (node.nodeType !== Node.ELEMENT_NODE) {
		return false;
	}
	const { namespaceURI, tagName } = node as Element;
	return namespaceURI === XmlNamespace.HTML && tagName !== tagName.toLowerCase();
}

function writeNode(node: Node): string {
	switch (node.nodeType) {
		case Node.ELEMENT_NODE:
			return writeElement(node as Element);
		case Node.TEXT_NODE:
		case Node.CDATA_SECTION_NODE:
			return escapeText((node as CharacterData).data);
		case Node.COMMENT_NODE:
			return `<!--${escapeText((node as Comment).data.replace(/--/g, "- ")) || " "}-->`;
		case Node.DOCUMENT_NODE:
			return Array.from(node.childNodes, writeNode).join("");
		case Node.DOCUMENT_TYPE_NODE:
			return writeDocumentType(node as DocumentType);
		default:
			throw new CoreXmlError(CoreXmlErrorType.UNSUPPORTED_NODE_TYPE, null, String(node.nodeType));
	}
}

function writeElement(element: Element): string {
	const { localName, tagName } = element;
	const attributes = Array.from(
		element.attributes,
		({ name, value }) => ` ${escapeText(name)}="${escapeText(value)}"`,
	).join("");
	if (element.namespaceURI === XmlNamespace.HTML && voidElements.has(localName)) {
		return `<${tagName}${attributes} />`;
	}
	const children = Array.from(element.childNodes, localName === "script" ? writeScriptPart : writeNode);
	return `<${tagName}${attributes}>${children.join("")}</${tagName}>`;
}

function writeScriptPart(node: Node): string {
	const isText = node.nodeType === Node.TEXT_NODE || node.nodeType === Node.CDATA_SECTION_NODE;
	return isText ? (node as CharacterData).data.replace(/<\/script>/g, "&lt;/script>") : writeNode(node);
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
	return text.replace(/[&<>"']/g, (character) => entities[character] ?? character);
}
