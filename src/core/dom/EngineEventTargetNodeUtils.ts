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

/** Of all attributes together, in characters of JSON. Apps hear of a moving pointer a hundred times a second. */
const mostAttributeText = 50_000;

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

/** Null when the node is no element. An element whose attributes find no more room in the copy has none there. */
export function copyEventTarget(
	element: Node | null,
	room = mostAttributeText,
): EventTargetXmlElementNodeData | null {
	if (!isElement(element)) {
		return null;
	}
	const attributes = copyAttributes(element);
	const { length } = JSON.stringify(attributes);
	const hasRoom = length <= room;
	return {
		attributes: hasRoom ? attributes : [],
		namespaceURI: namespaceOf(element),
		nodeName: localNameOf(element),
		nodeType: NodeType.XML_ELEMENT,
		parent: copyEventTarget(parentOf(element), hasRoom ? room - length : room),
		prefix: prefixOf(element),
	};
}
