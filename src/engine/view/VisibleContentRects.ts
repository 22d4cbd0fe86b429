/*
 * Describes visible content as boxes, each tied to the content location it stands for. A single
 * box makes its location on first read and keeps it, and a copy moved to other coordinates asks
 * the original, so that work is done once. The collection adds a bounding box and a location of
 * its own, and both classes can be written out as plain data.
 */
import type { EventTargetXmlElementNodeData } from "../../core/dom/EngineEventTargetNodeUtils.ts";
import type { VisibleContentRectType } from "../../core/readingsystem/viewEnumerations.ts";
import type { IContentLocation } from "../contracts/content.ts";

export interface Rect {
	x: number;
	y: number;
	width: number;
	height: number;
}

/** Null without rectangles. */
export function getBoundingRect(rects: readonly Rect[]): Rect | null {
	const [first, ...others] = rects;
	if (!first) {
		return null;
	}
	// Edges are compared, not sizes. Boxes at x 10 with width 20 and at x 25 with width 30 reach
	// from 10 to 55, so the width is 45.
	let { x: left, y: top } = first;
	let right = left + first.width;
	let bottom = top + first.height;
	for (const { x, y, width, height } of others) {
		left = Math.min(left, x);
		top = Math.min(top, y);
		right = Math.max(right, x + width);
		bottom = Math.max(bottom, y + height);
	}
	return { x: left, y: top, width: right - left, height: bottom - top };
}

/**
 * Picks the four fields by name, so a richer object passed as a Rect, such as a DOMRect, adds
 * nothing else to the JSON.
 */
const rectJson = ({ x, y, width, height }: Rect): Rect => ({ x, y, width, height });

/** A line box or an element that the reader sees, in coordinates of the reader page. */
export class VisibleContentRect {
	readonly clientRect: Rect;
	readonly nodeData: EventTargetXmlElementNodeData | undefined;
	readonly type: VisibleContentRectType;
	readonly #createLocation: () => IContentLocation;
	#contentLocation: IContentLocation | null = null;

	/** There may be thousands of rectangles, so each has its location made when somebody reads it. */
	constructor(
		clientRect: Rect,
		createLocation: () => IContentLocation,
		nodeData: EventTargetXmlElementNodeData | undefined,
		type: VisibleContentRectType,
	) {
		this.clientRect = clientRect;
		this.#createLocation = createLocation;
		this.nodeData = nodeData;
		this.type = type;
	}

	get contentLocation(): IContentLocation {
		this.#contentLocation ??= this.#createLocation();
		return this.#contentLocation;
	}

	/** The same content in other coordinates. */
	moveTo(clientRect: Rect): VisibleContentRect {
		// Goes through the getter and not #createLocation, so both boxes share one location, still
		// unmade until either is read.
		return new VisibleContentRect(clientRect, () => this.contentLocation, this.nodeData, this.type);
	}

	/**
	 * Reads the location and so has it made, which for a long list gives up what the late creation
	 * saves.
	 */
	toJSON(): Record<string, unknown> {
		return {
			clientRect: rectJson(this.clientRect),
			locator: this.contentLocation.getLocator().toJSON(),
			nodeData: this.nodeData,
			type: this.type,
		};
	}
}

export class VisibleContentRects {
	readonly boundingClientRect: Rect | null;
	readonly contentLocation: IContentLocation;
	readonly rects: readonly VisibleContentRect[];

	constructor(
		boundingClientRect: Rect | null,
		contentLocation: IContentLocation,
		rects: readonly VisibleContentRect[],
	) {
		this.boundingClientRect = boundingClientRect;
		this.contentLocation = contentLocation;
		this.rects = rects;
	}

	toJSON(): Record<string, unknown> {
		return {
			rects: this.rects.map((rect) => rect.toJSON()),
			boundingClientRect: this.boundingClientRect && rectJson(this.boundingClientRect),
			locator: this.contentLocation.toJSON(),
		};
	}
}
