/*
 * Collects the styles of one document from stylesheet instructions, style elements, links and
 * style attributes, hands them to a CSS job for rewriting, and keeps a slot for each stylesheet so
 * that the order of the answers doesn't matter. The walk over the document fills the list: init
 * reads the instructions, then leaveElement takes styles out of the tree. Once the job has
 * answered its receivers, getRecords and insertStylesheets read the slots in cascade order, and
 * applyInlineStyles puts the style attributes back. A slot that is still empty by then is passed
 * over.
 */
import type { ResourceCacheClient } from "../../../core/cache/ResourceCacheClient.ts";
import {
	childNodesOf,
	createHtmlElement,
	getAttribute,
	nodeTypeOf,
	removeAttribute,
	rootOf,
	setAttribute,
	textContentOf,
} from "../../../core/dom/documentMembers.ts";
import { BomAwareTextDecoder } from "../../../core/io/BomAwareTextDecoder.ts";
import { MediaType } from "../../../core/io/MediaType.ts";
import type { IResourceProvider } from "../../../core/io/resource.ts";
import { Logger } from "../../../core/logging/Logger.ts";
import type { URL } from "../../../core/url/URL.ts";
import { URLUtils } from "../../../core/url/URLUtils.ts";
import { urlScheme } from "../../../core/url/urlScheme.ts";
import { answerColorQuestions, isForDarkPhones } from "../css/phoneColors.ts";
import type { DomMutationRecorder } from "../dom/DomMutationRecorder.ts";
import type { CssWorkerJob, StylesheetReceiver } from "../stylesheets/CssWorkerJob.ts";
import { writeUrl } from "../worker/cssValues.ts";
import { headElementOf, type IDocumentProcessor } from "./ContentDocumentTransformer.ts";
import { dataUrlMediaType, readBase64Url } from "./safety/dataUrls.ts";
import {
	createTextRecord,
	type SerializedDomAttribute,
	type SerializedDomNode,
} from "./scripts/serializedDomNodes.ts";

/** Keeps the place of one stylesheet in the cascade; without a record it has no result, or none yet. */
interface StylesheetSlot {
	record: SerializedDomNode | null;
	/** Loaded from the web by the document itself. */
	remote: boolean;
}

interface InlineStyle {
	element: Element;
	/**
	 * Empty until the job answers. The element has lost its attribute by then, so this is what
	 * applyInlineStyles would write without an answer.
	 */
	processed: string;
}

/** Takes the styles out of a document, has them rewritten, and puts them back. */
export class StylesheetCollector implements IDocumentProcessor {
	readonly #provider: IResourceProvider;
	readonly #resources: ResourceCacheClient;
	readonly #job: CssWorkerJob;
	readonly #documentUrl: URL;
	/**
	 * Each slot is pushed before its stylesheet is sent off, so the list has the order of the
	 * walk, whenever the results come.
	 */
	readonly #slots: StylesheetSlot[] = [];
	readonly #inlineStyles: InlineStyle[] = [];
	/**
	 * These two stay out of the list. getRecords puts them around it, so even a style added late
	 * ends up between them.
	 */
	readonly #extraBefore: StylesheetSlot = { record: null, remote: false };
	readonly #extraAfter: StylesheetSlot = { record: null, remote: false };

