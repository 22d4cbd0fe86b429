/*
 * Defines the events of annotation layers as a chain of classes, in which each step adds its
 * properties to those of the step before: the layer, then the annotation, then the mouse position,
 * then the pointer. A constructor hands the whole record up through super first and then copies
 * its own fields, so one flat record fills all the steps. The layer itself is a source of
 * listeners, which is how the event bus reaches it.
 */
import type { ReaderDocumentEventState } from "../../core/readingsystem/engineEventEnumerations.ts";
import {
	type EngineEventType,
	ReaderViewEngineEvent,
	type ReaderViewEngineEventRecord,
} from "./EngineEvent.ts";
import type { IEngineEventSource } from "./EngineEventListenerRegistry.ts";
import type { MousePositionRecord, PointerRecord } from "./inputEvents.ts";
import { getWindowSize } from "./windowSize.ts";

export interface ReaderViewAnnotationLayerEngineEventRecord extends ReaderViewEngineEventRecord {
	readonly annotationLayer: IEngineEventSource;
}

/** An event of one annotation layer. These events have no record of their own: hosts read the properties. */
export class ReaderViewAnnotationLayerEngineEvent extends ReaderViewEngineEvent {
	/**
	 * The bus finds the layer by this property name, through a cast, and calls its listeners
	 * before those of the reader view. Renaming the property would cut the layer off without a
	 * compile error.
	 */
	readonly annotationLayer: IEngineEventSource;

	constructor(
		type: EngineEventType,
		record: ReaderViewAnnotationLayerEngineEventRecord,
		domEvent: Event | null = null,
	) {
		super(type, record, domEvent);
		this.annotationLayer = record.annotationLayer;
	}
}

export interface ReaderViewAnnotationEngineEventRecord extends ReaderViewAnnotationLayerEngineEventRecord {
	/** Known by its identity. */
	readonly annotation: object;
}

export type ReaderViewAnnotationEngineEventType =
	"annotationIntersectingVisibleRange" | "annotationOutsideVisibleRange";

export class ReaderViewAnnotationEngineEvent extends ReaderViewAnnotationLayerEngineEvent {
	readonly annotation: object;

	/**
	 * The mouse and pointer names are accepted here because the subclasses pass their own type up
	 * through this constructor. Code that creates this class directly should use the two
	 * visibility names, since the event map pairs the others with the subclasses.
	 */
	constructor(
		type:
			| ReaderViewAnnotationEngineEventType
			| ReaderViewAnnotationMouseEngineEventType
			| ReaderViewAnnotationPointerEngineEventType,
		record: ReaderViewAnnotationEngineEventRecord,
		domEvent: Event | null = null,
	) {
		super(type, record, domEvent);
		this.annotation = record.annotation;
	}
}

export interface ReaderViewAnnotationMouseEngineEventRecord
	extends ReaderViewAnnotationEngineEventRecord,
		MousePositionRecord {
	readonly readerDocumentEventState: ReaderDocumentEventState;
	readonly userGenerated: boolean;
}

export type ReaderViewAnnotationMouseEngineEventType = "annotationClick" | "annotationContextMenu";

/**
 * Unlike the mouse events of the document, these carry no target and no media resource: the
 * annotation takes that place.
 */
export class ReaderViewAnnotationMouseEngineEvent
	extends ReaderViewAnnotationEngineEvent
	implements MousePositionRecord
{
	readonly buttons: number;
	readonly clientX: number;
	readonly clientY: number;
	readonly ctrlKey: boolean;
	readonly metaKey: boolean;
	readonly pageX: number;
	readonly pageY: number;
	readonly screenX: number;
	readonly screenY: number;
	readonly readerDocumentEventState: ReaderDocumentEventState;
	readonly userGenerated: boolean;

	constructor(
		type: ReaderViewAnnotationMouseEngineEventType | ReaderViewAnnotationPointerEngineEventType,
		record: ReaderViewAnnotationMouseEngineEventRecord,
		domEvent: Event | null = null,
	) {
		super(type, record, domEvent);
		this.buttons = record.buttons;
		this.clientX = record.clientX;
		this.clientY = record.clientY;
		this.ctrlKey = record.ctrlKey;
		this.metaKey = record.metaKey;
		this.pageX = record.pageX;
		this.pageY = record.pageY;
		this.screenX = record.screenX;
		this.screenY = record.screenY;
		this.readerDocumentEventState = record.readerDocumentEventState;
		this.userGenerated = record.userGenerated;
	}

	/**
	 * The width is asked for at each read and not kept from when the event was made, so an event
	 * held across a resize can change its answer: clientX 300 gives 0.25 at a width of 1200 and
	 * 0.5 at 600.
	 */
	get relativeClientX(): number {
		return this.clientX / getWindowSize().width;
	}

	get relativeClientY(): number {
		return this.clientY / getWindowSize().height;
	}

	/**
	 * Not limited to 0 to 1. With a second monitor to the right, screenX 2400 on a screen 1920
	 * wide gives 1.25.
	 */
	get relativeScreenX(): number {
		return this.screenX / screen.width;
	}

	get relativeScreenY(): number {
		return this.screenY / screen.height;
	}
}

export type ReaderViewAnnotationPointerEngineEventType = "annotationPointerEnter" | "annotationPointerLeave";

/**
 * Since this extends the mouse class, an instanceof test for that class also matches enter and
 * leave events. Compare the type to tell them apart.
 */
export class ReaderViewAnnotationPointerEngineEvent
	extends ReaderViewAnnotationMouseEngineEvent
	implements PointerRecord
{
	readonly isPrimary: boolean;
	readonly pointerId: number;
	readonly pointerType: string;

	constructor(
		type: ReaderViewAnnotationPointerEngineEventType,
		record: ReaderViewAnnotationMouseEngineEventRecord & PointerRecord,
		domEvent: Event | null = null,
	) {
		super(type, record, domEvent);
		this.isPrimary = record.isPrimary;
		this.pointerId = record.pointerId;
		this.pointerType = record.pointerType;
	}
}
