import { childFrameRights } from "../childFrames.ts";

/**
 * Frames inside the document never have more rights than it has itself: a web page in one of them cannot replace the
 * reader page. Scripts are allowed because WebKit would not call the reader's own listeners in the document otherwise;
 * the document's security policy keeps out those of the book.
 */
const sandboxRights = ["allow-same-origin", ...childFrameRights].join(" ");

/** For documents that the reader page itself reaches into. The iframe stays hidden until its document is ready. */
export function configureSameOriginIframe(iframe: HTMLIFrameElement): void {
	iframe.setAttribute("sandbox", sandboxRights);
	iframe.setAttribute("nwdisable", "true");
	iframe.setAttribute("scrolling", "no");
	Object.assign(iframe.style, { display: "block", overflow: "hidden", visibility: "hidden" });
}
