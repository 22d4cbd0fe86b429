const reductionAttribute = "data-lumestra-iframe-scale-factor";

/** For an iframe that is as high as its document. Answers whether it had another height. */
export function setIframeHeight(iframe: HTMLIFrameElement, height: number): boolean {
	const style = `${Math.ceil(height)}px`;
	const isChanged = iframe.style.height !== style;
	iframe.style.height = style;
	return isChanged;
}

/**
 * For an iframe that is one page high: a document that needs more room than that is made smaller as a whole, once.
 * Answers whether the iframe's height changed.
 */
export function fitIframeIntoPage(iframe: HTMLIFrameElement, height: number): boolean {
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
