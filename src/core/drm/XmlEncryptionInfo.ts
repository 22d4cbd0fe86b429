import { NodeDataUtils, type XmlElementNodeData } from "../dom/NodeDataUtils.ts";
import { XmlNamespace } from "../dom/XmlNamespace.ts";
import type { URL } from "../url/URL.ts";
import { URLUtils } from "../url/URLUtils.ts";

/** How one resource is encrypted. Host apps receive it as JSON. */
export interface IEncryptedDataEntry {
	/** The identifier of the cipher. */
	algorithmName: string;
	/** The resource's absolute URL, with normalised percent-encoding. */
	cipherRefUrl: string;
	/** The reference as the document writes it. */
	cipherRefUrlRaw: string;
	/** How the resource was compressed before it was encrypted. */
	encryptionProperties: { compressionMethod: number | null; originalLength: number | null } | null;
	keyInfo: { retrievalMethods: { uri: string | null; type: string | null }[] } | null;
	/** The whole element of the document, for ciphers that need more of it. */
	readonly nodeTree: XmlElementNodeData;
}

/** What a container's "META-INF/encryption.xml" says. */
export class XmlEncryptionInfo {
	readonly #entries: IEncryptedDataEntry[] = [];
	readonly #entriesByUrl = new Map<string, IEncryptedDataEntry>();

	/** Throws when a reference does not resolve against the container's root URL. */
	constructor(document: Document, baseUrl: URL) {
		for (const element of Array.from(document.documentElement.children)) {
			const entry = isNamed(element, XmlNamespace.XML_ENCRYPTION, "EncryptedData")
				? readEntry(element, baseUrl)
				: null;
			if (entry) {
				this.#entries.push(entry);
				this.#entriesByUrl.set(entry.cipherRefUrl, entry);
			}
		}
	}

	getEncryptedDataEntries(): IEncryptedDataEntry[] {
		return [...this.#entries];
	}

	getEncryptedDataEntryByUri(url: string): IEncryptedDataEntry | null {
		return this.#entriesByUrl.get(url) ?? null;
	}
}

/** Null for an element that names no algorithm or no resource. */
function readEntry(element: Element, baseUrl: URL): IEncryptedDataEntry | null {
	let algorithmName: string | null = null;
	let reference: string | null = null;
	let encryptionProperties: IEncryptedDataEntry["encryptionProperties"] = null;
	let keyInfo: IEncryptedDataEntry["keyInfo"] = null;
	for (const child of Array.from(element.children)) {
		if (isNamed(child, XmlNamespace.XML_ENCRYPTION, "EncryptionMethod")) {
			algorithmName = child.getAttribute("Algorithm");
		} else if (isNamed(child, XmlNamespace.XML_ENCRYPTION, "CipherData")) {
			const first = child.firstElementChild;
			if (first?.localName === "CipherReference") {
				reference = first.getAttribute("URI");
			}
		} else if (isNamed(child, XmlNamespace.XML_ENCRYPTION, "EncryptionProperties")) {
			encryptionProperties = readCompression(child);
		} else if (isNamed(child, XmlNamespace.XML_SIGNATURES, "KeyInfo")) {
			keyInfo = readKeyInfo(child);
		}
	}
	if (!algorithmName || !reference) {
		return null;
	}
	return {
		algorithmName,
		cipherRefUrl: URLUtils.resolve(reference, baseUrl).href,
		cipherRefUrlRaw: reference,
		encryptionProperties,
		keyInfo,
		// Costs more than all the rest, and few apps are told of it.
		get nodeTree() {
			return NodeDataUtils.createXmlElementNodeData(element, true);
		},
	};
}

function readCompression(properties: Element): IEncryptedDataEntry["encryptionProperties"] {
	for (const property of Array.from(properties.children)) {
		const compression = isNamed(property, XmlNamespace.XML_ENCRYPTION, "EncryptionProperty")
			? property.getElementsByTagNameNS(XmlNamespace.EPUB_ENCRYPTION_COMPRESSION, "Compression")[0]
			: undefined;
		if (compression) {
			return {
				compressionMethod: readInteger(compression, "Method"),
				originalLength: readInteger(compression, "OriginalLength"),
			};
		}
	}
	return null;
}

function readKeyInfo(element: Element): IEncryptedDataEntry["keyInfo"] {
	const methods = element.getElementsByTagNameNS(XmlNamespace.XML_SIGNATURES, "RetrievalMethod");
	const retrievalMethods = Array.from(methods, (method) => ({
		uri: method.getAttribute("URI"),
		type: method.getAttribute("Type"),
	}));
	return retrievalMethods.length > 0 ? { retrievalMethods } : null;
}

function readInteger(element: Element, name: string): number | null {
	const number = Number.parseInt(element.getAttribute(name) ?? "", 10);
	return Number.isNaN(number) ? null : number;
}

function isNamed(element: Element, namespace: XmlNamespace, localName: string): boolean {
	return element.namespaceURI === namespace && element.localName === localName;
}
