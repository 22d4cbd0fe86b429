import { bodyOf, firstElementChildOf, localNameOf, rootOf, textContentOf } from "../dom/documentMembers.ts";
import { CoreXmlError, CoreXmlErrorType } from "./CoreXmlError.ts";
import { limitDepth } from "./limitDepth.ts";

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
	platformParser ??= new DOMParser();
	const document = platformParser.parseFromString(text, type);
	const error = findParserError(document);
	if (error) {
		const message = `"${path}": ${textContentOf(error) ?? ""}`;
		throw new CoreXmlError(CoreXmlErrorType.DOM_PARSE_ERROR, document, message);
	}
	if (type === "text/html" && text.includes("<?")) {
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
