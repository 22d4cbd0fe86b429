import { LumestraError, type LumestraErrorType } from "../core/errors/LumestraError.ts";

/** Host apps know a locked and a damaged file by the names that the PDF library gives them. */
export const PdfPublicationErrorType = {
	/** The data source gave fewer or more bytes than it was asked for. */
	DATA_SOURCE_ERROR: "DATA_SOURCE_ERROR",
	/** The file is damaged, or no PDF. */
	INVALID_PDF: "InvalidPDFException",
	/** The scripts that read PDFs could not be started. */
	LIBRARY_NOT_AVAILABLE: "LIBRARY_NOT_AVAILABLE",
	/** None was given, or a wrong one: the message tells which. */
	PASSWORD: "PasswordException",
} as const;
export type PdfPublicationErrorType = (typeof PdfPublicationErrorType)[keyof typeof PdfPublicationErrorType];

/** Why a PDF could not be opened. A failure of its data source is passed on as it is. */
export class PdfPublicationError extends LumestraError {
	constructor(errorType: PdfPublicationErrorType | LumestraErrorType, errorMessage?: string) {
		super("core.publication.pdf", errorType, errorMessage);
	}
}
