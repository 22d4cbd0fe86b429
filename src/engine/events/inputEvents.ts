/*
 * Defines the mouse, pointer and keyboard events of a reader view, together with the records they
 * are built from. Values are copied from the record when the event is made, while positions
 * relative to the window and screen are worked out when they are read. For hosts, toJSON flattens
 * an event into one record, including those relative positions and a plain description of the
 * target. Pointer events build on mouse events and so share their constructor, their filtering of
 * media resources and most of their record; keyboard events stand beside them.
 */
import {
	EngineEventDataObjectType,
	type ReaderDocumentEventState,
} from "../../core/readingsystem/engineEventEnumerations.ts";
import { urlScheme } from "../../core/url/urlScheme.ts";
import {
	type EngineEventData,
	ReaderViewEngineEvent,
	type ReaderViewEngineEventRecord,
} from "./EngineEvent.ts";
import { type EngineEventTarget, toEngineEventTargetData } from "./EngineEventTarget.ts";
import { getWindowSize } from "./windowSize.ts";

/** The picture, sound or film that an event concerns, as its document describes it. */
export interface IEngineEventMediaResource {
	/**
	 * Null means that there is no address to judge, and the resource is then kept.
	 */
	getResourceUrl(): string | null;
	toJSON(): unknown;
}

/** Where the pointer was and which keys were held, as in the DOM's mouse events. */
export interface MousePositionRecord {
	/**
	 * A bit mask of the buttons held at that moment, not the button that changed: 1 is the primary
	 * and 2 the secondary, so 3 means both. A click usually has 0, as the button is up again by
	 * then.
	 */
	readonly buttons: number;
	readonly clientX: number;
	readonly clientY: number;
	readonly ctrlKey: boolean;
	readonly metaKey: boolean;
	readonly pageX: number;
	readonly pageY: number;
	readonly screenX: number;
	readonly screenY: number;
}

export interface MouseEngineEventRecord extends ReaderViewEngineEventRecord, MousePositionRecord {
	readonly mediaResource: IEngineEventMediaResource | null;
	readonly readerDocumentEventState: ReaderDocumentEventState;
	/**
	 * Null is allowed, and toJSON passes it on as null.
	 */
	readonly target: EngineEventTarget | null;
	readonly userGenerated: boolean;
}

export type MouseEngineEventType = "click" | "dblclick";

export class MouseEngineEvent extends ReaderViewEngineEvent implements MousePositionRecord {
	readonly buttons: number;
	readonly clientX: number;
	readonly clientY: number;
	readonly ctrlKey: boolean;
	readonly metaKey: boolean;
	readonly pageX: number;
	readonly pageY: number;
	readonly screenX: number;
	readonly screenY: number;
	readonly mediaResource: IEngineEventMediaResource | null;
	readonly readerDocumentEventState: ReaderDocumentEventState;
	readonly target: EngineEventTarget | null;
	readonly userGenerated: boolean;

	/**
	 * Pointer names are accepted because PointerEngineEvent passes its type up through here. The
	 * DOM event is optional, since an event may have none that can be handed over.
	 */
	constructor(
		type: MouseEngineEventType | PointerEngineEventType,
		record: MouseEngineEventRecord,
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
		// Filtered here and not in toJSON, so listeners that read the property and hosts that read
		// the record get the same answer, for pointer events too.
		this.mediaResource = withoutScript(record.mediaResource);
		this.readerDocumentEventState = record.readerDocumentEventState;
		this.target = record.target;
		this.userGenerated = record.userGenerated;
	}

	/**
	 * A fraction of the window's width at the time of reading: clientX 200 in a window 800 wide
	 * gives 0.25. Keep the result if it must outlast a resize.
	 */
	get relativeClientX(): number {
		return this.clientX / getWindowSize().width;
	}

	get relativeClientY(): number {
		return this.clientY / getWindowSize().height;
	}

	/**
	 * The screen position covers the whole desktop while the divisor is one screen, so a pointer
	 * on another monitor can give less than 0 or more than 1.
	 */
	get relativeScreenX(): number {
		return this.screenX / screen.width;
	}

	get relativeScreenY(): number {
		return this.screenY / screen.height;
	}

	/**
	 * The relative positions go through their getters here, which fixes them in the record as they
	 * are at this call.
	 */
	override toJSON(): EngineEventData {
		return {
			...super.toJSON(),
			buttons: this.buttons,
			clientX: this.clientX,
			clientY: this.clientY,
			ctrlKey: this.ctrlKey,
			metaKey: this.metaKey,
			mediaResource: this.mediaResource?.toJSON() ?? null,
			objectType: EngineEventDataObjectType.MOUSE_ENGINE_EVENT,
			pageX: this.pageX,
			pageY: this.pageY,
			readerDocumentEventState: this.readerDocumentEventState,
			relativeClientX: this.relativeClientX,
			relativeClientY: this.relativeClientY,
			relativeScreenX: this.relativeScreenX,
			relativeScreenY: this.relativeScreenY,
			screenX: this.screenX,
			screenY: this.screenY,
			target: this.target && toEngineEventTargetData(this.target),
			userGenerated: this.userGenerated,
			willEmitDomEvent: this.willEmitDomEvent,
		};
	}
}

