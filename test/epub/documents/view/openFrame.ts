/*
 * Loads markup into a frame of the test page with a predictable layout, and writes DOM points as
 * short strings that tests can compare. `openFrame` resolves once the document has loaded; the
 * caller then owns the frame and removes it with `close`.
 */
import { isText } from "../../../../src/core/dom/documentMembers.ts";
import type { DomPoint } from "../../../../src/epub/documents/dom/domPositions.ts";

export interface OpenFrame {
	iframe: HTMLIFrameElement;
	document: Document;
	body: HTMLElement;
	close(): void;
}

/** Loads an XHTML document with a plain layout: lines of 20 px, no margins, 300 px wide. */
export async function openFrame(body: string, height = 400, css = ""): Promise<OpenFrame> {
	const style = `html, body, p, div, section, figure { margin: 0; padding: 0 } body { font: 16px/20px monospace } ${css}`;
	const markup = `<html xmlns="http://www.w3.org/1999/xhtml"><head><title>T</title><style>${style}</style></head><body>${body}</body></html>`;
	const iframe = document.createElement("iframe");
	iframe.style.cssText = `border: 0; width: 300px; height: ${height}px`;
	const url = globalThis.URL.createObjectURL(new Blob([markup], { type: "application/xhtml+xml" }));
	// Listens before the address is set and the frame attached, so that the event cannot be
	// missed.
	const loaded = new Promise((resolve) => iframe.addEventListener("load", resolve, { once: true }));
	iframe.src = url;
	document.body.append(iframe);
	await loaded;
	// The address must stay valid until the document has loaded.
	globalThis.URL.revokeObjectURL(url);
	const frameDocument = iframe.contentDocument;
	if (!frameDocument) {
		throw new Error("The frame holds no document");
	}
	return { iframe, document: frameDocument, body: frameDocument.body, close: () => iframe.remove() };
}

/** Such as "<b>0" (before the first child), or "Once |upon" (within a text). */
export function writePoint({ node, offset }: DomPoint): string {
	if (isText(node)) {
		// A negative start would make `slice` count from the end. With offset 2, "Once upon" gives
		// "On|ce up".
		return `${node.data.slice(Math.max(0, offset - 5), offset)}|${node.data.slice(offset, offset + 5)}`;
	}
	const { id, localName } = node as Element;
	return `<${id || localName}>${offset}`;
}
