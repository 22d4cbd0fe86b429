/*
 * Resolves the property names of package metadata to pairs of name and namespace. The prefixes
 * read by parsePrefixes are handed to resolveProperty, which looks them up next to the namespaces
 * in scope and the reserved prefixes. Nothing here throws for a bad name or URI: it is logged, and
 * reading goes on.
 */
import { XmlNamespace } from "../../core/dom/XmlNamespace.ts";
import { Logger } from "../../core/logging/Logger.ts";
import { URLUtils } from "../../core/url/URLUtils.ts";
import { EpubPublicationError, EpubPublicationErrorType } from "./EpubPublicationError.ts";

/** The name of a property, as in "dcterms:modified". */
export interface IEpubMetadataProperty {
	name: string;
	/** Null where none is known. */
	namespace: string | null;
}

/** Names that need no prefix, in one namespace. */
interface Vocabulary {
	namespace: string;
	names: ReadonlySet<string>;
}

/**
 * These work in a package that doesn't declare them. They are asked last, so a declaration in the
 * book takes precedence.
 */
const reservedPrefixes: ReadonlyMap<string, string> = new Map([
	["a11y", XmlNamespace.EPUB_A11Y],
	["dcterms", XmlNamespace.DCTERMS],
	["marc", XmlNamespace.MARC],
	["media", XmlNamespace.MEDIA_OVERLAYS],
	["opf", XmlNamespace.OPF],
	["onix", XmlNamespace.ONIX],
	["rendition", XmlNamespace.EPUB_RENDITION],
	["schema", XmlNamespace.SCHEMA_ORG],
	["xsd", XmlNamespace.XSD],
]);

/** What statements about other statements may use. */
export const refinementVocabulary: Vocabulary = {
	namespace: XmlNamespace.EPUB_OPF_META_VOCABULARY,
	names: new Set([
		"alternate-script",
		"authority",
		"belongs-to-collection",
		"collection-type",
		"display-seq",
		"file-as",
		"group-position",
		"identifier-type",
		"meta-auth",
		"role",
		"source-of",
		"term",
		"title-type",
	]),
};

export function warnOfMetadata(message: string): void {
	Logger.logWarning(new EpubPublicationError(EpubPublicationErrorType.INVALID_OPF_METADATA, message));
}

/** Reads the package's `prefix` attribute: "name: URI name: URI". */
export function parsePrefixes(text: string): Map<string, string> {
	const prefixes = new Map<string, string>();
	// White space must follow the colon, which keeps the colon inside a URI from ending a prefix.
	// A piece that doesn't fit the pattern is passed over without a warning.
	for (const [, prefix = "", uri = ""] of text.matchAll(/(?:^|\s)(\S+):\s+(\S+)/g)) {
		if (URLUtils.isValidUrl(uri)) {
			// A prefix that is declared twice keeps its last valid URI.
			prefixes.set(prefix, uri);
		} else {
			warnOfMetadata(`Package attribute "prefix" contains invalid namespace URI: ${uri}`);
		}
	}
	return prefixes;
}

/** Finds the namespace of a property. A name with an unknown prefix is kept whole. */
export function resolveProperty(
	text: string,
	element: Element,
	prefixes: ReadonlyMap<string, string>,
	vocabulary?: Vocabulary,
): IEpubMetadataProperty {
	// Without a colon the second part is undefined, which sends the name to the vocabulary instead
	// of the prefixes.
	const [first = "", second] = text.split(":");
	if (second !== undefined) {
		// The nearest declaration wins: first xmlns in scope at the element, then the prefix
		// attribute, then the reserved ones. So "dcterms:modified" gives the name "modified" even
		// if the package declares nothing.
		const namespace = element.lookupNamespaceURI(first) ?? prefixes.get(first) ?? reservedPrefixes.get(first);
		if (namespace) {
			return { name: second, namespace };
		}
		warnOfMetadata(`Found unknown property "${text}" in element <${element.localName}>`);
	} else if (vocabulary?.names.has(text)) {
		return { name: text, namespace: vocabulary.namespace };
	} else if (vocabulary) {
		warnOfMetadata(`Found unknown property "${text}". It is not defined by ${vocabulary.namespace}`);
	} else {
		warnOfMetadata(`Found unknown property "${text}. Expected a namespace prefix.`);
	}
	// Reached after each of the warnings. An unknown "foo:bar" comes back as the name "foo:bar"
	// with a null namespace, so it can't pass for a known "bar".
	return { name: text, namespace: null };
}