/** Which pointer an event belongs to; mouse input without pointer events has the id -1. */
export interface PointerRecord {
	readonly isPrimary: boolean;
	readonly pointerId: number;
	/** "mouse", "pen" or "touch". */
	readonly pointerType: string;
}

/**
 * Adds no members: it joins the two records, so that one object serves both this class and its
 * base constructor.
 */
export interface PointerEngineEventRecord extends MouseEngineEventRecord, PointerRecord {}

export type PointerEngineEventType = "pointerdown" | "pointermove" | "pointerup" | "pointercancel";

/**
 * An instanceof test for MouseEngineEvent matches these events as well, so code meant for clicks
 * alone has to look at the type.
 */
export class PointerEngineEvent extends MouseEngineEvent implements PointerRecord {
	readonly isPrimary: boolean;
	readonly pointerId: number;
	readonly pointerType: string;

	constructor(type: PointerEngineEventType, record: PointerEngineEventRecord, domEvent: Event | null = null) {
		super(type, record, domEvent);
		this.isPrimary = record.isPrimary;
		this.pointerId = record.pointerId;
		this.pointerType = record.pointerType;
	}

	override toJSON(): EngineEventData {
		// The inherited record arrives labelled as a mouse event, and the objectType below
		// replaces that label. With the spread placed last, hosts would receive pointer events
		// marked as mouse events.
		return {
			...super.toJSON(),
			isPrimary: this.isPrimary,
			pointerId: this.pointerId,
			pointerType: this.pointerType,
			objectType: EngineEventDataObjectType.POINTER_ENGINE_EVENT,
		};
	}
}

/**
 * Plain booleans instead of a question to the DOM event, so a frame of another origin can measure
 * them itself and pass them along.
 */
export interface KeyboardModifiers {
	readonly alt: boolean;
	readonly altGraph: boolean;
	readonly capsLock: boolean;
	readonly control: boolean;
	readonly meta: boolean;
	readonly numLock: boolean;
	readonly os: boolean;
	readonly scrollLock: boolean;
	readonly shift: boolean;
}

export interface KeyboardEngineEventRecord extends ReaderViewEngineEventRecord {
	readonly code: string;
	readonly isComposing: boolean;
	readonly key: string;
	readonly keyCode: number;
	readonly location: number;
	readonly modifiers: KeyboardModifiers;
	readonly readerDocumentEventState: ReaderDocumentEventState;
	readonly repeated: boolean;
	readonly target: EngineEventTarget | null;
	readonly userGenerated: boolean;
}

/**
 * The dispatcher compares against these two names literally, so a name added here is still dropped
 * there until that test is extended.
 */
export type KeyboardEngineEventType = "keydown" | "keyup";

export class KeyboardEngineEvent extends ReaderViewEngineEvent {
	readonly code: string;
	readonly isComposing: boolean;
	readonly key: string;
	readonly keyCode: number;
	readonly location: number;
	readonly modifiers: KeyboardModifiers;
	readonly readerDocumentEventState: ReaderDocumentEventState;
	readonly repeated: boolean;
	readonly target: EngineEventTarget | null;
	readonly userGenerated: boolean;

	constructor(
		type: KeyboardEngineEventType,
		record: KeyboardEngineEventRecord,
		domEvent: Event | null = null,
	) {
		// The dispatcher passes null here for a key pressed inside a frame and the DOM event only
		// for one of the reader page.
		super(type, record, domEvent);
		this.code = record.code;
		this.isComposing = record.isComposing;
		this.key = record.key;
		this.keyCode = record.keyCode;
		this.location = record.location;
		this.modifiers = record.modifiers;
		this.readerDocumentEventState = record.readerDocumentEventState;
		this.repeated = record.repeated;
		this.target = record.target;
		this.userGenerated = record.userGenerated;
	}

	/**
	 * The modifiers go in as the same object, not a copy, while the target is turned into its host
	 * record.
	 */
	override toJSON(): EngineEventData {
		return {
			...super.toJSON(),
			code: this.code,
			isComposing: this.isComposing,
			key: this.key,
			keyCode: this.keyCode,
			location: this.location,
			modifiers: this.modifiers,
			objectType: EngineEventDataObjectType.KEYBOARD_ENGINE_EVENT,
			readerDocumentEventState: this.readerDocumentEventState,
			repeated: this.repeated,
			target: this.target && toEngineEventTargetData(this.target),
			userGenerated: this.userGenerated,
			willEmitDomEvent: this.willEmitDomEvent,
		};
	}
}

/** A host may open what was clicked, so a book must not pass a script off as a picture. */
function withoutScript(resource: IEngineEventMediaResource | null): IEngineEventMediaResource | null {
	// Undefined when there is no resource at all; the next line then returns the null it was
	// given.
	const url = resource?.getResourceUrl();
	// The scheme decides, not the whole address: a "javascript:" address turns the resource into
	// null, while an "https:" one returns the same object unchanged. The click itself is still
	// reported, just without its resource.
	return url && urlScheme(url) === "javascript" ? null : resource;
}
