/**
 * Holds the vocabulary of the reader view: timelines, navigation, page directions, gestures, page
 * states, spreads and text styling. Most sets are constant objects with a derived union type of
 * the same name and values that repeat their keys. Two sets hold CSS text as their values instead,
 * and the last one is a numeric enum.
 */
export const ContentPositionTimelineUnit = {
	CHARACTERS: "CHARACTERS",
	DOCUMENTS: "DOCUMENTS",
	PAGES: "PAGES",
	WORDS: "WORDS",
} as const;
export type ContentPositionTimelineUnit =
	(typeof ContentPositionTimelineUnit)[keyof typeof ContentPositionTimelineUnit];

export const CustomReaderViewContentLayout = {
	FLEX_CENTER: "FLEX_CENTER",
	BLOCK: "BLOCK",
} as const;
export type CustomReaderViewContentLayout =
	(typeof CustomReaderViewContentLayout)[keyof typeof CustomReaderViewContentLayout];

/**
 * Two pairs of steps stand side by side, one by content range and one by renderable page, so a
 * caller must choose the unit as well as the direction.
 */
export const NavigationAction = {
	NEXT_CONTENT_RANGE: "NEXT_CONTENT_RANGE",
	PREVIOUS_CONTENT_RANGE: "PREVIOUS_CONTENT_RANGE",
	NEXT_RENDERABLE_PAGE: "NEXT_RENDERABLE_PAGE",
	PREVIOUS_RENDERABLE_PAGE: "PREVIOUS_RENDERABLE_PAGE",
	CURRENT: "CURRENT",
	GOTO: "GOTO",
} as const;
export type NavigationAction = (typeof NavigationAction)[keyof typeof NavigationAction];

export const NavigationCollectionType = {
	TOC: "TOC",
	PAGE_LIST: "PAGE_LIST",
	LANDMARKS: "LANDMARKS",
	CUSTOM: "CUSTOM",
	LIST_OF_AUDIO_CLIPS: "LIST_OF_AUDIO_CLIPS",
	LIST_OF_ILLUSTRATIONS: "LIST_OF_ILLUSTRATIONS",
	LIST_OF_TABLES: "LIST_OF_TABLES",
	LIST_OF_VIDEO_CLIPS: "LIST_OF_VIDEO_CLIPS",
} as const;
export type NavigationCollectionType =
	(typeof NavigationCollectionType)[keyof typeof NavigationCollectionType];

/** The direction in which the pages of a reflowed document follow each other. */
export const PageFlowDirection = {
	TB: "TB",
	LR: "LR",
	RL: "RL",
} as const;
export type PageFlowDirection = (typeof PageFlowDirection)[keyof typeof PageFlowDirection];

/** How a view's page numbering was obtained. */
export const PageProgressionTimelineType = {
	FIXED_PAGES: "FIXED_PAGES",
	ESTIMATED_PAGES: "ESTIMATED_PAGES",
	RENDERED_PAGES: "RENDERED_PAGES",
} as const;
export type PageProgressionTimelineType =
	(typeof PageProgressionTimelineType)[keyof typeof PageProgressionTimelineType];

export const ReaderViewGestureType = {
	PAN_ZOOM: "PAN_ZOOM",
	SWIPE_NAVIGATION: "SWIPE_NAVIGATION",
} as const;
export type ReaderViewGestureType = (typeof ReaderViewGestureType)[keyof typeof ReaderViewGestureType];

/**
 * Has no AUTO, unlike PageProgressionDirection. A value of this type fits there, but the other way
 * round AUTO must first be resolved to LTR or RTL, or the assignment doesn't compile.
 */
export const ReaderViewPageProgressionDirection = {
	LTR: "LTR",
	RTL: "RTL",
} as const;
export type ReaderViewPageProgressionDirection =
	(typeof ReaderViewPageProgressionDirection)[keyof typeof ReaderViewPageProgressionDirection];

/** Life states of a renderable page. */
export const RenderableState = {
	DESTROYED: "DESTROYED",
	CREATED: "CREATED",
	ATTACHED_TO_DOM: "ATTACHED_TO_DOM",
	VISIBLE: "VISIBLE",
} as const;
/**
 * The states are strings, so < and > would sort them by alphabet and not by life:
 * "ATTACHED_TO_DOM" < "CREATED" is true. Compare them for equality.
 */
export type RenderableState = (typeof RenderableState)[keyof typeof RenderableState];

export const RendererSpreadMode = {
	SINGLE_PAGE: "SINGLE_PAGE",
	TWO_PAGES: "TWO_PAGES",
	MIXED: "MIXED",
} as const;
export type RendererSpreadMode = (typeof RendererSpreadMode)[keyof typeof RendererSpreadMode];

/**
 * The values are keywords of the CSS property text-align, which is why they are in lower case.
 */
export const TextAlignment = {
	CENTER: "center",
	JUSTIFY: "justify",
	LEFT: "left",
	RIGHT: "right",
} as const;
export type TextAlignment = (typeof TextAlignment)[keyof typeof TextAlignment];

/** Timing functions for animated transforms. For embedders. */
export const TransformEasing = {
	EASE: "cubic-bezier(0.25, 0.1, 0.25, 1.0)",
	EASE_IN: "cubic-bezier(0.42, 0.0, 1.0, 1.0)",
	EASE_IN_OUT: "cubic-bezier(0.42, 0.0, 0.58, 1.0)",
	EASE_OUT: "cubic-bezier(0.0, 0.0, 0.58, 1.0)",
	MATERIAL_STANDARD_CURVE: "cubic-bezier(0.4, 0.0, 0.2, 1)",
	MATERIAL_DECELERATION_CURVE: "cubic-bezier(0.0, 0.0, 0.2, 1)",
	MATERIAL_ACCELERATION_CURVE: "cubic-bezier(0.4, 0.0, 1, 1)",
} as const;
/**
 * Accepts just the exact texts above. The same curve written with other spacing, or with 0 for
 * 0.0, is a different string and doesn't compile.
 */
export type TransformEasing = (typeof TransformEasing)[keyof typeof TransformEasing];

/**
 * Counts from 1, so both members are truthy and neither can be mistaken for an unset value.
 */
export enum VisibleContentRectType {
	LINE_BOX = 1,
	ELEMENT = 2,
}
