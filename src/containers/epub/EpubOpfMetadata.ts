/*
 * Reads a package's metadata element into a flat list of statements, with statements about other
 * statements nested in their refinedBy lists. The constructor does all the parsing: it walks the
 * elements once in document order, adds direct statements to the list and sets refining meta
 * elements aside. These are attached after the walk, when the ids of the direct statements are
 * known. Last, the first value of each property is indexed by namespace and name. The getters then
 * only look up what the constructor stored.
 */
import { getOrCreate } from "../../core/collections/getOrCreate.ts";
import { XmlNamespace } from "../../core/dom/XmlNamespace.ts";
import { TextDirection } from "../../core/util/enumerations.ts";
import { EpubPublicationError, EpubPublicationErrorType } from "./EpubPublicationError.ts";
import {
	type IEpubMetadataProperty,
	parsePrefixes,
	refinementVocabulary,
	resolveProperty,
	warnOfMetadata,
} from "./metadataProperties.ts";
import { findPackagePart, isOpfElement } from "./opfElements.ts";

/** One statement about the publication. Host apps receive it as JSON. */
export interface IEpubMetadataEntry {
	/**
	 * The direction is null unless the element itself says "ltr" or "rtl"; nothing is inherited
	 * from its ancestors. The value is trimmed.
	 */
	content: { dir: TextDirection | null; lang: string | null; value: string };
	contentScheme: IEpubMetadataProperty | null;
	property: IEpubMetadataProperty;
	/** Statements about this one, such as the role of an author. */
	refinedBy: IEpubMetadataEntry[];
}

/**
 * Elements in this namespace are read like current Dublin Core, and their entries carry
 * XmlNamespace.DC, so lookups need only that one.
 */
const olderDublinCore = "http://purl.org/dc/elements/1.0/";

/** Elements whose places in the list of entries are remembered. */
type IndexedElement = "identifier" | "language" | "title";

/** Reads the metadata of EPUB 2 and EPUB 3 packages into one form. */
export class EpubOpfMetadata {
	readonly #entries: IEpubMetadataEntry[] = [];
	/**
	 * Holds refinements too, so that one refinement can be the target of another. If two elements
	 * share an id, the entry created later replaces the earlier one here.
	 */
	readonly #entriesById = new Map<string, IEpubMetadataEntry>();
	/** The first value of each property. Every document of the spine asks for some. */
	readonly #values = new Map<string, string>();
	/**
	 * Positions in the list of entries. They stay right only as long as entries are appended and
	 * not moved or removed.
	 */
	readonly #indexes: Record<IndexedElement, number[]> = { identifier: [], language: [], title: [] };
	readonly #uniqueIdentifierId: string;
	readonly #prefixes: ReadonlyMap<string, string>;
	readonly #isVersion2: boolean;

	constructor(document: Document) {
		const root = document.documentElement;
		const metadata = findPackagePart(document, "metadata");
		this.#uniqueIdentifierId = root.getAttribute("unique-identifier") ?? "";
		if (!this.#uniqueIdentifierId) {
			throw new EpubPublicationError(EpubPublicationErrorType.OPF_ATTRIBUTE_UNIQUE_IDENTIFIER_NOT_FOUND);
		}
		// Only the whole number counts: "2.0" gives 2 and "3.0" gives 3. A missing or unreadable
		// version is treated as 2.
		const version = Number.parseInt(root.getAttribute("version") ?? "", 10);
		this.#isVersion2 = Number.isNaN(version) || version === 2;
		// Must be set before the walk below, which resolves property names with these prefixes.
		this.#prefixes = parsePrefixes(root.getAttribute("prefix") ?? "");

		const refinements: Element[] = [];
		let last: Element | null = null;
		// Takes descendants at any depth, so statements inside a wrapping element are found as
		// well. In document order whatever an element contains follows it directly, so comparing
		// with the last accepted statement is enough.
		for (const element of Array.from(metadata.getElementsByTagName("*"))) {
			const isMeta = isOpfElement(element, "meta");
			// What stands inside a statement is its text, which would be read anew on each level.
			if ((!isMeta && !isDublinCore(element)) || last?.contains(element)) {
				continue;
			}
			last = element;
			if (isMeta) {
				this.#readMeta(element, refinements);
			} else {
				this.#readDublinCore(element);
			}
		}
		// A refinement may stand before the element it refines, so this has to wait until the walk
		// has registered the ids.
		this.#attachRefinements(refinements);
		// Runs over direct statements only, so getValue doesn't find the value of a refinement.
		for (const { property, content } of this.#entries) {
			getOrCreate(this.#values, toKey(property.namespace, property.name), () => content.value);
		}
	}

	/** The statements about the publication itself, in document order. */
	getAll(): readonly IEpubMetadataEntry[] {
		return this.#entries;
	}

	getIndexes(element: IndexedElement): readonly number[] {
		return this.#indexes[element];
	}

	/**
	 * Finds the entry by its id alone, whatever its element is; null when no entry carries that
	 * id.
	 */
	getUniqueIdentifier(): IEpubMetadataEntry | null {
		return this.#entriesById.get(this.#uniqueIdentifierId) ?? null;
	}

	/** The value of the first statement with this property. */
	getValue(namespace: string | null, name: string): string | null {
		return this.#values.get(toKey(namespace, name)) ?? null;
	}

	#readMeta(element: Element, refinements: Element[]): void {
		const name = element.getAttribute("name");
		const content = element.getAttribute("content");
		const property = element.getAttribute("property");
		// The form with name and content wins over the other attributes. Its namespace is null,
		// which is why the cover is asked for with getValue(null, "cover").
		if (name && content) {
			this.#entries.push(this.#createEntry(element, { name, namespace: null }, content));
		} else if (element.hasAttribute("refines")) {
			// Even an empty refines attribute leads here, so that a broken refinement is reported
			// later and not mistaken for a statement about the publication.
			refinements.push(element);
		} else if (property === null) {
			warnOfMetadata("Invalid metadata element");
		} else {
			const value = getTrimmedText(element);
			if (value) {
				const resolved = resolveProperty(property, element, this.#prefixes);
				this.#entries.push(this.#createEntry(element, resolved, value, element.getAttribute("scheme")));
			} else {
				warnOfMetadata("Expected meta element to contain text content.");
			}
		}
	}

	#readDublinCore(element: Element): void {
		// Older packages write "dc:Title".
		const localName = element.localName.toLowerCase();
		const value = getTrimmedText(element);
		if (!value) {
			warnOfMetadata(`Found empty dc:${localName}`);
			return;
		}
		const entry = this.#createEntry(element, { name: localName, namespace: XmlNamespace.DC }, value);
		if (localName === "identifier" || localName === "language" || localName === "title") {
			// The length before the push is the position the entry is about to get: with three
			// entries in the list, it is 3. The order of these two steps matters.
			this.#indexes[localName].push(this.#entries.length);
		}
		this.#entries.push(entry);
		if (this.#isVersion2) {
			entry.refinedBy.push(...readOpfAttributes(element));
		}
	}

