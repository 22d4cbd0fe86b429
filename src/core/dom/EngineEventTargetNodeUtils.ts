import { isElement, localNameOf, namespaceOf, parentOf, prefixOf } from "./documentMembers.ts";
import { NodeDataUtils, NodeType, type XmlElementAttributeData } from "./NodeDataUtils.ts";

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
	/** Null when the node is no element. */
	static createEventTargetXmlElementNodeData(node: Node | null): EventTargetXmlElementNodeData | null {
		if (!node || !isElement(node)) {
			return null;
		}
		return {
			attributes: NodeDataUtils.createXmlElementAttributeData(node),
			namespaceURI: namespaceOf(node),
			nodeName: localNameOf(node),
			nodeType: NodeType.XML_ELEMENT,
			parent: EngineEventTargetNodeUtils.createEventTargetXmlElementNodeData(parentOf(node)),
			prefix: prefixOf(node),
		};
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
