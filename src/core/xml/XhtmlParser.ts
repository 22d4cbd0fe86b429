import {
	firstElementChildOf,
	isHtmlElement,
	localNameOf,
	nextElementSiblingOf,
	rootOf,
	textContentOf,
} from "../dom/documentMembers.ts";
import { Logger } from "../logging/Logger.ts";
import { isNonBlankText } from "../text/whitespace.ts";
import { CoreXmlError, type CoreXmlErrorType } from "./CoreXmlError.ts";
import { DomParser } from "./DomParser.ts";
import { openCdataSections } from "./openCdataSections.ts";
import { removePrefixes } from "./removePrefixes.ts";
import { repairSelfClosingTags } from "./repairSelfClosingTags.ts";

const htmlDoctype = /<!DOCTYPE\s+html\s*[>[]/i;
const emptyText =
	/<(iframe|noframes|noscript|script|style|textarea|title)((?:\s[^<>"']*(?:(?:"[^"<]*"|'[^'<]*')[^<>"']*)*)?)\/>/gi;
const instructionStart = "<?xml-stylesheet";
/** With the line feed that follows mostly. */
const carriageReturn = /&#(?:0*13|x0*d);(?:\r?\n|&#(?:0*10|x0*a);)?/gi;
const closedBreak = /(<br\b[^<>]*>)<\/br\s*>/gi;

/**
 * Reads a content document: as XHTML, or as HTML when it is not well-formed or `isHtml` is set. It never throws;
 * what fails is logged and leaves no document.
 */
export class XhtmlParser {
	readonly #path: string;
	#xhtmlDocument: Document | null = null;
	#htmlDocument: Document | null = null;
	#parserError: Document | null = null;
	#xmlHeader = "";

	constructor(original: string, path: string, isHtml: boolean) {
		this.#path = path;
		// Pages are written and read again, which leaves line feeds of them. Places count characters, here and there.
		const text = original.replace(carriageReturn, "&#10;");
		const htmlText = isHtml ? text : this.#parseXhtml(text);
		if (htmlText !== null) {
			this.#parseHtml(htmlText);
		}
	}

	getDocument(): Document | null {
		return this.#xhtmlDocument ?? this.#htmlDocument;
	}

	/** The document that holds the platform's report of the first failure. */
	getParserError(): Document | null {
		return this.#parserError;
	}

	/** The XML declaration, or the empty text. */
	getXmlHeader(): string {
		return this.#xmlHeader;
	}

	isHtmlDocument(): boolean {
		return this.#htmlDocument !== null;
	}

	/** For embedders. */
	isXhtmlDocument(): boolean {
		return this.#xhtmlDocument !== null;
	}

	/** Returns the text to parse as HTML where this fails, else null. */
	#parseXhtml(original: string): string | null {
		const text = this.#replaceProlog(original);
		try {
			const document = new DomParser().parseXhtmlString(text, this.#path);
			if (isHtmlRoot(document)) {
				if (hasTextBesideBody(document)) {
					return writeAsHtml(text);
				}
				this.#xhtmlDocument = document;
				return null;
			}
			const root = rootOf(document);
			const rootTagName = root && localNameOf(root);
			Logger.logWarning(this.#createError("INVALID_XHTML_DOCUMENT", ` rootTagName="${rootTagName}"`));
			return text;
		} catch (error) {
			Logger.logWarning(error);
			Logger.logWarning(this.#createError("INVALID_XHTML_DOCUMENT"));
			this.#parserError = errorDocument(error);
			Logger.logInfo(`Falling back to HTML parser for: ${this.#path}`);
			return writeAsHtml(text);
		}
	}

	#parseHtml(text: string): void {
		try {
			// Pages are read by the rules of today. By older ones paragraphs hold tables, and places would lead elsewhere.
			const markup = `<!DOCTYPE html>${endEmptyTexts(removePrefixes(text))}`;
			const document = new DomParser().parseHtmlString(markup, this.#path);
			if (isHtmlRoot(document)) {
				this.#htmlDocument = document;
			}
		} catch (error) {
			Logger.logError(error);
			Logger.logError(this.#createError("INVALID_HTML_DOCUMENT"));
			this.#parserError ??= errorDocument(error);
		}
	}

	/** Gives every document the type of plain HTML: older ones put the HTML parser in a quirks mode. */
	#replaceProlog(text: string): string {
		const start = text.search(/<html/i);
		if (start <= 0) {
			return text;
		}
		const prolog = text.slice(0, start);
		this.#xmlHeader = /^<\?xml.*?\?>/s.exec(prolog)?.[0] ?? "";
		if (htmlDoctype.test(prolog)) {
			return text;
		}
		const rest = prolog.slice(this.#xmlHeader.length);
		return `${this.#xmlHeader}<!DOCTYPE html>\n${findCssInstructions(rest)}<html${text.slice(start + "<html".length)}`;
	}

	#createError(type: CoreXmlErrorType, details = ""): CoreXmlError {
		return new CoreXmlError(type, null, `path="${this.#path}"${details}`);
	}
}

/** For XHTML that an HTML parser has to read. */
function writeAsHtml(text: string): string {
	// HTML makes two elements of a closed line break. Places count both, but only one may break the line.
	return openCdataSections(repairSelfClosingTags(text)).replace(closedBreak, "$1<span></span>");
}

/**
 * An HTML parser takes all that follows on `<title/>` for the title, and the chapter would be empty. Behind a quotation mark
 * such a tag belongs to a script.
 */
function endEmptyTexts(text: string): string {
	return text.replace(emptyText, (tag: string, name: string, attributes: string, position: number) =>
		/["'`]/.test(text.charAt(position - 1)) ? tag : `<${name}${attributes}></${name}>`,
	);
}

/** Expressions over both ends of a comment or an instruction would begin anew at each start that has no end. */
function findCssInstructions(prolog: string): string {
	const withoutComments = prolog
		.split("<!--")
		.map((part, index) => (index === 0 ? part : part.split("-->").slice(1).join("-->")))
		.join("");
	return withoutComments
		.split(instructionStart)
		.slice(1)
		.map((part) => part.slice(0, part.indexOf("?>") + 2))
		.filter((instruction) => /^\s/.test(instruction) && instruction.includes("text/css"))
		.map((instruction) => instructionStart + instruction)
		.join("");
}

function isHtmlRoot(document: Document): boolean {
	const root = rootOf(document);
	return isHtmlElement(root) && localNameOf(root) === "html";
}

/** In the root itself or in a second body, where nobody looks for it. An HTML parser puts all of it into one. */
function hasTextBesideBody(document: Document): boolean {
	const root = rootOf(document);
	let hasBody = false;
	for (let child = root && firstElementChildOf(root); child; child = nextElementSiblingOf(child)) {
		const name = localNameOf(child);
		if (name === "body" && !hasBody) {
			hasBody = true;
		} else if (!/^(?:head|script|style|title)$/.test(name) && isNonBlankText(textContentOf(child) ?? "")) {
			return true;
		}
	}
	return false;
}

function errorDocument(error: unknown): Document | null {
	return error instanceof CoreXmlError ? error.parserErrorDocument : null;
}
