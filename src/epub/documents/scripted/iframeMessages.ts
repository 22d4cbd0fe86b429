import type { EventTargetXmlElementNodeData } from "../../../core/dom/EngineEventTargetNodeUtils.ts";
import type { IResourceMetadata } from "../../../core/io/resource.ts";
import type { VisibleContentRectType } from "../../../core/readingsystem/viewEnumerations.ts";
import type {
	PublicationMediaElementEngineEventType,
	PublicationMediaElementState,
} from "../../../engine/events/documentEvents.ts";
import type {
	KeyboardEngineEventType,
	KeyboardModifiers,
	MouseEngineEventType,
	MousePositionRecord,
	PointerEngineEventType,
	PointerRecord,
} from "../../../engine/events/inputEvents.ts";
import type { SerializedDomNode } from "../preparation/scripts/serializedDomNodes.ts";

/*
 * What the reader page and a document that runs its own scripts tell each other. The document's scripts can
 * post whatever they like, so the page reads their messages as unknown and checks each field. Only types may
 * be imported here: the script inside the documents uses this file too.
 */

/** The numbers are those of the messages on the wire. */
export const IFrameMessageType = {
	DOCUMENT_CHANGED: 1,
	SYNC_MEDIA_ACTION: 2,
	INIT: 3,
	INIT_DONE: 4,
	CONTENT_HEIGHT: 5,
	SHOWN: 7,
	OPEN_STREAM: 8,
	STREAM_OPENED: 9,
	/** The answer bears the same number. */
	FETCH_CONTENT_POSITION: 10,
	FETCH_RESOURCE_BUFFER: 11,
	RESOURCE_BUFFER: 12,
	FETCH_RESOURCE_BLOB: 13,
	RESOURCE_BLOB: 14,
	FETCH_VISIBLE_CONTENT_RECTS: 15,
	VISIBLE_CONTENT_RECTS: 16,
	READ_STREAM: 17,
	STREAM_CHUNK: 18,
	FETCH_OVERLAY_RECTS: 19,
	FETCH_RESOURCE_METADATA: 20,
	RESOURCE_METADATA: 21,
	FETCH_RESOURCE_TEXT: 22,
	RESOURCE_TEXT: 23,
	FOCUS: 24,
	FOCUS_DONE: 25,
	KEYBOARD_EVENT: 26,
	MEDIA_ELEMENT_EVENT: 27,
	SYNC_MEDIA_PLAYING: 28,
	SYNC_MEDIA_ACTIVE_ELEMENT: 29,
	MOUSE_EVENT: 30,
	OVERLAY_RECTS: 31,
	POINTER_EVENT: 32,
	STORAGE_CHANGED: 33,
	SELECTION_CHANGED: 34,
	READER_VIEW_PROPERTY: 35,
	NAVIGATION_INTENT: 36,
	AWAIT_PICTURES: 37,
	PICTURES_SHOWN: 38,
	TAP: 39,
} as const;

type Type = typeof IFrameMessageType;

interface Message<Name extends keyof Type> {
	type: Type[Name];
}

/** Messages that a nested document sends through its parent, which adds the frame's id. */
interface DocumentMessage<Name extends keyof Type> extends Message<Name> {
	iframeId?: string | undefined;
}

/** Child indexes from the body down to the container; null when the position lies outside the body. */
export type ContainerPath = readonly number[] | null;

// What the page asks of the document.

export interface InitMessage extends Message<"INIT"> {
	allowCopy: boolean;
	isMouseSwipeNavigationAllowed: boolean;
	allowRemoteResources: boolean;
	/** Address of the document without query and fragment. */
	baseUrl: string;
	/** A `SerializedDomNode` as JSON text, whose children the body receives. */
	body: string | null;
	childIframes: ChildIframeEntry[] | null;
	disableScripts: boolean;
	forceTouchEvents: boolean;
	hasIframes: boolean;
	includeContentLocationInPointerMoveEvents: boolean;
	/** For pictures with dark lines; null on light pages. */
	inkGround: string | null;
	/** Proves taps. Empty for documents in frames, whose messages pass through the scripts of another one. */
	inputKey: string;
	layoutStyle: "scrolling" | "paginated";
	mediaOverlayActiveElementClass: string;
	mediaOverlayAncestorElementClass: string;
	mediaOverlayPlaybackActiveClass: string;
	needsReflowableLayoutFixes: boolean;
	preventDefaultContextMenuOnMediaElements: boolean;
	preventDefaultContextMenu: boolean;
	preventDragAndDropActions: boolean;
	/** JSON text of the stored items. */
	publicationLocalStorage: string;
	publicationStorageSizeLimit: number;
	resourceProviderBaseUrl?: string | undefined;
	/** How much the page enlarges the document. */
	scaleFactor: number;
	scriptedContentDocumentEventHandlersEnabled: boolean;
	scripts: SerializedDomNode[];
	styleDefs: SerializedDomNode[];
	textToAppendOnCopy: string;
	textToPrependOnCopy: string;
	transitionStylesheet: string | null;
}

