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
		const reduction = room / height;
		iframe.setAttribute(reductionAttribute, String(reduction));
		iframe.style.transform = `scale(${reduction})`;
		iframe.style.transformOrigin = "50% 0";
	}
	return setIframeHeight(iframe, height);
}

/** By how much the document was made smaller. */
export function getIframeReduction(iframe: HTMLIFrameElement): number {
	return Number(iframe.getAttribute(reductionAttribute) ?? 1);
}
