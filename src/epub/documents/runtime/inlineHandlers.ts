import { dropAttribute, setAttributeNS } from "../../../core/dom/documentMembers.ts";

const prefix = "data-lumestra-inline-script-";

/** Gives elements the scripts in attributes back that were kept from them until now. */
export function restoreInlineHandlers(): void {
	const attributes = document.evaluate(
		`//@*[starts-with(local-name(), "${prefix}")]`,
		document,
		null,
		XPathResult.ORDERED_NODE_SNAPSHOT_TYPE,
	);
	for (let i = 0; i < attributes.snapshotLength; i++) {
		const attribute = attributes.snapshotItem(i) as Attr;
		const element = attribute.ownerElement;
		if (element) {
			dropAttribute(element, attribute);
			setAttributeNS(
				element,
				attribute.namespaceURI,
				attribute.localName.slice(prefix.length),
				attribute.value,
			);
		}
	}
}