/** A document of the book that a frame inside the scripted document shows. */
export interface ChildIframeEntry {
	baseUrl: string;
	iframeId: string;
	mediaType: string;
	scripts: SerializedDomNode[];
	styleDefs: SerializedDomNode[];
	transitionStylesheet: string | null;
	/** The document's text, with a runtime of its own in it. */
	xml: string;
}

export interface FetchContentPositionMessage extends Message<"FETCH_CONTENT_POSITION"> {
	y: number;
	chooseLocationAfterElement: boolean;
	findShallowestContentLocation: boolean;
}

export interface ContentPositionMessage extends Message<"FETCH_CONTENT_POSITION"> {
	containerPath: readonly number[];
	offset: number;
}

export interface FetchVisibleContentRectsMessage extends Message<"FETCH_VISIBLE_CONTENT_RECTS"> {
	startContainerPath: readonly number[];
	startOffset: number;
	/** Without an end the range is that one point. */
	endContainerPath?: ContainerPath | undefined;
	endOffset?: number | undefined;
	includeNodeData: boolean;
}

/** No screen shows as many lines and pictures. */
export const maxContentRects = 20_000;

export interface SerializedContentRect {
	startContainerPath: readonly number[];
	startOffset: number;
	endContainerPath: readonly number[];
	endOffset: number;
	nodeData: EventTargetXmlElementNodeData | null;
	/** In the coordinates of the document's own window. */
	rect: { x: number; y: number; width: number; height: number };
	type: VisibleContentRectType;
}

export interface VisibleContentRectsMessage extends Message<"VISIBLE_CONTENT_RECTS"> {
	rects: SerializedContentRect[];
}

export interface FetchOverlayRectsMessage extends Message<"FETCH_OVERLAY_RECTS"> {
	startContainerPath: readonly number[];
	startOffset: number;
	/** Null for a single point. */
	endContainerPath: ContainerPath;
	endContainerOffset: number | null;
}

export interface SerializedOverlayRect {
	top: number;
	left: number;
	bottom: number;
	right: number;
	width: number;
	height: number;
}

export interface OverlayRectsMessage extends Message<"OVERLAY_RECTS"> {
	data: SerializedOverlayRect[];
}

export interface FocusMessage extends Message<"FOCUS"> {
	containerPath: readonly number[];
	offset: number;
	focusNearContentLocation: boolean;
	focusOnPageContainer: boolean;
	focusOnPageBodyElement: boolean;
}

export type PageRequest =
	| InitMessage
	| FetchContentPositionMessage
	| FetchVisibleContentRectsMessage
	| FetchOverlayRectsMessage
	| FocusMessage
	| Message<"AWAIT_PICTURES">;

export type DocumentAnswer =
	| Message<"INIT_DONE">
	| ContentPositionMessage
	| VisibleContentRectsMessage
	| OverlayRectsMessage
	| Message<"FOCUS_DONE">
	| Message<"PICTURES_SHOWN">;

// What the page tells the document.

export interface SyncMediaPlayingMessage extends Message<"SYNC_MEDIA_PLAYING"> {
	playing: boolean;
}

export interface SyncMediaActiveElementMessage extends Message<"SYNC_MEDIA_ACTIVE_ELEMENT"> {
	elemId: string | null;
}

/** Goes both ways. Without a key all items go, without a value that item goes. */
export interface StorageChangedMessage extends Message<"STORAGE_CHANGED"> {
	key: string | null;
	value: string | null;
}

export interface ReaderViewPropertyMessage extends Message<"READER_VIEW_PROPERTY"> {
	key: string;
	value: unknown;
}

export type PageNotification =
	| Message<"SHOWN">
	| SyncMediaPlayingMessage
	| SyncMediaActiveElementMessage
	| StorageChangedMessage
	| ReaderViewPropertyMessage;

export type SendPageNotification = (message: PageNotification) => void;

// What the document asks of the page.

export interface OpenStreamMessage extends DocumentMessage<"OPEN_STREAM"> {
	/** Relative to the document. */
	path: string;
}

export interface StreamOpenedMessage extends Message<"STREAM_OPENED"> {
	metadata: IResourceMetadata;
	streamId: number;
}

export interface ReadStreamMessage extends Message<"READ_STREAM"> {
	streamId: number;
}

export interface StreamChunkMessage extends Message<"STREAM_CHUNK"> {
	done: boolean;
	data: ArrayBuffer | null;
}

