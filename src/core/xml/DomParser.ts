import { bodyOf, firstElementChildOf, localNameOf, rootOf, textContentOf } from "../dom/documentMembers.ts";
import { CoreXmlError, CoreXmlErrorType } from "./CoreXmlError.ts";
import { hasCostlyDeclarations } from "./hasCostlyDeclarations.ts";
import { hasDeepBracketsInStyles } from "./hasDeepBrackets.ts";
import { limitComments } from "./limitComments.ts";
import { limitDepth } from "./limitDepth.ts";
import { limitHtmlAttributes } from "./limitHtmlAttributes.ts";
import { parkFields } from "./parkFields.ts";
import { parseTagSoup } from "./parseTagSoup.ts";

let platformParser: DOMParser | undefined;

/** Parses texts to documents. The path names the document in the errors it throws. */
export class DomParser {
	parseHtmlString(text: string, path: string): Document {
		return parse(text, path, "text/html");
	}

	parseXhtmlString(text: string, path: string): Document {
		return parse(text, path, "application/xhtml+xml");
	}

	parseXmlString(text: string, path: string): Document {
		return parse(text, path, "application/xml");
	}
}

function parse(text: string, path: string, type: DOMParserSupportedType): Document {
	if (hasDeepBracketsInStyles(text)) {
		throw new CoreXmlError(
			CoreXmlErrorType.DOM_PARSE_ERROR,
			null,
			`"${path}": Too many brackets in brackets`,
		);
	}
	platformParser ??= new DOMParser();
	const isHtml = type === "text/html";
	const markup = parkFields(limitComments(isHtml ? limitHtmlAttributes(text) : text), isHtml);
	if (!isHtml && hasCostlyDeclarations(markup)) {
		throw new CoreXmlError(
			CoreXmlErrorType.DOM_PARSE_ERROR,
			null,
			`"${path}": Too many namespaces or too long entities`,
		);
	}
	const soup = isHtml ? parseTagSoup(markup) : null;
	const document = soup ?? platformParser.parseFromString(markup, type);
	const error = findParserError(document);
	if (error) {
		const message = `"${path}": ${textContentOf(error) ?? ""}`;
		throw new CoreXmlError(CoreXmlErrorType.DOM_PARSE_ERROR, document, message);
	}
	if (isHtml && text.includes("<?")) {
		replaceInstructions(document);
	}
	limitDepth(document);
	return document;
}

/** The newest browsers read instructions in HTML, which all others take for comments and no serialised page can hold. */
function replaceInstructions(parsed: Document): void {
	const walker = document.createTreeWalker(parsed, NodeFilter.SHOW_PROCESSING_INSTRUCTION);
	const instructions: ProcessingInstruction[] = [];
	while (walker.nextNode()) {
		instructions.push(walker.currentNode as ProcessingInstruction);
	}
	for (const instruction of instructions) {
		instruction.replaceWith(document.createComment(`?${instruction.target} ${instruction.data}?`));
	}
}

/**
 * Browsers report errors inside the document: as its root, at the start of what they could read, or in the
 * body of a page of their own.
 */
function findParserError(document: Document): Element | undefined {
	const root = rootOf(document);
	const body = bodyOf(document);
	const places = [root, root && firstElementChildOf(root), body && firstElementChildOf(body)];
	return places.find((element) => element && localNameOf(element) === "parsererror") ?? undefined;
}
