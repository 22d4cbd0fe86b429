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
	content: { dir: TextDirection | null; lang: string | null; value: string };
	contentScheme: IEpubMetadataProperty | null;
	property: IEpubMetadataProperty;
	/** Statements about this one, such as the role of an author. */
	refinedBy: IEpubMetadataEntry[];
}

/** Elements whose places in the list of entries are remembered. */
type IndexedElement = "identifier" | "language" | "title";

/** Reads the metadata of EPUB 2 and EPUB 3 packages into one form. */
export class EpubOpfMetadata {
	readonly #entries: IEpubMetadataEntry[] = [];
	readonly #entriesById = new Map<string, IEpubMetadataEntry>();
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
		const version = Number.parseInt(root.getAttribute("version") ?? "", 10);
		this.#isVersion2 = Number.isNaN(version) || version === 2;
		this.#prefixes = parsePrefixes(root.getAttribute("prefix") ?? "");

		const refinements: Element[] = [];
		for (const element of Array.from(metadata.getElementsByTagName("*"))) {
			if (isOpfElement(element, "meta")) {
				this.#readMeta(element, refinements);
			} else if (element.namespaceURI === XmlNamespace.DC) {
				this.#readDublinCore(element);
			}
		}
		this.#attachRefinements(refinements);
	}

	/** The statements about the publication itself, in document order. */
	getAll(): readonly IEpubMetadataEntry[] {
		return this.#entries;
	}

	getIndexes(element: IndexedElement): readonly number[] {
		return this.#indexes[element];
	}

	getUniqueIdentifier(): IEpubMetadataEntry | null {
		return this.#entriesById.get(this.#uniqueIdentifierId) ?? null;
	}

	/** The value of the first statement with this property. */
	getValue(namespace: string | null, name: string): string | null {
		const entry = this.#entries.find(
			({ property }) => property.name === name && property.namespace === namespace,
		);
		return entry ? entry.content.value : null;
	}

	#readMeta(element: Element, refinements: Element[]): void {
		const name = element.getAttribute("name");
		const content = element.getAttribute("content");
		const property = element.getAttribute("property");
		if (name && content) {
			this.#entries.push(this.#createEntry(element, { name, namespace: null }, content));
		} else if (element.hasAttribute("refines")) {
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
		const { localName } = element;
		const value = getTrimmedText(element);
		if (!value) {
			warnOfMetadata(`Found empty dc:${localName}`);
			return;
		}
		const entry = this.#createEntry(element, { name: localName, namespace: XmlNamespace.DC }, value);
		if (localName === "identifier" || localName === "language" || localName === "title") {
			this.#indexes[localName].push(this.#entries.length);
		}
		this.#entries.push(entry);
		if (this.#isVersion2) {
			entry.refinedBy.push(...readOpfAttributes(element));
		}
	}

	/** Refinements can refine each other and stand in any order, so go on as long as one finds its place. */
	#attachRefinements(refinements: Element[]): void {
		let waiting = refinements;
		let numberBefore: number;
		do {
			numberBefore = waiting.length;
			waiting = waiting.filter((element) => !this.#attachRefinement(element));
		} while (waiting.length > 0 && waiting.length < numberBefore);
	}

	/** False when the statement it refines is not known yet. */
	#attachRefinement(element: Element): boolean {
		const refines = element.getAttribute("refines") ?? "";
		const property = element.getAttribute("property");
		const value = getTrimmedText(element);
		if (!refines.startsWith("#") || !property || !value) {
			warnOfMetadata("Invalid EPUB 3 subexpression meta element");
			return true;
		}
		const target = this.#entriesById.get(refines.slice(1));
		if (!target) {
			return false;
		}
		const resolved = resolveProperty(property, element, this.#prefixes, refinementVocabulary);
		target.refinedBy.push(this.#createEntry(element, resolved, value, element.getAttribute("scheme")));
		return true;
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
		if (element.id) {
			this.#entriesById.set(element.id, entry);
		}
		return entry;
	}
}

/** EPUB 2 refines its statements by attributes such as opf:role. */
function readOpfAttributes(element: Element): IEpubMetadataEntry[] {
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
