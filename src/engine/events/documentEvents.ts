/*
 * Defines the events that concern the documents of a publication: news of media elements, changes
 * of the selection, the wish to follow a link, and the loading and unloading of documents.
 * Constructors copy a record into read-only properties, and where toJSON is overridden it extends
 * the base record with plain data, turning locations and documents into locators and spine
 * indexes. The navigation event also takes part in control flow: after the listeners have run, the
 * default action asks it whether its target is inside the view and, if so, goes to its locator.
 */
import type { Locator } from "../../core/locators/Locator.ts";
import { EngineEventDataObjectType } from "../../core/readingsystem/engineEventEnumerations.ts";
import type { IContentLocation } from "../contracts/content.ts";
import type { IReaderDocument } from "../contracts/publication.ts";
import {
	EngineEvent,
	type EngineEventData,
	type EngineEventRecord,
	ReaderViewEngineEvent,
	type ReaderViewEngineEventRecord,
} from "./EngineEvent.ts";
import { type EngineEventTarget, firstIndexInSpine, toEngineEventTargetData } from "./EngineEventTarget.ts";
import type { IEngineEventMediaResource } from "./inputEvents.ts";

/**
 * The list exists at run time and the type below is derived from it, so a name added here also
 * joins the union and, through its Record, the event map. Without "as const" the union would widen
 * to string.
 */
export const publicationMediaElementEngineEventTypes = [
	"mediaElementCurrentTimeChanged",
	"mediaElementInsideVisiblePages",
	"mediaElementOutsideVisiblePages",
	"mediaElementPaused",
	"mediaElementPlay",
	"mediaElementReady",
	"mediaElementSeeked",
	"mediaElementWaiting",
] as const;
export type PublicationMediaElementEngineEventType = (typeof publicationMediaElementEngineEventTypes)[number];

/**
 * What is measured on the element, before the dispatcher rounds it; the duration may be NaN or
 * Infinity at this stage.
 */
export interface PublicationMediaElementState {
	readonly currentTimeMs: number;
	readonly durationMs: number;
	readonly paused: boolean;
	readonly ready: boolean;
}

export interface PublicationMediaElementEngineEventRecord
	extends ReaderViewEngineEventRecord,
		PublicationMediaElementState {
	readonly mediaResource: IEngineEventMediaResource;
	readonly target: EngineEventTarget;
}

/** News of an audio or video element of a document. */
export class PublicationMediaElementEngineEvent extends ReaderViewEngineEvent {
	readonly currentTimeMs: number;
	/**
	 * Events from the dispatcher hold whole milliseconds here, and 0 when the length isn't finite:
	 * 90500.4 becomes 90500 and Infinity becomes 0. Check for 0 before working out a share of the
	 * playing time.
	 */
	readonly durationMs: number;
	readonly mediaResource: IEngineEventMediaResource;
	readonly paused: boolean;
	readonly ready: boolean;
	readonly target: EngineEventTarget;

	constructor(
		type: PublicationMediaElementEngineEventType,
		record: PublicationMediaElementEngineEventRecord,
	) {
		super(type, record);
		this.currentTimeMs = record.currentTimeMs;
		this.durationMs = record.durationMs;
		this.mediaResource = record.mediaResource;
		this.paused = record.paused;
		this.ready = record.ready;
		this.target = record.target;
	}

	override toJSON(): EngineEventData {
		// The base record is spread first so that the keys below, above all objectType, win over
		// keys of the same name. The same order matters in the other toJSON methods.
		return {
			...super.toJSON(),
			currentTimeMs: this.currentTimeMs,
			durationMs: this.durationMs,
			mediaResource: this.mediaResource.toJSON(),
			objectType: EngineEventDataObjectType.PUBLICATION_MEDIA_ELEMENT_ENGINE_EVENT,
			target: toEngineEventTargetData(this.target),
		};
	}
}

export interface SelectionChangedEngineEventRecord extends ReaderViewEngineEventRecord {
	/** Null when nothing is selected any more. */
	readonly contentLocation: IContentLocation | null;
	readonly isRange: boolean;
	readonly selectionText: string | null;
}

