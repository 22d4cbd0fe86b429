import testFont from "pdfjs-dist/standard_fonts/LiberationSans-Regular.ttf?url";
import { onTestFinished } from "vitest";
import { IframeReflowDocument } from "../../../../src/epub/publication/reflow/IframeReflowDocument.ts";
import { ReflowEngineProvider } from "../../../../src/epub/publication/reflow/ReflowEngineProvider.ts";
import type { ReflowResult } from "../../../../src/epub/publication/reflow/reflowTypes.ts";

type PluginOptions = ConstructorParameters<typeof ReflowEngineProvider>[0];

/**
 * What prepared chapters get beside their own styles. In `p.lines` every word stands in a line of its own,
 * 20 pixels high, whatever font the machine has.
 */
const css = `
	* { columns: auto !important }
	html, body { height: auto !important; overflow: visible !important; writing-mode: horizontal-tb !important }
	img, svg, video { max-width: 100% }
	body [data-lumestra-fragmented-at-end] { padding-bottom: 0 !important; border-bottom-width: 0 !important }
	body [data-lumestra-fragmented-at-start] { padding-top: 0 !important; border-top-width: 0 !important }
	:where([data-lumestra-continued] > *) { text-indent: var(--lumestra-indent) }
	.lines { width: min-content; white-space: normal }`;

/**
 * The test font gives lines the same height on all machines: where the letters of another are higher than their line,
 * pages end elsewhere.
 */
export const ownStyles = `@font-face { font-family: "test font"; src: url("${new URL(testFont, location.href)}") }
	body { margin: 0; font: 16px/20px "test font" } p, h1, h2, ol, ul { margin: 0 }`;

/** Lays a chapter out in a frame as large as a page. */
export async function openPageFrame(
	source: string | Blob,
	styles = "",
	height = 641,
): Promise<HTMLIFrameElement> {
	const frame = document.createElement("iframe");
	frame.scrolling = "no";
	frame.style.cssText = `position: absolute; border: 0; width: 361px; height: ${height}px`;
	const isLoaded = new Promise((resolve) => frame.addEventListener("load", resolve, { once: true }));
	const blob =
		typeof source === "string" ? new Blob([`<!DOCTYPE html>${source}`], { type: "text/html" }) : source;
	const address = globalThis.URL.createObjectURL(blob);
	frame.src = address;
	document.body.append(frame);
	onTestFinished(() => frame.remove());
	await isLoaded;
	globalThis.URL.revokeObjectURL(address);
	const page = frame.contentDocument;
	const style = page?.createElementNS("http://www.w3.org/1999/xhtml", "style");
	if (style) {
		style.textContent = css + styles;
		page?.querySelector("head")?.append(style);
		if (styles.includes("test font")) {
			await page?.fonts.load('16px "test font"');
		}
	}
	return frame;
}

/** Cuts all pages of the frame's chapter. */
export function cutPages(
	frame: HTMLIFrameElement,
	plugins?: PluginOptions,
	countingSelector?: string,
	siblingSelectors?: readonly string[],
): ReflowResult[] {
	const engine = new ReflowEngineProvider(plugins).getReflowEngine();
	const chapter = new IframeReflowDocument(frame, null, countingSelector, siblingSelectors);
	const pages: ReflowResult[] = [];
	for (let page = engine.runReflow(chapter); page; page = engine.runReflow(chapter)) {
		pages.push(page);
	}
	return pages;
}

/** The text of each page, white space in one form. */
export function textsOf(pages: readonly ReflowResult[]): string[] {
	return pages.map(({ pageContent }) => (pageContent.textContent ?? "").replace(/\s+/g, " ").trim());
}

/** Shows a page in the frame that it was cut from. */
export function showCutPage(frame: HTMLIFrameElement, { pageContent }: ReflowResult): HTMLElement {
	const page = frame.contentDocument as Document;
	page.body.replaceWith(page.importNode(pageContent.firstElementChild as Element, true));
	return page.body;
}

/**
 * Shows each page in the frame that it was cut from, and names those that are blank or do not fit. The gap
 * below the last line is no content.
 */
export function findFaults(frame: HTMLIFrameElement, pages: readonly ReflowResult[]): string[] {
	const page = frame.contentDocument;
	const height = frame.contentWindow?.innerHeight ?? 0;
	if (!page) {
		return ["no document"];
	}
	return pages.flatMap(({ pageContent, type }, index) => {
		const body = pageContent.firstElementChild;
		page.body.replaceWith(body ? page.importNode(body, true) : "");
		for (const medium of page.querySelectorAll<HTMLElement>("[data-lumestra-shrinking-element]")) {
			const amount = Number(medium.getAttribute("data-lumestra-shrinking-element"));
			medium.style.height = `${medium.offsetHeight - amount}px`;
		}
		const bottom = findVisibleBottom(page.body);
		const overflow = Math.max(bottom, page.documentElement.scrollHeight - 10) - 1 - height;
		const fault = bottom === 0 ? "blank" : overflow > 0 ? `${Math.round(overflow)} px too high` : null;
		return fault ? [`page ${index + 1} of ${pages.length}, ${type}: ${fault}`] : [];
	});
}

function findVisibleBottom(body: Element): number {
	const range = body.ownerDocument.createRange();
	const walker = body.ownerDocument.createTreeWalker(body, NodeFilter.SHOW_ELEMENT | NodeFilter.SHOW_TEXT);
	let bottom = 0;
	while (walker.nextNode()) {
		const { nodeName, nodeValue } = walker.currentNode;
		if (nodeValue === null ? /^(img|svg|math|hr)$/i.test(nodeName) : nodeValue.trim() !== "") {
			range.selectNode(walker.currentNode);
			bottom = Math.max(bottom, range.getBoundingClientRect().bottom);
		}
	}
	return bottom;
}