	constructor(
		provider: IResourceProvider,
		resources: ResourceCacheClient,
		job: CssWorkerJob,
		documentUrl: URL,
	) {
		this.#provider = provider;
		this.#resources = resources;
		this.#job = job;
		this.#documentUrl = documentUrl;
		// The handlers are set before the walk begins. A media of null means that the extra styles
		// get no media attribute.
		job.setExtraCssBeforeHandler(receiverOf(this.#extraBefore, null));
		job.setExtraCssAfterHandler(receiverOf(this.#extraAfter, null));
	}

	/** What instructions in front of the root link to comes first. */
	init(document: Document): void {
		for (const instruction of findStylesheetInstructions(document)) {
			const { type = "text/css", href, media = null, alternate } = instruction;
			// A missing type counts as CSS, so an instruction with nothing but an href is taken.
			// Alternate stylesheets and those without an href get no slot.
			if (href && type === MediaType.TEXT_CSS && alternate !== "yes") {
				this.#addLink(href, media);
			}
		}
	}

	leaveElement(element: Element, localName: string, recorder: DomMutationRecorder): void {
		const media = getAttribute(element, "media");
		const href = getAttribute(element, "href");
		if (localName === "style") {
			const css = textContentOf(element);
			// An empty style element stays where it is and takes no slot.
			if (css) {
				recorder.remove(element);
				this.#addText(css, media);
			}
		} else if (localName === "link" && href && isStylesheetLink(element)) {
			recorder.remove(element);
			// CSS in a data URL is decoded here and goes the way of a style element's text. Links
			// to anything else are resolved by #addLink.
			if (urlScheme(href) === "data" && dataUrlMediaType(href) === MediaType.TEXT_CSS) {
				const css = readStylesheetUrl(href);
				if (css) {
					this.#addText(css, media);
				}
			} else {
				this.#addLink(href, media);
			}
		} else {
			this.#takeInlineStyle(element);
		}
	}

	/** Takes its place after the stylesheets of the document. */
	addStyle(css: string, attributes: SerializedDomAttribute[]): void {
		// The text doesn't pass through the job, so this slot has its record at once.
		this.#slots.push({ record: createStyleRecord(css, attributes), remote: false });
	}

	/** In the order of the cascade. */
	getRecords(allowRemote: boolean): SerializedDomNode[] {
		const slots = [this.#extraBefore, ...this.#slots, this.#extraAfter];
		// Slots without a result drop out here, and so do links to the web unless the caller
		// allows them.
		return slots.flatMap(({ record, remote }) => (record && (allowRemote || !remote) ? [record] : []));
	}

	/** The links stay valid as long as the document's resources. */
	insertStylesheets(document: Document, recorder: DomMutationRecorder, allowRemote: boolean): void {
		const root = rootOf(document);
		if (!root) {
			return;
		}
		const head = headElementOf(document, root);
		for (const { attributes, childNodes } of this.getRecords(allowRemote)) {
			const link = createHtmlElement(document, "link");
			for (const { name, value } of attributes ?? []) {
				setAttribute(link, name, value);
			}
			// Records of style elements bring no rel of their own. Their text becomes a content
			// URL below, while link records have already set their href in the loop above.
			setAttribute(link, "rel", "stylesheet");
			const css = childNodes[0]?.data;
			if (css) {
				setAttribute(link, "href", this.#resources.createUrlForContent([css], MediaType.TEXT_CSS));
			}
			// Appending one after the other carries the order of the cascade over to the head.
			recorder.append(link, head);
		}
	}

	applyInlineStyles(): void {
		for (const { element, processed } of this.#inlineStyles) {
			setAttribute(element, "style", processed);
		}
	}

	#addText(css: string, media: string | null): void {
		// A query alone replaces just the query of the document's URL: for ch1.xhtml, number 3
		// gives ch1.xhtml?style=3. Each text so has an address of its own, and relative URLs in it
		// still resolve as they did in the document.
		const url = URLUtils.resolve(`?style=${this.#job.takeInlineStylesheetNumber()}`, this.#documentUrl);
		if (media && isForDarkPhones(media)) {
			// Some of it may hold at night, and the worker knows what.
			this.#send(this.#addSlot(), `@media ${media} {${css}}`, url, null);
		} else {
			this.#send(this.#addSlot(), css, url, media);
		}
	}

	#addLink(href: string, media: string | null): void {
		if (media && isForDarkPhones(media)) {
			this.#addText(`@import ${writeUrl(href)} ${media};`, null);
			return;
		}
		// The slot comes first, so a URL that can't be resolved is logged and leaves an empty
		// place, and the walk goes on.
		const slot = this.#addSlot();
		try {
			const url = URLUtils.resolve(href, this.#documentUrl);
			// What the provider accepts is sent without text, just with its URL. Other http and
			// https links skip the job and become remote records at once; any other scheme leaves
			// the slot empty.
			if (this.#provider.acceptsUrl(url)) {
				this.#send(slot, null, url, media);
			} else if (url.protocol.startsWith("http")) {
				slot.record = createLinkRecord(url.href, media);
				slot.remote = true;
			}
		} catch (error) {
			Logger.logError(error);
		}
	}

	#addSlot(): StylesheetSlot {
		const slot: StylesheetSlot = { record: null, remote: false };
		this.#slots.push(slot);
		return slot;
	}

	#send(slot: StylesheetSlot, css: string | null, url: URL, media: string | null): void {
		// The receiver is bound to its slot, so an answer finds its place without a search by
		// index.
		this.#job.addStylesheet(this.#job.takeStylesheetIndex(), css, url.href, receiverOf(slot, media));
	}

	#takeInlineStyle(element: Element): void {
		const declarations = getAttribute(element, "style");
		// An empty attribute is taken too, since only null means that there is none.
		if (declarations !== null) {
			// This doesn't go through the recorder; the list of inline styles remembers the
			// element instead.
			removeAttribute(element, "style");
			const style: InlineStyle = { element, processed: "" };
			this.#inlineStyles.push(style);
			this.#job.addDeclarationList(element, declarations, (processed) => {
				style.processed = processed;
			});
		}
	}
}

function receiverOf(slot: StylesheetSlot, media: string | null): StylesheetReceiver {
	// The second argument tells whether the result is the address of a stylesheet or its text, and
	// so whether a link or a style element is recorded.
	return (result, compiledStylesheetsAsUrls) => {
		slot.record = compiledStylesheetsAsUrls
			? createLinkRecord(result, media)
			: createStyleRecord(result, mediaAttribute(media));
	};
}

function createLinkRecord(href: string, media: string | null): SerializedDomNode {
	const attributes = [
		{ name: "href", value: href },
		{ name: "rel", value: "stylesheet" },
		...mediaAttribute(media),
	];
	return { attributes, childNodes: [], nodeName: "link", nodeType: 1 };
}

function createStyleRecord(css: string, attributes: SerializedDomAttribute[]): SerializedDomNode {
	return { attributes, childNodes: [createTextRecord(css)], nodeName: "style", nodeType: 1 };
}

function mediaAttribute(media: string | null): SerializedDomAttribute[] {
	// No query means no attribute at all, not an empty one. Queries pass through
	// answerColorQuestions before they are written.
	return media === null ? [] : [{ name: "media", value: answerColorQuestions(media) }];
}

export function isStylesheetLink(link: Element): boolean {
	// The whole value has to match after trimming and lowering: " StyleSheet " passes, "alternate
	// stylesheet" doesn't.
	return getAttribute(link, "rel")?.trim().toLowerCase() === "stylesheet";
}

/** Throws for what is wrongly encoded. */
function readStylesheetUrl(url: string): string {
	const bytes = readBase64Url(url);
	// Takes everything behind the first comma, later commas and line breaks included. Without
	// base64 bytes it is percent-decoded: "data:text/css,a%7Bb:c,d%7D" gives "a{b:c,d}".
	const [, text = ""] = /,(.*)/s.exec(url) ?? [];
	return bytes ? BomAwareTextDecoder.getInstance().decode(bytes) : decodeURIComponent(text);
}

/** The fields of each `<?xml-stylesheet …?>`, which the HTML parser reads as a comment. */
export function findStylesheetInstructions(document: Document): Partial<Record<string, string>>[] {
	return Array.from(childNodesOf(document)).flatMap((node) => {
		const type = nodeTypeOf(node);
		if (type !== Node.PROCESSING_INSTRUCTION_NODE && type !== Node.COMMENT_NODE) {
			return [];
		}
		const { data } = node as CharacterData;
		// Rebuilds a real instruction in the form that the comment has, with a leading question
		// mark, so that one pattern fits both.
		const text = type === Node.COMMENT_NODE ? data : `?${(node as ProcessingInstruction).target} ${data}`;
		// A value ends at the kind of quote that opened it, so "it's" stays whole. If a name comes
		// twice, the later value wins.
		const fields = text.matchAll(/\s([\w-]+)\s*=\s*(["'])(.*?)\2/gs);
		return /^\?xml-stylesheet\s/.test(text)
			? [Object.fromEntries(Array.from(fields, ([, name, , value]) => [name, value]))]
			: [];
	});
}
