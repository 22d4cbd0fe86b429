import type { HostError } from "./DevHost.ts";

const texts: Record<string, string> = {
	InvalidPDFException: "This book is damaged, or no PDF.",
	INVALID_EPUB_PUBLICATION: "This file holds no book that can be read.",
	INVALID_SYNC_MEDIA_TIMELINE: "There is nothing to play.",
	PasswordException: "This book needs a password.",
	PUBLICATION_ALREADY_LOADED: "This book is open already.",
	REMOTE_ERROR: "This book is damaged, or a part of it didn't come.",
	RENDERABLE_DOCUMENT_PAGE_NOT_FOUND: "This place isn't in the book any more.",
};

/** What a reader is told. The reader page's own text is for developers, who find it in the console. */
export function describeError(error: unknown): string {
	const { errorType } = error as Partial<HostError>;
	if (errorType === "ABORTED") {
		return "";
	}
	console.error(error);
	return texts[errorType ?? ""] ?? "That didn't work. Please try again.";
}
