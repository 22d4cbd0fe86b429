import {
	attributesOf,
	childNodesOf,
	isElement,
	localNameOf,
	namespaceOf,
} from "../../../../core/dom/documentMembers.ts";
import { XmlNamespace } from "../../../../core/dom/XmlNamespace.ts";

/** Keeps the address that the book gave a script, whose text now stands in the element. */
export const scriptSourceAttribute = "data-lumestra-org-src";

export interface SerializedDomAttribute {
	name: string;
	/** Absent or null for attributes without a namespace. */
	namespaceUri?: string | null | undefined;
	value: string;
}

/** A node as a message carries it into a frame. */
export interface SerializedDomNode {
	attributes?: SerializedDomAttribute[] | undefined;
	childNodes: SerializedDomNode[];
	/** Of texts and comments. */
	data?: string | undefined;
	/** Absent for elements of HTML. */
	namespaceUri?: string | null | undefined;
	/** The local name of an element. */
	nodeName: string;
	nodeType: number;
}

const textNode = 3;
const characterNodeNames: Readonly<Record<number, string>> = {
	[textNode]: "#text",
	4: "#cdata-section",
	8: "#comment",
};

/** Throws for nodes that no message carries. For embedders. */
export function serializeDomNode(node: Node): SerializedDomNode {
	if (isElement(node)) {
		return { ...serializeElement(node), childNodes: Array.from(childNodesOf(node), serializeDomNode) };
	}
	const nodeName = characterNodeNames[node.nodeType];
	if (!nodeName) {
		throw new Error(`Unsupported nodeType for lumestra DOM: ${node.nodeType}`);
	}
	return { childNodes: [], data: (node as CharacterData).data, nodeName, nodeType: node.nodeType };
}

/** The element without its children. */
export function serializeElement(element: Element): SerializedDomNode {
	const namespace = namespaceOf(element);
	return {
		attributes: Array.from(attributesOf(element), ({ name, namespaceURI, value }) => ({
			name,
			namespaceUri: namespaceURI,
			value,
		})),
		childNodes: [],
		...(namespace !== XmlNamespace.HTML && { namespaceUri: namespace }),
		nodeName: localNameOf(element),
		nodeType: 1,
	};
}

export function createTextRecord(data: string): SerializedDomNode {
	return { childNodes: [], data, nodeName: "#text", nodeType: textNode };
}

export function readRecordAttribute({ attributes }: SerializedDomNode, name: string): string | null {
	return attributes?.find((attribute) => attribute.name === name)?.value ?? null;
}

/** Those of the web have no text: the browser loads them, if they may. */
export function isModuleRecord(script: SerializedDomNode): boolean {
	return readRecordAttribute(script, "type") === "module" && script.childNodes.length > 0;
}
