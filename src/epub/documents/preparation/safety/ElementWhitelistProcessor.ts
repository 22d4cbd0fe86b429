/*
 * Filters a document while its elements are walked: known elements stay with their allowed
 * attributes, unknown ones around text become a plain div or span, and the rest go with all they
 * hold. What counts as known depends on the element's namespace and on whether the walk is in the
 * head or the body. Entering an element decides its fate, and leaving it carries out the renaming
 * and resets the state. So each enterElement needs its leaveElement, in the order of the tree.
 */
import {
	attributesOf,
	dropAttribute,
	getAttribute,
	localNameOf,
	namespaceOf,
	parentOf,
	rootOf,
} from "../../../../core/dom/documentMembers.ts";
import { XmlNamespace } from "../../../../core/dom/XmlNamespace.ts";
import { urlScheme } from "../../../../core/url/urlScheme.ts";
import type { IElementWhitelistOptions } from "../../../contracts.ts";
import type { DomMutationRecorder } from "../../dom/DomMutationRecorder.ts";
import { EpubFormatAdapterError, EpubFormatAdapterErrorType } from "../../EpubFormatAdapterError.ts";
import type { IDocumentProcessor } from "../ContentDocumentTransformer.ts";
import { hasHarmlessMetaName } from "../processors/headProcessors.ts";
import { renameElement } from "../processors/renameElement.ts";
import { dataUrlMediaType } from "./dataUrls.ts";
import { drawTaskBox, isTaskBox } from "./drawTaskBox.ts";
import {
	blockElements,
	elementsWithoutText,
	htmlAttributes,
	htmlElements,
	listElements,
	mathMlAttributes,
	mathMlElements,
	structuredDataAttributes,
	svgAttributes,
	svgElements,
} from "./elementWhitelist.ts";

/**
 * Tested against the media type in lower case. A data URL that names no type gives the empty text,
 * matches nothing here and loses its attribute.
 */
