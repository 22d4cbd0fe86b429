import { mergeOptions, type OptionsPatch } from "../../core/options/mergeOptions.ts";
import { PageSpreadSlot } from "../../core/publication/enumerations.ts";
import {
	ReaderViewPageProgressionDirection,
	type TextAlignment,
} from "../../core/readingsystem/viewEnumerations.ts";
import { type Length, LengthUnit } from "../../core/util/LengthUtils.ts";

export interface IPointerTypeOptions {
	mouse: boolean;
	pen: boolean;
	touch: boolean;
}

export interface IPanZoomOptions {
	allowSinglePointerPan: boolean;
	maxScaleFactor: number;
	pinchZoomThresholdPx: number;
	removeTransformOnZoomOutGesture: boolean;
	pointerTypes: IPointerTypeOptions;
	/** How far the content's edge may be dragged into the view: "50%" of the view or "80px". */
	maxPanOffsetHorizontal: string;
	maxPanOffsetVertical: string;
}

export interface ISwipeNavigationOptions {
	pointerDragThresholdPx: number;
	pointerTypes: IPointerTypeOptions;
}

export interface IPaletteOptions {
	accent: string;
	backgroundDark: string;
	backgroundLight: string;
	foregroundDark: string;
	foregroundLight: string;
}

export interface ITextAlignmentOptions {
	defaultAlignment: TextAlignment;
	/** True keeps every alignment that the document sets, a list keeps the named ones. */
	preserved: boolean | TextAlignment[];
}

/** The fonts a host offers. Only the stylesheet worker reads into them, and checks them there. */
export interface IFontSetOptions {
	defaults: unknown;
	fontFaces: unknown;
	selectors?: unknown;
}

/** How the reader wants books to look. */
export interface IPublicationStyleOptions {
	defaultFontFamily: string | null;
	fontSet: IFontSetOptions | null;
	fontSizeScaleFactor: number;
	lineHeightScaleFactor: number;
	pageMargins: { left: Length; top: Length; right: Length; bottom: Length };
	palette: IPaletteOptions | null;
	textAlignment: ITextAlignmentOptions | null;
}

export interface IPageProgressionTimelineOptions {
	/** Page counting then waits for the first visible pages. */
	delayRecalculationUntilPagesVisible: boolean;
	enabled: boolean;
	/** Counts by cutting every page, where estimates would do. */
	forceCompleteRendition: boolean;
}

/** What is not null overrides the gesture options. */
export interface ITransformManagerOptions {
	removeTransformAnimationDurationMs: number;
	removeTransformOnNavigation: boolean;
	maxPanOffsetHorizontal: Length | null;
	maxPanOffsetVertical: Length | null;
	maxScaleFactor: number | null;
}

export interface IReaderViewOptions {
	constrainEngineEventsToReaderView: boolean;
	/** Width divided by height of a page whose publication gives none. */
	defaultPageAspectRatio: number;
	defaultPageProgressionDirection: ReaderViewPageProgressionDirection;
	/** Where the first page of a publication stands when it may stand on either side. */
	defaultStartPageSpreadSlot: PageSpreadSlot;
	forcePageAspectRatio: number | null;
	forcePageProgressionDirection: ReaderViewPageProgressionDirection | null;
	gestureOptions: { panZoom: IPanZoomOptions; swipeNavigation: ISwipeNavigationOptions };
	name: string;
	publicationStyleOptions: IPublicationStyleOptions;
	pageProgressionTimelineOptions: IPageProgressionTimelineOptions;
	refreshDelayMs: number;
	/** A new renderer is shown after this time at the latest, rendered or not. */
	rendererTransitionTimeoutMs: number;
	transformManagerOptions: ITransformManagerOptions;
}

/** What a host passes: only the keys it wants to change. */
export type PartialReaderViewOptions = OptionsPatch<IReaderViewOptions>;

let lastViewNumber = 0;

function createDefaultOptions(): IReaderViewOptions {
	lastViewNumber++;
	const pageMargin: Length = { value: 6, unit: LengthUnit.PERCENT };
	const touchOnly: IPointerTypeOptions = { mouse: false, pen: false, touch: true };
	return {
		constrainEngineEventsToReaderView: true,
		defaultPageAspectRatio: 10 / 15,
		defaultPageProgressionDirection: ReaderViewPageProgressionDirection.LTR,
		defaultStartPageSpreadSlot: PageSpreadSlot.AUTO,
		forcePageAspectRatio: null,
		forcePageProgressionDirection: null,
		gestureOptions: {
			panZoom: {
				allowSinglePointerPan: true,
				maxScaleFactor: 5,
				pinchZoomThresholdPx: 32,
				removeTransformOnZoomOutGesture: true,
				pointerTypes: { ...touchOnly },
				maxPanOffsetHorizontal: "50%",
				maxPanOffsetVertical: "50%",
			},
			swipeNavigation: { pointerDragThresholdPx: 32, pointerTypes: { ...touchOnly } },
		},
		name: `view_${lastViewNumber}`,
		publicationStyleOptions: {
			defaultFontFamily: "serif",
			fontSet: null,
			fontSizeScaleFactor: 1,
			lineHeightScaleFactor: 1,
			pageMargins: {
				left: { ...pageMargin },
				top: { ...pageMargin },
				right: { ...pageMargin },
				bottom: { ...pageMargin },
			},
			palette: null,
			textAlignment: null,
		},
		pageProgressionTimelineOptions: {
			delayRecalculationUntilPagesVisible: true,
			enabled: true,
			forceCompleteRendition: false,
		},
		refreshDelayMs: 150,
		rendererTransitionTimeoutMs: 500,
		transformManagerOptions: {
			removeTransformAnimationDurationMs: 300,
			removeTransformOnNavigation: true,
			maxPanOffsetHorizontal: null,
			maxPanOffsetVertical: null,
			maxScaleFactor: null,
		},
	};
}

/** Completes what the host gave with the current options, if any, and the defaults. */
export function completeReaderViewOptions(
	given: PartialReaderViewOptions,
	current: IReaderViewOptions | null = null,
): IReaderViewOptions {
	const wanted = current ? mergeOptions(given, current, true) : given;
	return mergeOptions(wanted, createDefaultOptions());
}
