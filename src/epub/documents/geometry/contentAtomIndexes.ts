import { fontsOf, ownerDocumentOf, rootOf } from "../../../core/dom/documentMembers.ts";
import { finishUrgentWork, finishWork, type StepwiseWork } from "../../../engine/support/BackgroundWork.ts";
import { type AtomGroup, measureAtomGroups } from "./atomGroups.ts";

interface IndexEntry {
	groups: readonly AtomGroup[];
	/** Where and how large the document was when it was measured. */
	extent: string;
}

const entries = new WeakMap<Document, IndexEntry | null>();
const preparations = new WeakMap<Document, Promise<unknown>>();

/** What may move content without changing the height of the whole document. */
const layoutEventTypes = ["load", "loadedmetadata", "resize"];

/** Of a shown document, measured again after its layout changed. */
export function getAtomGroups(body: Element): readonly AtomGroup[] {
	return finishWork(updateAtomGroups(body));
}

/** For `getAtomGroups`, which would measure a long document in one go. All who ask meanwhile wait for the same work. */
export function prepareAtomGroups(body: Element): Promise<unknown> {
	const document = ownerDocumentOf(body);
	const work =
		preparations.get(document) ??
		finishUrgentWork(updateAtomGroups(body)).finally(() => preparations.delete(document));
	preparations.set(document, work);
	return work;
}

function* updateAtomGroups(body: Element, mayRepeat = true): StepwiseWork<readonly AtomGroup[]> {
	const document = ownerDocumentOf(body) ?? body.ownerDocument;
	const root = rootOf(document) ?? body;
	const extent = measureExtent(root);
	const entry = entries.get(document);
	if (entry?.extent === extent) {
		return entry.groups;
	}
	if (entry === undefined) {
		// These listeners and the entry go when the document does.
		const drop = (): void => dropContentAtomIndex(document);
		for (const type of layoutEventTypes) {
			root.addEventListener(type, drop, true);
		}
		fontsOf(document)?.addEventListener("loadingdone", drop);
	}
	const begun = { groups: [], extent: "" };
	entries.set(document, begun);
	const groups = yield* measureAtomGroups(body);
	if (entries.get(document) === begun && measureExtent(root) === extent) {
		entries.set(document, { groups, extent });
		return groups;
	}
	// The layout changed meanwhile. In a chapter with animations that may happen each time.
	return mayRepeat ? yield* updateAtomGroups(body, false) : groups;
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
