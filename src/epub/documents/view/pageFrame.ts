import { ContentDocumentFlowMode } from "../../../core/publication/enumerations.ts";
import { LengthUtils } from "../../../core/util/LengthUtils.ts";
import type { Dimensions, IRenderableDocumentContext } from "../../../engine/view/renderableTypes.ts";
import { getAlignedOffset, getMargin } from "../../../engine/view/spreadAlignment.ts";

/** The box in a page's slot that holds the iframe. */
export interface PageFrame {
	readonly container: HTMLElement;
	/** Where the document begins below the upper edge of the page. */
	readonly paddingTop: number;
	/** How much the iframe is enlarged to fill the page. */
	readonly scale: number;
}

export interface PageFrameOptions {
	/** Of a document with a size of its own. */
	viewport: Dimensions | null;
	/** Margins are for text that flows: fixed pages bring their own. */
	isReflowable: boolean;
	isAsHighAsContent: boolean;
	backgroundColor: string | null;
}

/** Sizes the iframe and puts it into a box of the page's size, which is not in the page yet. */
export function createPageFrame(
	iframe: HTMLIFrameElement,
	context: IRenderableDocumentContext,
	options: PageFrameOptions,
): PageFrame {
	const container = iframe.ownerDocument.createElement("div");
	Object.assign(container.style, {
		position: "relative",
		display: "block",
		boxSizing: "border-box",
		overflow: "hidden",
	});
	if (options.backgroundColor !== null) {
		container.style.backgroundColor = options.backgroundColor;
	}
	container.append(iframe);
	iframe.style.border = "0";
	return options.viewport
		? fitViewport(container, iframe, options.viewport, context)
		: fillPage(container, iframe, options, context);
}

/** The document keeps its size and is enlarged or reduced to that of the page. */
function fitViewport(
	container: HTMLElement,
	iframe: HTMLIFrameElement,
	viewport: Dimensions,
	context: IRenderableDocumentContext,
): PageFrame {
	const { width, height } = context.getConstrainedPageDimensions(viewport);
	const room = context.getConstrainedPageDimensions();
	// The box is a little larger than the page is by its proportions, and that must not show as a line at its edge.
	const scale = Math.max(width / viewport.width, height / viewport.height);
	const isScrolled = !context
		.getRenderer()
		.getSupportedFlowModes()
		.includes(ContentDocumentFlowMode.PAGINATED);
	Object.assign(container.style, {
		width: `${width}px`,
		height: `${height}px`,
		left: getAlignedOffset(room.width, width),
		// Scrolled pages are only as high as they are.
		top: `${isScrolled ? 0 : getMargin(room.height, height)}px`,
	});
	Object.assign(iframe.style, {
		width: `${viewport.width}px`,
		height: `${viewport.height}px`,
		transformOrigin: "0 0",
		transform: `scale(${scale})`,
	});
	return { container, paddingTop: 0, scale };
}

function fillPage(
	container: HTMLElement,
	iframe: HTMLIFrameElement,
	{ isReflowable, isAsHighAsContent }: PageFrameOptions,
	context: IRenderableDocumentContext,
): PageFrame {
	const page = context.getConstrainedPageDimensions();
	const margins = isReflowable ? getPageMargins(context, page) : { top: 0, right: 0, bottom: 0, left: 0 };
	const { top, right, bottom, left } = margins;
	Object.assign(container.style, {
		width: `${page.width}px`,
		height: isAsHighAsContent ? "auto" : `${page.height}px`,
		padding: `${top}px ${right}px ${bottom}px ${left}px`,
	});
	Object.assign(iframe.style, {
		width: "100%",
		height: isAsHighAsContent ? `${page.height - top - bottom}px` : "100%",
	});
	return { container, paddingTop: top, scale: 1 };
}

function getPageMargins(context: IRenderableDocumentContext, page: Dimensions) {
	const { top, right, bottom, left } = context.getReaderViewOptions().publicationStyleOptions.pageMargins;
	const toPixels = (length: typeof top): number => LengthUtils.getLengthAsCssPixels(length, page.width);
	return { top: toPixels(top), right: toPixels(right), bottom: toPixels(bottom), left: toPixels(left) };
}
