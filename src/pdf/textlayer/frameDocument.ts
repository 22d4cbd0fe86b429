import { BrowserDetector } from "../../core/platform/BrowserDetector.ts";
import { getTextZoom } from "../../core/platform/textZoom.ts";
import type { PdfViewport } from "../library/pdfLibraryTypes.ts";
import { selectionFenceClass } from "./SelectionFence.ts";

export const textLayerClass = "lumestra-pdf-renderable-page-text-layer";

// The library writes the place of each text as percentages and custom properties, and leaves the rest to these
// rules. It lays a rotated page out upright; the last rules turn it and bring it back to the upper left corner.
const styles = `
html, body {
	width: 100%;
	height: 100%;
	margin: 0;
	padding: 0;
	overflow: hidden;
	background: transparent;
	-webkit-tap-highlight-color: transparent;
}
.${textLayerClass} {
	position: absolute;
	left: 0;
	top: 0;
	line-height: 1;
	transform-origin: 0 0;
	text-rendering: optimizeSpeed;
	-webkit-text-size-adjust: none;
	text-size-adjust: none;
	--scale-round-x: 1px;
	--scale-round-y: 1px;
	--min-font-size: 1;
	--text-scale-factor: calc(var(--total-scale-factor) * var(--min-font-size));
	--min-font-size-inv: calc(1 / var(--min-font-size));
}
.${textLayerClass} * {
	position: absolute;
	transform-origin: 0 0;
	white-space: pre;
	cursor: text;
	color: transparent;
}
.${textLayerClass} span {
	z-index: 1;
	--font-height: 0;
	--scale-x: 1;
	--rotate: 0deg;
	font-size: calc(var(--text-scale-factor) * var(--font-height) / var(--text-zoom));
	transform: rotate(var(--rotate)) scaleX(var(--scale-x)) scale(var(--min-font-size-inv));
}
.${selectionFenceClass} {
	inset: 0;
	-webkit-user-select: none;
	user-select: none;
}
.${textLayerClass} ::selection {
	color: transparent;
	background: rgb(218 112 214 / 0.4);
}
.${textLayerClass} br::selection {
	background: transparent;
}
.${textLayerClass}[data-main-rotation="90"] {
	transform: rotate(90deg) translateY(-100%);
}
.${textLayerClass}[data-main-rotation="180"] {
	transform: rotate(180deg) translate(-100%, -100%);
}
.${textLayerClass}[data-main-rotation="270"] {
	transform: rotate(270deg) translateX(-100%);
}
`;

/** The page that every text layer begins with. */
export function createFrameMarkup(): string {
	// VoiceOver reads the title out when it enters the frame.
	const title = BrowserDetector.isIosDevice() ? "Page text" : "";
	return `<!DOCTYPE html>
<html lang="en">
<head>
<meta charset="UTF-8">
<meta name="viewport" content="width=device-width, initial-scale=1, maximum-scale=1, user-scalable=no">
<title>${title}</title>
<style>:root { --text-zoom: ${getTextZoom().letters} }${styles}</style>
</head>
<body aria-hidden="true"><div class="${textLayerClass}"></div></body>
</html>`;
}

/** The library gives the layer its size in terms of this scale. */
export function setTextLayerScale(layer: HTMLElement, viewport: PdfViewport, userUnit: number): void {
	layer.style.setProperty("--total-scale-factor", String(viewport.scale * userUnit));
}
