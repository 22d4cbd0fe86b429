/*
 * Gives failures of the PDF adapter one error class under a namespace of their own. The codes are
 * both a constant object and a union type derived from it, so a code added to the object joins the
 * type by itself.
 */
import { LumestraError, type LumestraErrorType } from "../core/errors/LumestraError.ts";

export const PdfFormatAdapterErrorType = {
	CONTENT_BLOCK_NOT_FOUND: "CONTENT_BLOCK_NOT_FOUND",
	CONTENT_DOCUMENT_NOT_FRAGMENTABLE: "CONTENT_DOCUMENT_NOT_FRAGMENTABLE",
	DOCUMENT_NOT_RENDERED: "DOCUMENT_NOT_RENDERED",
	FAILED_TO_GET_CANVAS_2D_CONTEXT: "FAILED_TO_GET_CANVAS_2D_CONTEXT",
	INCOMPATIBLE_END_LOCATION: "INCOMPATIBLE_END_LOCATION",
	INVALID_LOCATION: "INVALID_LOCATION",
	INVALID_LOCATOR: "INVALID_LOCATOR",
	SYNC_MEDIA_NOT_AVAILABLE: "SYNC_MEDIA_NOT_AVAILABLE",
	UNKNOWN_DEST_ARRAY_FORMAT: "UNKNOWN_DEST_ARRAY_FORMAT",
	UNSUPPORTED_METHOD: "UNSUPPORTED_METHOD",
	UNSUPPORTED_PDF_SELECTOR: "UNSUPPORTED_PDF_SELECTOR",
} as const;
export type PdfFormatAdapterErrorType =
	(typeof PdfFormatAdapterErrorType)[keyof typeof PdfFormatAdapterErrorType];

/** A failure of showing a PDF; cancelled work carries the shared code ABORTED. */
export class PdfFormatAdapterError extends LumestraError {
	/**
	 * Shared codes are accepted beside the PDF ones, so whoever handles the error must expect both
	 * sets.
	 */
	constructor(errorType: PdfFormatAdapterErrorType | LumestraErrorType, errorMessage?: string) {
		super("lumestra.readingsystem.formatadapter.pdf", errorType, errorMessage);
	}
}
