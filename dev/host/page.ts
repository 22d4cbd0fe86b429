import type { BookHost } from "./BookHost.ts";
import type { HostError } from "./DevHost.ts";

const failures: Record<string, string> = {
	InvalidPDFException: "This book is damaged, or no PDF.",
	INVALID_EPUB_PUBLICATION: "This file holds no book that can be read.",
	INVALID_SYNC_MEDIA_TIMELINE: "There is nothing to play.",
	PasswordException: "This book needs a password.",
	PUBLICATION_ALREADY_LOADED: "This book is open already.",
	REMOTE_ERROR: "This book is damaged, or a part of it didn't come.",
	RENDERABLE_DOCUMENT_PAGE_NOT_FOUND: "This place isn't in the book any more.",
};

/** An element of index.html. */
export const element = <Type extends HTMLElement>(id: string) => document.getElementById(id) as Type;

type Content = (string | Node)[];
export function create<Tag extends keyof HTMLElementTagNameMap>(
	tag: Tag,
	fields: object,
	...content: Content
) {
	const created = Object.assign(document.createElement(tag), fields);
	created.append(...content);
	return created;
}

/** Stands in the place of the book until there is something else to tell. */
export function tell(text: string, className = ""): void {
	Object.assign(element("notice"), { className, hidden: !text });
	element("status").textContent = text;
}

/** Does what the reader asked for, or says why not. What the error itself says is for developers. */
export async function attempt(action: () => Promise<unknown>): Promise<void> {
	let text = "";
	try {
		await action();
	} catch (error) {
		const { errorType = "" } = error as Partial<HostError>;
		if (errorType !== "ABORTED") {
			console.error(error);
			text = failures[errorType] ?? "That didn't work. Please try again.";
		}
	}
	tell(text, "failure");
}

/** A button that leads to a place in the book. */
export function createPlaceButton(book: BookHost, locator: unknown, ...content: Content) {
	const onclick = () => {
		element("contents").hidePopover();
		// On a phone the list lies over the book.
		element<HTMLInputElement>("showSide").checked &&= innerWidth > 700;
		attempt(() => book.goTo(locator));
	};
	return create("button", { dir: "auto", onclick }, ...content);
}
