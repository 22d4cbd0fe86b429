/*
 * Joins a SwipeView to the paged runtime for strips of one or two pages. Subclasses pass in what
 * differs between them; the constructor measures the reader view once and uses that size for the
 * base class, for the view and for the rectangle that the pages fill.
 */
import type { Axis } from "../../core/util/enumerations.ts";
import type { Dimensions } from "../../engine/view/renderableTypes.ts";
import type { IRendererRuntimeHost } from "../../engine/view/rendererTypes.ts";
import { PagedRendererRuntime } from "../paged/PagedRendererRuntime.ts";
import type { PagesInView } from "../paged/slotRing.ts";
import { type ISwipeRendererOptions, SwipeView } from "./SwipeView.ts";

export interface SwipeRuntimeParts {
	className: string;
	minMargin: number;
	pageSize: Dimensions;
	pagesInView: PagesInView;
	showPageShadow: boolean;
}

/** The strip of pages covers the whole reader view, so that pages leave it at its edges. */
export abstract class SwipeRendererRuntime<
	Options extends ISwipeRendererOptions,
> extends PagedRendererRuntime<Options, SwipeView> {
	readonly #pagesRect: DOMRect;
	/** As the pages lie: new options are for the next runtime. */
	readonly #direction: Axis;

	constructor(host: IRendererRuntimeHost, options: Options, parts: SwipeRuntimeParts) {
		const elementSize = host.getReaderViewDimensions();
		super(
			host,
			options,
			elementSize,
			(element, loader) => new SwipeView({ ...parts, element, elementSize, loader, options }),
		);
		this.#direction = options.direction;
		const width = parts.pageSize.width * parts.pagesInView;
		const { height } = parts.pageSize;
		// Rounded like the margins in SwipeView, so that the rectangle agrees with where the pages
		// lie. Two pages of 450 by 600 in a view of 1000 by 700 start at 50, 50.
		this.#pagesRect = new DOMRect(
			Math.round((elementSize.width - width) / 2),
			Math.round((elementSize.height - height) / 2),
			width,
			height,
		);
	}

	override getDisplayRect(): DOMRect {
		// The same mutable object on each call, so callers mustn't change it.
		return this.#pagesRect;
	}

	override getSwipeNavigationAxis(): Axis {
		return this.#direction;
	}
}
