import {
	attributesOf,
	firstChildOf,
	isElement,
	localNameOf,
	namespaceOf,
	nextSiblingOf,
	nodeTypeOf,
	prefixOf,
	tagNameOf,
} from "./documentMembers.ts";

export enum NodeType {
	XML_ELEMENT = 1,
	TEXT = 3,
}

export interface XmlElementAttributeData {
	localName: string;
	namespaceURI: string | null;
	prefix: string | null;
	value: string;
}

export interface TextNodeData {
	nodeType: NodeType.TEXT;
	data: string;
}

/** A copy of an element that can be sent as a message. */
export interface XmlElementNodeData {
	attributes: XmlElementAttributeData[];
	/** Empty unless a deep copy was asked for. */
	childNodes: (XmlElementNodeData | TextNodeData)[];
	namespaceURI: string | null;
	/** The local name, without a prefix. */
	nodeName: string;
	nodeType: NodeType.XML_ELEMENT;
	prefix: string | null;
}

const maximumValueLength = 10_000;

export class NodeDataUtils {
	/** For embedders. */
	static createXmlElementAttributeData(element: Element): XmlElementAttributeData[] {
		return copyAttributes(element);
	}

	static createXmlElementNodeData(element: Element, deep = false): XmlElementNodeData {
		return {
			attributes: copyAttributes(element),
			childNodes: deep ? createChildNodeData(element) : [],
			namespaceURI: namespaceOf(element),
			nodeName: localNameOf(element),
			nodeType: NodeType.XML_ELEMENT,
			prefix: prefixOf(element),
		};
	}

	/** For embedders. */
	static isTextNodeData(value: unknown): value is TextNodeData {
		return isNodeData(value, NodeType.TEXT) && typeof value.data === "string";
	}

	/** For embedders. */
	static isXmlElementNodeData(value: unknown): value is XmlElementNodeData {
		return isNodeData(value, NodeType.XML_ELEMENT) && Array.isArray(value.childNodes);
	}
}

/**
 * Leaves out "src" attributes and very long values: both may carry a whole picture as a data URL. Only of the book's own
 * attributes is this worth a warning.
 */
export function copyAttributes(element: Element): XmlElementAttributeData[] {
	const attributes: XmlElementAttributeData[] = [];
	for (const { localName, namespaceURI, prefix, name, value } of Array.from(attributesOf(element))) {
		if (localName === "src") {
			continue;
		}
		if (value.length > maximumValueLength) {
			if (!name.startsWith("data-lumestra-")) {
				console.warn(
					`Skipped attribute "${name}" on <${tagNameOf(element)}>. The value exceeded the maximum length.`,
				);
			}
			continue;
		}
		attributes.push({ localName, namespaceURI, prefix, value });
	}
	return attributes;
}

function createChildNodeData(element: Element): (XmlElementNodeData | TextNodeData)[] {
	const children: (XmlElementNodeData | TextNodeData)[] = [];
	for (let child = firstChildOf(element); child; child = nextSiblingOf(child)) {
		if (isElement(child)) {
			children.push(NodeDataUtils.createXmlElementNodeData(child, true));
		} else if (nodeTypeOf(child) === NodeType.TEXT) {
			children.push({ nodeType: NodeType.TEXT, data: (child as Text).data });
		}
	}
	return children;
}

/** Event targets carry a `parent`; they are another kind of record. */
function isNodeData(value: unknown, nodeType: NodeType): value is Record<string, unknown> {
	return (
		typeof value === "object" &&
		value !== null &&
		(value as Record<string, unknown>).nodeType === nodeType &&
		!("parent" in value)
	);
}