export class SelectionChangedEngineEvent extends ReaderViewEngineEvent {
	readonly contentLocation: IContentLocation | null;
	readonly isRange: boolean;
	readonly selectionText: string | null;

	constructor(record: SelectionChangedEngineEventRecord) {
		super("selectionChanged", record);
		this.contentLocation = record.contentLocation;
		this.isRange = record.isRange;
		this.selectionText = record.selectionText;
	}

	/**
	 * Without a location both the locator and the index are null. A selection that spans several
	 * documents reports the index of the first one in its location.
	 */
	override toJSON(): EngineEventData {
		return {
			...super.toJSON(),
			objectType: EngineEventDataObjectType.SELECTION_CHANGED_ENGINE_EVENT,
			isRange: this.isRange,
			locator: this.contentLocation?.toJSON() ?? null,
			readerDocumentIndexInSpine: firstIndexInSpine(this.contentLocation),
			selectionText: this.selectionText,
		};
	}
}

export interface NavigationIntentEngineEventRecord extends ReaderViewEngineEventRecord {
	readonly locator: Locator;
	/** The document that the locator leads to, when the publication has one. */
	readonly readerDocument?: IReaderDocument | null;
	readonly sourceReaderDocument?: IReaderDocument | null;
	/** What caused the wish, such as the click on a link. */
	readonly relatedEvent?: EngineEvent | null;
}

/** The reader followed a link. Unless prevented, the view goes there when it shows the target's document. */
export class NavigationIntentEngineEvent extends ReaderViewEngineEvent {
	readonly locator: Locator;
	readonly readerDocument: IReaderDocument | null;
	readonly sourceReaderDocument: IReaderDocument | null;
	readonly relatedEvent: EngineEvent | null;
	/**
	 * Null means not worked out yet, which is different from a stored false.
	 */
	#internalNavigation: boolean | null = null;

	constructor(record: NavigationIntentEngineEventRecord) {
		super("navigationIntent", record);
		this.locator = record.locator;
		// A field that is left out becomes null, so readers have one empty value to test for.
		this.readerDocument = record.readerDocument ?? null;
		this.sourceReaderDocument = record.sourceReaderDocument ?? null;
		this.relatedEvent = record.relatedEvent ?? null;
	}

	get internalNavigation(): boolean {
		// Worked out at the first read and then kept, because ??= assigns only over null. The
		// first reader, be it a listener, toJSON or the default action, thus fixes the answer,
		// even if the view shows other documents later. The document is compared by identity:
		// another object for the same document would count as outside the view.
		this.#internalNavigation ??=
			this.readerDocument !== null && this.readerView.getReaderDocuments().includes(this.readerDocument);
		return this.#internalNavigation;
	}

	/**
	 * The related event is written out as a whole record inside this one, so a click that caused
	 * the navigation brings its position and target along.
	 */
	override toJSON(): EngineEventData {
		return {
			...super.toJSON(),
			internalNavigation: this.internalNavigation,
			locator: this.locator.toJSON(),
			objectType: EngineEventDataObjectType.NAVIGATION_INTENT_ENGINE_EVENT,
			readerDocumentIndexInSpine: this.readerDocument?.getIndexInSpine() ?? null,
			relatedEvent: this.relatedEvent?.toJSON() ?? null,
			sourceReaderDocumentIndexInSpine: this.sourceReaderDocument?.getIndexInSpine() ?? null,
		};
	}
}

export type ReaderDocumentEngineEventType = "readerDocumentLoaded" | "readerDocumentUnloaded";

/** The first page of a document was loaded into a view, or its last page left it. */
export class ReaderDocumentEngineEvent extends EngineEvent {
	/**
	 * Carried as data only: the bus doesn't look for listeners under this name.
	 */
	readonly readerDocument: IReaderDocument;

	constructor(
		type: ReaderDocumentEngineEventType,
		record: EngineEventRecord & { readonly readerDocument: IReaderDocument },
	) {
		super(type, record);
		this.readerDocument = record.readerDocument;
	}
}
