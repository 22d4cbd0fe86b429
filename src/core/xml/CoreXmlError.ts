/*
 * Gives failures of XML work one error class, whose type is one of four fixed strings.
 */
import { LumestraError } from "../errors/LumestraError.ts";

export const CoreXmlErrorType = {
	DOM_PARSE_ERROR: "DOM_PARSE_ERROR",
	INVALID_HTML_DOCUMENT: "INVALID_HTML_DOCUMENT",
	INVALID_XHTML_DOCUMENT: "INVALID_XHTML_DOCUMENT",
	UNSUPPORTED_NODE_TYPE: "UNSUPPORTED_NODE_TYPE",
} as const;
export type CoreXmlErrorType = (typeof CoreXmlErrorType)[keyof typeof CoreXmlErrorType];

export class CoreXmlError extends LumestraError {
	/** The document in which the platform's parser reported its error. */
	readonly parserErrorDocument: Document | null;

	/**
	 * The document is null where no parser has reported anything, as for an unsupported node type.
	 */
	constructor(errorType: CoreXmlErrorType, parserErrorDocument: Document | null, errorMessage?: string) {
		super("lumestra.core.xml", errorType, errorMessage);
		this.parserErrorDocument = parserErrorDocument;
	}
}
