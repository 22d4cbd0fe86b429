import { isElement, localNameOf, namespaceOf, parentOf, prefixOf } from "./documentMembers.ts";
import { copyAttributes, NodeType, type XmlElementAttributeData } from "./NodeDataUtils.ts";

/** A copy of the element that an event was aimed at, with its ancestors. */
export interface EventTargetXmlElementNodeData {
	attributes: XmlElementAttributeData[];
	namespaceURI: string | null;
	/** The local name, without a prefix. */
	nodeName: string;
	nodeType: NodeType.XML_ELEMENT;
	/** Null for the document element. */
	parent: EventTargetXmlElementNodeData | null;
	prefix: string | null;
}

export class EngineEventTargetNodeUtils {
	static createEventTargetXmlElementNodeData(element: Node | null): EventTargetXmlElementNodeData | null {
		return copyEventTarget(element);
	}

	static isEventTargetXmlElementNodeData(value: unknown): value is EventTargetXmlElementNodeData {
		return (
			typeof value === "object" &&
			value !== null &&
			(value as Partial<EventTargetXmlElementNodeData>).nodeType === NodeType.XML_ELEMENT &&
			Array.isArray((value as Partial<EventTargetXmlElementNodeData>).attributes) &&
			!("childNodes" in value)
		);
	}
}

/** Null when the node is no element. */
export function copyEventTarget(element: Node | null): EventTargetXmlElementNodeData | null {
	if (!isElement(element)) {
		return null;
	}
	return {
		attributes: copyAttributes(element),
		namespaceURI: namespaceOf(element),
		nodeName: localNameOf(element),
		nodeType: NodeType.XML_ELEMENT,
		parent: copyEventTarget(parentOf(element)),
		prefix: prefixOf(element),
	};
}