	/** Refinements can refine each other, and stand in any order: each round finds the places of those a level deeper. */
	#attachRefinements(refinements: readonly Element[]): void {
		// Take r1 refining a title and r2 refining r1. The first round attaches r1 and leaves r2,
		// whose target has no entry yet; the second attaches r2. Refinements of unknown ids, or of
		// each other in a circle, stay waiting; once a round attaches nothing, the count stops
		// falling and the loop ends without them.
		let waiting = refinements.filter(isRefinement);
		let lastCount = Number.POSITIVE_INFINITY;
		while (waiting.length < lastCount) {
			lastCount = waiting.length;
			// Looked up for the whole round before any entry is created, so each round handles
			// exactly one level.
			const targets = waiting.map((element) => this.#entriesById.get(getRefinedId(element)));
			waiting = waiting.filter((element, index) => {
				const target = targets[index];
				// Creating the entry also registers its id, which gives the next round its
				// targets.
				target?.refinedBy.push(this.#createRefinement(element));
				return !target;
			});
		}
	}

	#createRefinement(element: Element): IEpubMetadataEntry {
		const property = element.getAttribute("property") ?? "";
		const resolved = resolveProperty(property, element, this.#prefixes, refinementVocabulary);
		return this.#createEntry(element, resolved, getTrimmedText(element), element.getAttribute("scheme"));
	}

	#createEntry(
		element: Element,
		property: IEpubMetadataProperty,
		value: string,
		scheme: string | null = null,
	): IEpubMetadataEntry {
		const entry = {
			content: {
				dir: readDirection(element),
				lang: element.getAttributeNS(XmlNamespace.XML, "lang"),
				value,
			},
			contentScheme: scheme ? resolveProperty(scheme, element, this.#prefixes) : null,
			property,
			refinedBy: [],
		};
		// An element without an id has an empty string here, which must not become a key.
		if (element.id) {
			this.#entriesById.set(element.id, entry);
		}
		return entry;
	}
}

/**
 * A null namespace turns into an empty first part, so (null, "cover") becomes " cover".
 */
function toKey(namespace: string | null, name: string): string {
	return `${namespace ?? ""} ${name}`;
}

function isDublinCore({ namespaceURI }: Element): boolean {
	return namespaceURI === XmlNamespace.DC || namespaceURI === olderDublinCore;
}

function isRefinement(element: Element): boolean {
	// Checked once before the rounds, so an incomplete element causes a single warning however
	// many rounds follow.
	const isComplete = getRefinedId(element) && element.getAttribute("property") && getTrimmedText(element);
	if (!isComplete) {
		warnOfMetadata("Invalid EPUB 3 subexpression meta element");
	}
	return !!isComplete;
}

/** Empty when it isn't written as a reference. */
function getRefinedId(element: Element): string {
	// "#title" gives "title", while "title" and "book.opf#title" give an empty string.
	const refines = element.getAttribute("refines") ?? "";
	return refines.startsWith("#") ? refines.slice(1) : "";
}

/** EPUB 2 refines its statements by attributes such as opf:role. */
function readOpfAttributes(element: Element): IEpubMetadataEntry[] {
	// Attributes without a prefix have no namespace, so id and the like are left out.
	return Array.from(element.attributes)
		.filter(({ namespaceURI, value }) => namespaceURI === XmlNamespace.OPF && value !== "")
		.map(({ localName, value }) => ({
			content: { dir: null, lang: null, value: value.trim() },
			contentScheme: null,
			property: { name: localName, namespace: XmlNamespace.OPF },
			refinedBy: [],
		}));
}

function getTrimmedText(element: Element): string {
	return (element.textContent ?? "").trim();
}

function readDirection(element: Element): TextDirection | null {
	switch (element.getAttribute("dir")) {
		case "ltr":
			return TextDirection.LTR;
		case "rtl":
			return TextDirection.RTL;
		default:
			return null;
	}
}
