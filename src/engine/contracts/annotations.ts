import type { Locator } from "../../core/locators/Locator.ts";
import type { EngineEventType } from "../events/EngineEvent.ts";
import type { EngineEventListener, IEngineEventSource } from "../events/EngineEventListenerRegistry.ts";
import type { EngineEventMap } from "../events/EngineEventMap.ts";
import type { ReaderView } from "../view/ReaderView.ts";
import type { AnyLocation } from "./content.ts";
import type { LocatorInput } from "./publication.ts";

/** CSS property names and their values. */
export type StyleRecord = Readonly<Record<string, string>>;

export interface IReaderViewAnnotationLayerOptions {
	/** For every page's layer element. */
	layerClassName: string;
	layerStyle: StyleRecord;
	/** Whether annotations receive clicks, context menus and the pointer's coming and going. */
	annotationInputEngineEventsEnabled: boolean;
	zIndex: number;
}

export interface IReaderViewAnnotationOptions {
	/** For the box around all of an annotation's rectangles on a page. */
	containerClassName: string;
	containerStyle: StyleRecord;
	/** For the single element of a point. */
	positionClassName: string;
	positionStyle: StyleRecord;
	/** For each rectangle of a range. */
	rangeClassName: string;
	rangeStyle: StyleRecord;
}

/** One highlight, marker or search hit. */
export interface IReaderViewAnnotation {
	getAnnotationLayer(): IReaderViewAnnotationLayer;
	/** For embedders. */
	getCustomData(): unknown;
	getId(): number;
	/** Null while the annotation has no place in the view's publication. For embedders. */
	getLocator(): Locator | null;
	/** For embedders. */
	getOptions(): IReaderViewAnnotationOptions;
	hasCustomizedStyleOptions(): boolean;
	isDestroyed(): boolean;
	isIntersectingVisibleRange(): boolean;
	/** For embedders. */
	setCustomData(customData: unknown): void;
	/** Null goes back to the layer's options. */
	setOptions(options: Partial<IReaderViewAnnotationOptions> | null): void;
}

/** Draws annotations over the pages of one reader view. */
export interface IReaderViewAnnotationLayer extends IEngineEventSource {
	addEngineEventListener<Type extends EngineEventType>(
		type: Type,
		listener: EngineEventListener<EngineEventMap[Type]>,
	): void;
	createAnnotation(location: AnyLocation | LocatorInput, customData?: unknown): IReaderViewAnnotation;
	createAnnotations(locations: readonly (AnyLocation | LocatorInput)[]): IReaderViewAnnotation[];
	destroyAllAnnotations(): void;
	destroyAnnotation(annotation: IReaderViewAnnotation): void;
	getAnnotations(): IReaderViewAnnotation[];
	/** For embedders. */
	getDefaultAnnotationOptions(): IReaderViewAnnotationOptions;
	getLayerOptions(): IReaderViewAnnotationLayerOptions;
	getName(): string;
	getReaderView(): ReaderView;
	isDestroyed(): boolean;
	isVisible(): boolean;
	removeEngineEventListener<Type extends EngineEventType>(
		type: Type,
		listener: EngineEventListener<EngineEventMap[Type]>,
	): void;
	setDefaultAnnotationOptions(options: Partial<IReaderViewAnnotationOptions>): void;
	setLayerOptions(options: Partial<IReaderViewAnnotationLayerOptions>): void;
	setVisible(visible: boolean): void;
}
