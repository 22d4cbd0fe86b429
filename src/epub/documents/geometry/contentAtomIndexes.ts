import { fontsOf, ownerDocumentOf, rootOf } from "../../../core/dom/documentMembers.ts";
import { ContentAtomIndex } from "./ContentAtomIndex.ts";

interface IndexEntry {
	index: ContentAtomIndex;
	/** Where and how large the document was when it was measured. */
	extent: string;
}

const entries = new WeakMap<Document, IndexEntry | null>();

/** What may move content without changing the height of the whole document. */
const layoutEventTypes = ["load", "loadedmetadata", "resize"];

/** The index of a shown document, measured again after its layout changed. */
export function getContentAtomIndex(body: Element): ContentAtomIndex {
	const document = ownerDocumentOf(body) ?? body.ownerDocument;
	const root = rootOf(document) ?? body;
	const extent = measureExtent(root);
	const entry = entries.get(document);
	if (entry?.extent === extent) {
		return entry.index;
	}
	if (entry === undefined) {
		// These listeners and the entry go when the document does.
		const drop = (): void => dropContentAtomIndex(document);
		for (const type of layoutEventTypes) {
			root.addEventListener(type, drop, true);
		}
		fontsOf(document)?.addEventListener("loadingdone", drop);
	}
	const index = new ContentAtomIndex(body);
	entries.set(document, { index, extent });
	return index;
}

/** To call when a document's styles were switched. */
export function dropContentAtomIndex(document: Document): void {
	if (entries.has(document)) {
		entries.set(document, null);
	}
}

function measureExtent(root: Element): string {
	const { left, top, width, height } = root.getBoundingClientRect();
	return `${left} ${top} ${width} ${height}`;
}
