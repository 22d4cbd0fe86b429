/*
 * Puts pages into iframes of a fixed size, so that layout tests measure against a known viewport.
 * showPage notes its frames in a shared list, which removePages empties after a test.
 */
import {
	ContentDocumentTransformer,
	type IDocumentProcessor,
} from "../../../../src/epub/documents/preparation/ContentDocumentTransformer.ts";

const frames: HTMLIFrameElement[] = [];

/** A loaded page of 300 by 400 pixels, without margins of its own. */
export async function showPage(body: string, css = ""): Promise<Document> {
	const frame = document.createElement("iframe");
	frame.style.cssText = "border: 0; width: 300px; height: 400px";
	const style = `html, body { margin: 0 } body { font: 16px/20px monospace } ${css}`;
	frame.srcdoc = `<!DOCTYPE html><html><head><style>${style}</style></head><body>${body}</body></html>`;
	// The listener is set before the frame is attached, so the event can't be missed.
	const loaded = new Promise((resolve) => frame.addEventListener("load", resolve));
	document.body.append(frame);
	frames.push(frame);
	await loaded;
	return frame.contentDocument as Document;
}

export function removePages(): void {
	// splice(0) empties the list while handing the frames over, so a second call finds nothing to
	// remove.
	for (const frame of frames.splice(0)) {
		frame.remove();
	}
}

export async function runProcessors(page: Document, ...processors: IDocumentProcessor[]): Promise<void> {
	const transformer = new ContentDocumentTransformer();
	transformer.addProcessors(processors);
	await transformer.transform(page);
}

export function rectOf(page: Document, selector: string): DOMRect {
	return (page.querySelector(selector) as Element).getBoundingClientRect();
}