export interface FetchResourceMessage
	extends DocumentMessage<
		"FETCH_RESOURCE_BUFFER" | "FETCH_RESOURCE_BLOB" | "FETCH_RESOURCE_METADATA" | "FETCH_RESOURCE_TEXT"
	> {
	src: string;
	/** What the resource has to be, such as "image/*" or "text/css". */
	mediaCategoryOrType?: string | undefined;
}

export interface ResourceBufferMessage extends Message<"RESOURCE_BUFFER"> {
	buffer: ArrayBuffer;
	metadata: IResourceMetadata;
}

export interface ResourceBlobMessage extends Message<"RESOURCE_BLOB"> {
	blob: Blob;
}

export interface ResourceMetadataMessage extends Message<"RESOURCE_METADATA"> {
	/** Empty when unknown. */
	mediaType: string;
	/** 0 when unknown. */
	size: number;
}

export interface ResourceTextMessage extends Message<"RESOURCE_TEXT"> {
	data: string;
}

export type DocumentRequest = OpenStreamMessage | ReadStreamMessage | FetchResourceMessage;

export type PageAnswer =
	| StreamOpenedMessage
	| StreamChunkMessage
	| ResourceBufferMessage
	| ResourceBlobMessage
	| ResourceMetadataMessage
	| ResourceTextMessage;

// What the document tells the page.

export interface SyncMediaActionMessage extends Message<"SYNC_MEDIA_ACTION"> {
	action: "start" | "stop" | "startstop";
}

export interface ContentHeightMessage extends Message<"CONTENT_HEIGHT"> {
	/** Of the content in CSS pixels of the document, also where the frame is higher. */
	height: number;
}

/** Where in the document an event was aimed. */
export interface EventPosition {
	containerPath: ContainerPath;
	/** -1 without a path. */
	nodeOffset: number;
	nodeData: EventTargetXmlElementNodeData | null;
}

interface EventState {
	defaultPrevented: boolean;
	isTrusted: boolean;
	/** A script of the document handled the event. */
	processedByDocument: boolean;
}

export interface KeyboardEventFields extends EventPosition, EventState {
	code: string;
	isComposing: boolean;
	key: string;
	keyCode: number;
	location: number;
	modifiers: KeyboardModifiers;
	repeat: boolean;
}

export interface KeyboardEventMessage extends DocumentMessage<"KEYBOARD_EVENT"> {
	engineEventType: KeyboardEngineEventType;
	engineEventDef: KeyboardEventFields;
}

export interface MouseEventFields extends EventPosition, EventState, MousePositionRecord {
	/** Empty when no link was hit, or one that runs a script of the document. */
	href: string;
	windowInnerHeight: number;
	windowInnerWidth: number;
}

export interface MouseEventMessage extends DocumentMessage<"MOUSE_EVENT"> {
	engineEventType: MouseEngineEventType;
	engineEventDef: MouseEventFields;
}

export interface PointerEventFields extends Omit<MouseEventFields, "nodeData">, PointerRecord {
	/** Left out while it is the same as in the document's last pointer event: it takes longest to send. */
	nodeData?: EventTargetXmlElementNodeData | null | undefined;
}

export interface PointerEventMessage extends DocumentMessage<"POINTER_EVENT"> {
	engineEventType: PointerEngineEventType;
	engineEventDef: PointerEventFields;
}

export interface MediaElementEventMessage
	extends DocumentMessage<"MEDIA_ELEMENT_EVENT">,
		EventPosition,
		PublicationMediaElementState {
	engineEventType: PublicationMediaElementEngineEventType;
	/** Tells the media elements of one document apart. */
	instanceId: number;
}

export interface SelectionChangedMessage extends DocumentMessage<"SELECTION_CHANGED"> {
	/** Null when nothing is selected any more. */
	startContainerPath: ContainerPath;
	startOffset: number;
	/** Null for a caret. */
	endContainerPath: ContainerPath;
	endOffset: number;
	selectionText: string | null;
}

export interface NavigationIntentMessage extends DocumentMessage<"NAVIGATION_INTENT"> {
	href: string;
}

/** The reader did something himself, for which an outside link may be opened. */
export interface TapMessage extends Message<"TAP"> {
	inputKey: string;
	isClick: boolean;
}

export type DocumentNotification =
	| Message<"DOCUMENT_CHANGED">
	| SyncMediaActionMessage
	| ContentHeightMessage
	| KeyboardEventMessage
	| MediaElementEventMessage
	| MouseEventMessage
	| PointerEventMessage
	| StorageChangedMessage
	| SelectionChangedMessage
	| NavigationIntentMessage
	| TapMessage;
