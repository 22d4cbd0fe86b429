import {
	EngineEventTargetNodeUtils,
	type EventTargetXmlElementNodeData,
} from "../../../core/dom/EngineEventTargetNodeUtils.ts";
import { NodeType, type XmlElementAttributeData } from "../../../core/dom/NodeDataUtils.ts";
import type { DomPosition } from "../../contracts.ts";

/*
 * The scripts of a book share their window with the script that speaks for it, and can post anything in its name.
 * Fields of another kind than expected read as empty ones.
 */

export type MessageFields = Readonly<Record<string, unknown>>;

/** No document is nested deeper; a forged record may be its own parent. */
const maximumDepth = 500;

export function readFields(value: unknown): MessageFields {
	return typeof value === "object" && value !== null ? (value as MessageFields) : {};
}

/** 0 for what is no number, or not a finite one. */
export function readNumber(value: unknown): number {
	return typeof value === "number" && Number.isFinite(value) ? value : 0;
}

export function readText(value: unknown): string {
	return typeof value === "string" ? value : "";
}

/** Null without a path. */
export function readPosition(path: unknown, offset: unknown): DomPosition | null {
	return Array.isArray(path) && path.length <= maximumDepth && path.every(isIndex)
		? { path, offset: isIndex(offset) ? offset : 0 }
		: null;
}

/** A copy that holds nothing but what such records hold. */
export function readNodeData(value: unknown): EventTargetXmlElementNodeData | null {
	const elements: EventTargetXmlElementNodeData[] = [];
	for (let node = value; elements.length < maximumDepth; node = readFields(node).parent) {
		if (!EngineEventTargetNodeUtils.isEventTargetXmlElementNodeData(node)) {
			break;
		}
		const { attributes, namespaceURI, nodeName, prefix } = node;
		elements.push({
			attributes: attributes.map(readAttribute),
			namespaceURI: readText(namespaceURI) || null,
			nodeName: readText(nodeName),
			nodeType: NodeType.XML_ELEMENT,
			parent: null,
			prefix: readText(prefix) || null,
		});
	}
	return elements.reduceRight<EventTargetXmlElementNodeData | null>(
		(parent, element) => ({ ...element, parent }),
		null,
	);
}

function readAttribute(value: unknown): XmlElementAttributeData {
	const { localName, namespaceURI, prefix, value: text } = readFields(value);
	return {
		localName: readText(localName),
		namespaceURI: readText(namespaceURI) || null,
		prefix: readText(prefix) || null,
		value: readText(text),
	};
}

function isIndex(value: unknown): value is number {
	return Number.isSafeInteger(value) && (value as number) >= 0;
}