const harmlessDataTypes = /^(?:text\/css|image\/|audio\/|video\/)/;
/** A reference to another file, from a presentation attribute. */
const foreignReference = /^\s*url *\(\s*["']?(?!["'#\s])/i;

/** Takes out whatever could act on the reader's page, or isn't known to be harmless. */
export class ElementWhitelistProcessor implements IDocumentProcessor {
	readonly #extraElements: ReadonlySet<string>;
	readonly #extraAttributes: ReadonlySet<string>;
	/**
	 * Null outside head and body. Nothing but the root and these two is accepted then.
	 */
	#section: "head" | "body" | null = null;
	/**
	 * True only within a math element that is in the HTML namespace, as when a chapter doesn't
	 * declare MathML's. Names are then looked up in the MathML list.
	 */
	#isInsideMath = false;
	/** Elements that go once what they hold has been looked through. */
	readonly #wrappers = new Set<Element>();

	constructor({ tagNames, attributeNames }: IElementWhitelistOptions) {
		this.#extraElements = new Set(tagNames);
		this.#extraAttributes = new Set(attributeNames);
	}

	enterElement(element: Element, localName: string, recorder: DomMutationRecorder, document: Document): void {
		const root = rootOf(document);
		if (element === root && localName !== "html") {
			const type = EpubFormatAdapterErrorType.READER_DOCUMENT_LOAD_ERROR;
			throw new EpubFormatAdapterError(type, `Root elements was not <html>: Got <${localName}>`);
		}
		const isSectionRoot = parentOf(element) === root;
		const allowedAttributes =
			element === root
				? htmlAttributes
				: isSectionRoot
					? this.#enterSection(element, localName)
					: this.#attributesFor(element, localName);
		if (allowedAttributes) {
			this.#filterAttributes(element, allowedAttributes);
		} else if (this.#isWrapper(element, localName)) {
			// Must come before the filter, which drops the checked attribute that drawTaskBox
			// reads. The style, role and aria-checked that it writes pass the filter.
			if (localName === "input") {
				drawTaskBox(element);
			}
			this.#filterAttributes(element, htmlAttributes);
			this.#wrappers.add(element);
		} else {
			recorder.remove(element);
		}
	}

	leaveElement(
		element: Element,
		localName: string,
		_recorder: DomMutationRecorder,
		document: Document,
	): void {
		if (this.#wrappers.delete(element)) {
			// A dialog becomes a div, a noscript a span. This waits until the element is left, so
			// that its children are walked in their old place first. The attributes were filtered
			// on entering, so all of them are copied.
			const name = blockElements.has(localName) ? "div" : "span";
			renameElement(element, document, XmlNamespace.HTML, name);
		}
		// Without this, a stray element after the head or body would count as part of it, and
		// could stay as a wrapper. With null it is removed.
		if (parentOf(element) === rootOf(document)) {
			this.#section = null;
		}
		if (localName === "math") {
			this.#isInsideMath = false;
		}
	}

	#enterSection(element: Element, localName: string): ReadonlySet<string> | null {
		const isHtml = namespaceOf(element) === XmlNamespace.HTML;
		if (!isHtml || (localName !== "head" && localName !== "body")) {
			return null;
		}
		this.#section = localName;
		return htmlAttributes;
	}

	/** Null for an element that must go. */
	#attributesFor(element: Element, localName: string): ReadonlySet<string> | null {
		const isExtra = this.#extraElements.has(localName);
		const isInBody = this.#section === "body";
		switch (namespaceOf(element)) {
			case XmlNamespace.HTML:
				return isInBody
					? this.#attributesInBody(localName, isExtra)
					: this.#section && (isExtra || isHarmlessHeadElement(element, localName))
						? htmlAttributes
						: null;
			case XmlNamespace.SVG:
				return isInBody && (isExtra || svgElements.has(localName)) ? svgAttributes : null;
			case XmlNamespace.MATHML:
				return isInBody && (isExtra || mathMlElements.has(localName)) ? mathMlAttributes : null;
			default:
				return null;
		}
	}

	#attributesInBody(localName: string, isExtra: boolean): ReadonlySet<string> | null {
		// Extra elements don't count in here, and isWrapper refuses, too: an unknown name inside
		// such a formula goes with its content.
		if (this.#isInsideMath) {
			return mathMlElements.has(localName) ? mathMlAttributes : null;
		}
		if (localName === "math") {
			this.#isInsideMath = true;
			return mathMlAttributes;
		}
		return isExtra || htmlElements.has(localName) ? htmlAttributes : null;
	}

	/** An unknown element around text: the sentences must not go with it. Nor must the marks of what is done. */
	#isWrapper(element: Element, localName: string): boolean {
		const namespace = namespaceOf(element);
		// The HTML parser leaves the prefix in the local name, the XML parser doesn't. Both ways,
		// epub:case is found among the elements without text and goes, while epub:switch and
		// epub:default become spans.
		const name = localName.toLowerCase().replace("epub:", "");
		return (
			this.#section === "body" &&
			!this.#isInsideMath &&
			(namespace === XmlNamespace.HTML || namespace === XmlNamespace.EPUB) &&
			(!elementsWithoutText.has(name) || isTaskBox(element))
		);
	}

	#filterAttributes(element: Element, allowedNames: ReadonlySet<string>): void {
		// The set itself tells which rules hold for values, so callers must pass svgAttributes and
		// not a copy.
		const isSvg = allowedNames === svgAttributes;
		// Copied first, since dropping an attribute changes the live list.
		for (const attribute of Array.from(attributesOf(element))) {
			const { name, value } = attribute;
			// InlineScriptProcessor keeps scripts under this prefix. Their text may begin with
			// javascript: and would be dropped below.
			if (name.startsWith("data-lumestra-")) {
				continue;
			}
			const isListType = name === "type" && listElements.has(localNameOf(element));
			const isKept =
				isListType || this.#isAllowed(name, allowedNames)
					? !isDangerous(value) &&
						(isSvg ? isHarmlessSvgValue(value, localNameOf(element)) : isHarmlessData(value))
					: isEpubAttribute(attribute);
			if (!isKept) {
				dropAttribute(element, attribute);
			}
		}
	}

	#isAllowed(name: string, allowedNames: ReadonlySet<string>): boolean {
		return (
			allowedNames.has(name) ||
			name === "role" ||
			name.startsWith("aria-") ||
			name.startsWith("data-") ||
			structuredDataAttributes.has(name) ||
			this.#extraAttributes.has(name)
		);
	}
}

function isHarmlessHeadElement(element: Element, localName: string): boolean {
	switch (localName) {
		case "title":
		case "style":
			return true;
		case "link":
			return getAttribute(element, "rel")?.toLowerCase() === "stylesheet";
		case "meta":
			return getAttribute(element, "http-equiv") === null && hasHarmlessMetaName(element);
		default:
			return false;
	}
}

function isDangerous(value: string): boolean {
	const scheme = urlScheme(value);
	return scheme === "javascript" || scheme === "vbscript";
}

function isHarmlessData(value: string): boolean {
	return urlScheme(value) !== "data" || harmlessDataTypes.test(dataUrlMediaType(value));
}

function isHarmlessSvgValue(value: string, localName: string): boolean {
	// Only an image may hold a data URL, and only of a harmless type. Elsewhere, fill="url(#a)"
	// stays because it points into the same document, and fill="url(b.svg#a)" goes.
	return urlScheme(value) === "data"
		? localName === "image" && isHarmlessData(value)
		: !foreignReference.test(value);
}

/** The HTML parser knows the name only. */
function isEpubAttribute({ namespaceURI, name }: Attr): boolean {
	return namespaceURI === XmlNamespace.EPUB || name.startsWith("epub:");
}
