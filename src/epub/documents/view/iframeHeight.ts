import { findAll, getAttribute } from "../../../core/dom/documentMembers.ts";
import type { IProcessedDocument } from "../preparation/IProcessedDocument.ts";

const reductionAttribute = "data-lumestra-iframe-scale-factor";

/**
 * Gives an iframe the height that its document asks for, and tells the renderer of the change. An iframe that isn't as
 * high as its content is one page high.
 */
export function followContentHeight(
	iframe: HTMLIFrameElement,
	document: IProcessedDocument,
	height: number,
	isAsHighAsContent: boolean,
): void {
	if (height <= 0 || document.getViewportDimensions()) {
		return;
	}
	const isChanged = isAsHighAsContent ? setIframeHeight(iframe, height) : fitIframeIntoPage(iframe, height);
	if (isChanged) {
		document.getContext().getRendererRuntime().onContentHeightChanged?.();
	}
}

/** For an iframe that is as high as its document. Answers whether it had another height. */
function setIframeHeight(iframe: HTMLIFrameElement, height: number): boolean {
	const style = `${Math.ceil(height)}px`;
	const isChanged = iframe.style.height !== style;
	iframe.style.height = style;
	return isChanged;
}

/**
 * For an iframe that is one page high: a document that needs more room than that is made smaller as a whole, once.
 * Answers whether the iframe's height changed.
 */
function fitIframeIntoPage(iframe: HTMLIFrameElement, height: number): boolean {
	const room = iframe.offsetHeight;
	if (height <= room + 1 || room === 0) {
		return false;
	}
	if (getIframeReduction(iframe) === 1) {
		reduceIframe(iframe, room / height);
	}
	return setIframeHeight(iframe, height);
}

/** For a page with a layout of its own that doesn't say how large it is: what sticks out could never be seen. */
export function fitFixedPage(iframe: HTMLIFrameElement, root: Element): void {
	const { offsetHeight: height, offsetWidth: width } = iframe;
	const enlargeFrame = (factor: number): void => {
		iframe.style.width = `${width * factor}px`;
		iframe.style.height = `${height * factor}px`;
	};
	const { scrollHeight, scrollWidth } = root;
	if (width === 0 || height === 0 || (scrollWidth <= width && scrollHeight <= height)) {
		return;
	}
	// Some pages want to be cut off at the edge of the screen.
	if (findAll(root, "meta").some((meta) => getAttribute(meta, "content")?.includes("device-height"))) {
		return;
	}
	// Text flows anew and gets less high in a wider frame.
	const factor = Math.max(scrollWidth / width, Math.sqrt(scrollHeight / height));
	enlargeFrame(factor);
	const fullFactor = Math.max(factor, root.scrollWidth / width, root.scrollHeight / height);
	enlargeFrame(fullFactor);
	iframe.style.marginLeft = `${(width * (1 - fullFactor)) / 2}px`;
	reduceIframe(iframe, 1 / fullFactor);
}

function reduceIframe(iframe: HTMLIFrameElement, reduction: number): void {
	iframe.setAttribute(reductionAttribute, String(reduction));
	iframe.style.transform = `scale(${reduction})`;
	iframe.style.transformOrigin = "50% 0";
}

/** By how much the document was made smaller. */
export function getIframeReduction(iframe: HTMLIFrameElement): number {
	return Number(iframe.getAttribute(reductionAttribute) ?? 1);
}
