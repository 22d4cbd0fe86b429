const inserted = new Set<string>();

/** Gives the reader page rules of the reader's own. Only the first call with them counts. */
export function insertStylesheet(css: string): void {
	if (inserted.has(css) || typeof document === "undefined") {
		return;
	}
	inserted.add(css);
	const style = document.createElement("style");
	style.textContent = css;
	// First, so that every other rule of the page can override it.
	const insert = () => document.head.prepend(style);
	if (document.head) {
		insert();
	} else {
		document.addEventListener("DOMContentLoaded", insert, { once: true });
	}
}
