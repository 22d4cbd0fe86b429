/*
 * Rebuilds key, mouse, pointer, selection, media and link events of the engine from messages that
 * a framed document posts. Scripts of the book can post such messages too, so values pass through
 * the readers of `messageFields` or are compared strictly with true. Input is also noted in
 * `OutsideLinks`, which later decides whether a link may lead out of the book. Links from clicks
 * and from scripts meet in `#emitNavigationIntent`, where that decision is asked for. A message
 * with an `iframeId` can come from a nested document: its links resolve against that document's
 * address, but its events are emitted in the context of the outer one.
 */
import type { EventTargetXmlElementNodeData } from "../../../core/dom/EngineEventTargetNodeUtils.ts";
import { Logger } from "../../../core/logging/Logger.ts";
import {
	EngineEventTargetFrameworkComponent,
	ReaderDocumentEventState,
} from "../../../core/readingsystem/engineEventEnumerations.ts";
import { URLUtils } from "../../../core/url/URLUtils.ts";
import type { IContentLocation } from "../../../engine/contracts/content.ts";
import { SelectionChangedEngineEvent } from "../../../engine/events/documentEvents.ts";
import type { EngineEventTarget } from "../../../engine/events/EngineEventTarget.ts";
import {
	type IEngineEventMediaResource,
	MouseEngineEvent,
	type MouseEngineEventRecord,
	PointerEngineEvent,
} from "../../../engine/events/inputEvents.ts";
import { emitEngineEvent } from "../../../engine/input/frameContent.ts";
import { createFrameMouseEventRecord, type FramePlacement } from "../../../engine/input/frameEventRecord.ts";
import type { ReaderViewPropertyListener } from "../../../engine/view/renderableTypes.ts";
import type { IEpubLocatorContext } from "../../contracts.ts";
import { DocumentEngineEvents } from "../behaviours/DocumentEngineEvents.ts";
import { createMediaResource } from "../behaviours/MediaResource.ts";
import { emitNavigationIntent } from "../behaviours/navigationIntent.ts";
import type { IProcessedDocument } from "../preparation/IProcessedDocument.ts";
import { IFrameMessageType } from "./iframeMessages.ts";
import {
	type MessageFields,
	readFields,
	readNodeData,
	readNumber,
	readPosition,
	readText,
} from "./messageFields.ts";
import { OutsideLinks } from "./OutsideLinks.ts";
import { ScriptedMediaElements } from "./ScriptedMediaElements.ts";

/** No reader follows links faster, but a script can ask for thousands in a moment, and the host hears of each. */
const linkIntervalMs = 50;

/** Turns what a scripted document tells of the reader's input into events of the engine. */
export class ScriptedDocumentEvents {
	readonly #iframe: HTMLIFrameElement;
	readonly #events: DocumentEngineEvents;
	readonly #getSource: (message: MessageFields) => IProcessedDocument;
	readonly #mediaElements: ScriptedMediaElements;
	readonly #outsideLinks = new OutsideLinks();
	/**
	 * Minus infinity lets the first link pass the interval test, whenever it comes.
	 */
	#lastLinkInside = Number.NEGATIVE_INFINITY;
	/** What the last pointer event of each document was aimed at. */
	readonly #pointerNodeData = new Map<IProcessedDocument, unknown>();

	/** Messages may come from a document inside the document, which `getSource` finds. */
	constructor(
		iframe: HTMLIFrameElement,
		document: IProcessedDocument,
		locatorContext: IEpubLocatorContext,
		getSource: (message: MessageFields) => IProcessedDocument,
	) {
		this.#iframe = iframe;
		this.#events = new DocumentEngineEvents(document, locatorContext);
		this.#getSource = getSource;
		this.#mediaElements = new ScriptedMediaElements(document.getContext().getEngineEventDispatcher());
	}

	/** The reader did something in the document, and no script of the book. */
	noteTap(isClick: boolean): void {
		this.#outsideLinks.noteTap(isClick);
	}

	emitInput(message: MessageFields): void {
		switch (message.type) {
			case IFrameMessageType.KEYBOARD_EVENT:
				this.#emitKey(message);
				break;
			case IFrameMessageType.MOUSE_EVENT:
				this.#emitClick(message);
				break;
			case IFrameMessageType.POINTER_EVENT:
				this.#emitPointer(message);
				break;
		}
	}

	#emitKey(message: MessageFields): void {
		const fields = readFields(message.engineEventDef);
		this.#outsideLinks.noteToldInput(fields.isTrusted);
		const type = readText(message.engineEventType);
		// An event made by a constructor has `isTrusted` false, and this one is given no
		// modifiers. Both therefore travel beside it as arguments of their own.
		const event = new KeyboardEvent(type, {
			code: readText(fields.code),
			isComposing: fields.isComposing === true,
			key: readText(fields.key),
			keyCode: readNumber(fields.keyCode),
			location: readNumber(fields.location),
			repeat: fields.repeat === true,
		});
		const modifiers = readFields(fields.modifiers);
		this.#events.context
			.getEngineEventDispatcher()
			.dispatchKeyboardEvent(
				event,
				this.#createTarget(message, fields),
				readEventState(fields),
				fields.isTrusted === true,
				{
					alt: modifiers.alt === true,
					altGraph: modifiers.altGraph === true,
					capsLock: modifiers.capsLock === true,
					control: modifiers.control === true,
					meta: modifiers.meta === true,
					numLock: modifiers.numLock === true,
					os: modifiers.os === true,
					scrollLock: modifiers.scrollLock === true,
					shift: modifiers.shift === true,
				},
			);
	}

	#emitClick(message: MessageFields): void {
		const type = message.engineEventType;
		if (type !== "click" && type !== "dblclick") {
			return;
		}
		const fields = readFields(message.engineEventDef);
		// Must come before the link is looked at below: `mayFollow` asks for recent input, and
		// this click may be the one that permits its own link.
		this.#outsideLinks.noteToldInput(fields.isTrusted);
		const mediaResource = this.#createMediaResource(message, fields.nodeData);
		const event = new MouseEngineEvent(type, this.#createMouseRecord(message, fields, mediaResource));
		// For a click on a link the engine hears of the click first, and then of the intent that
		// names this click as its related event.
		emitEngineEvent(event, this.#events.context);
		const href = readText(fields.href);
		// While the handlers are disabled the click itself is still emitted, but its link leads
		// nowhere.
		if (href && this.#events.context.getReaderViewProperty("contentDocumentEventHandlersEnabled")) {
			this.#emitNavigationIntent(message, href, event);
		}
	}

	#emitPointer(message: MessageFields): void {
		const type = message.engineEventType;
		if (
			type !== "pointerdown" &&
			type !== "pointermove" &&
			type !== "pointerup" &&
			type !== "pointercancel"
		) {
			return;
		}
		const received = readFields(message.engineEventDef);
		// Only the release counts as input for outside links. If moves counted, a pointer that
		// merely crosses the page would keep renewing the time in which a link may open.
		if (type === "pointerup") {
			this.#outsideLinks.noteToldInput(received.isTrusted);
		}
		const source = this.#getSource(message);
		// Node data that is left out means the same target as in the last pointer event of this
		// document. If `pointerdown` brings data and three moves bring none, all four events share
		// the first data. The default replaces only undefined: an explicit null is kept and
		// becomes the remembered value. The map is keyed by source, so that a nested document
		// doesn't inherit the target of the outer one.
		const { nodeData = this.#pointerNodeData.get(source) } = received;
		this.#pointerNodeData.set(source, nodeData);
		const fields: MessageFields = { ...received, nodeData };
		emitEngineEvent(
			new PointerEngineEvent(type, {
				...this.#createMouseRecord(message, fields, null),
				isPrimary: fields.isPrimary === true,
				pointerId: readNumber(fields.pointerId),
				pointerType: readText(fields.pointerType),
			}),
			this.#events.context,
		);
	}

	/** The source hears nothing of its own selection. */
	reportSelection(message: MessageFields, source: ReaderViewPropertyListener): void {
		const { context, locatorContext, processedDocument } = this.#events;
		const start = readPosition(message.startContainerPath, message.startOffset);
		const end = readPosition(message.endContainerPath, message.endOffset);
		// Without a start position null is passed on in place of an event, which is how a vanished
		// selection is told. A start without an end gives an event whose `isRange` is false.
		context.onSelectionChanged(
			start &&
				new SelectionChangedEngineEvent({
					contentLocation: locatorContext.createContentLocationFromPreparedDom(start, end, processedDocument),
					isRange: end !== null,
					readerView: context.getReaderView(),
					selectionText: readText(message.selectionText),
				}),
			source,
		);
	}

	/** A script wants to open an address. */
	followLink(message: MessageFields): void {
		const href = readText(message.href);
		// This only tests whether the address can be resolved. The `href` goes on as it was
		// written and is resolved again against the same base. No click belongs to it, hence the
		// null.
		if (URLUtils.resolveOrNull(href, this.#getSource(message).getContentUrl())) {
			this.#emitNavigationIntent(message, href, null);
		} else {
			Logger.logWarning("Bad url in navigation intent", href);
		}
	}

	/** News of an audio or video element. */
	emitMediaElement(message: MessageFields): void {
		const resource = this.#createMediaResource(message, message.nodeData);
		if (resource) {
			// News of media carry position and node data in the message itself and not in
			// `engineEventDef`, so the message serves as both arguments.
			this.#mediaElements.handleNews({ message, resource, target: this.#createTarget(message, message) });
		}
	}

	destroy(): void {
		this.#mediaElements.destroy();
	}

	/** The fields tell where in the document the event was aimed. */
	#createTarget(message: MessageFields, fields: MessageFields): EngineEventTarget {
		const { processedDocument } = this.#events;
		return new ScriptedEventTarget(
			this.#createLocation(message, fields),
			processedDocument.getMediaType(),
			fields.nodeData,
		);
	}

	/** Positions inside a nested document mean nothing here. */
	#createLocation(message: MessageFields, fields: MessageFields): IContentLocation {
		const { locatorContext, processedDocument } = this.#events;
		// A path from a nested document would be looked up in the outer document's tree and hit an
		// unrelated node. Such events, and those without a readable position, get the location of
		// the outer document as a whole.
		const position =
			message.iframeId === undefined ? readPosition(fields.containerPath, fields.nodeOffset) : null;
		return position
			? locatorContext.createContentLocationFromPreparedDom(position, null, processedDocument)
			: processedDocument.getReaderDocument().getContentLocation();
	}

	#createMouseRecord(
		message: MessageFields,
		fields: MessageFields,
		mediaResource: IEngineEventMediaResource | null,
	): MouseEngineEventRecord {
		const position = {
			buttons: readNumber(fields.buttons),
			clientX: readNumber(fields.clientX),
			clientY: readNumber(fields.clientY),
			ctrlKey: fields.ctrlKey === true,
			metaKey: fields.metaKey === true,
			pageX: readNumber(fields.pageX),
			pageY: readNumber(fields.pageY),
			screenX: readNumber(fields.screenX),
			screenY: readNumber(fields.screenY),
			defaultPrevented: fields.defaultPrevented === true,
			isTrusted: fields.isTrusted === true,
		};
		const record = createFrameMouseEventRecord(position, {
			placement: getPlacement(this.#iframe),
			readerView: this.#events.context.getReaderView(),
			target: this.#createTarget(message, fields),
			mediaResource,
		});
		// Comes after the spread, so that the state reported by the document replaces any that the
		// record already has.
		return { ...record, readerDocumentEventState: readEventState(fields) };
	}

	#createMediaResource(message: MessageFields, nodeData: unknown): IEngineEventMediaResource | null {
		const element = readNodeData(nodeData);
		if (!element) {
			return null;
		}
		// Attributes are found by local name, whatever their prefix, and the first match counts. A
		// missing one gives null, as `getAttribute` does.
		const readAttribute = (name: string) =>
			element.attributes.find(({ localName }) => localName === name)?.value ?? null;
		return createMediaResource(element.nodeName, readAttribute, this.#getSource(message));
	}

	#emitNavigationIntent(message: MessageFields, href: string, relatedEvent: MouseEngineEvent | null): void {
		const source = this.#getSource(message);
		const base = source.getContentUrl();
		const url = URLUtils.resolveOrNull(href, base);
		// Apps open whatever is no chapter outside, the book's other files included.
		const publication = source.getReaderDocument().getReaderPublication().getSourcePublication();
		// An address that can't be resolved makes this null, so it is treated like a link inside
		// the book and is only paced.
		const isOutside = url && !publication.getContentDocumentByUrl(url);
		// The order matters: `mayFollow` uses up the reader's tap when it agrees, so a frame that
		// is off screen must be turned away before it is asked.
		if (isOutside ? isOnScreen(this.#iframe) && this.#outsideLinks.mayFollow() : this.#mayFollowInside()) {
			emitNavigationIntent(href, relatedEvent, this.#events, base);
		}
	}

	/**
	 * A refused link doesn't move the time on, so a steady stream is thinned out and not blocked
	 * altogether. Of links at 0, 30 and 60 ms the first and the third pass, since 60 is measured
	 * from 0.
	 */
	#mayFollowInside(): boolean {
		const now = performance.now();
		if (now - this.#lastLinkInside < linkIntervalMs) {
			return false;
		}
		this.#lastLinkInside = now;
		return true;
	}
}

/** The next chapters wait outside, and the reader's tap isn't for them. */
function isOnScreen(element: Element): boolean {
	const { bottom, left, right, top } = element.getBoundingClientRect();
	// Touching the edge isn't enough. In a window 800 pixels wide, a frame whose left side is at
	// 800 is off screen, while one at 799 still shows a column of pixels if it also overlaps
	// vertically.
	return right > 0 && bottom > 0 && left < window.innerWidth && top < window.innerHeight;
}

/** Reads the copied ancestors only when somebody wants them: a pointer may move a hundred times a second. */
class ScriptedEventTarget implements EngineEventTarget {
	readonly frameworkComponent = EngineEventTargetFrameworkComponent.READER_DOCUMENT;
	readonly contentLocation: IContentLocation;
	readonly mediaType: string;
	/**
	 * Kept just as it came from the document, and checked only by the getter.
	 */
	readonly #nodeData: unknown;

	constructor(contentLocation: IContentLocation, mediaType: string, nodeData: unknown) {
		this.contentLocation = contentLocation;
		this.mediaType = mediaType;
		this.#nodeData = nodeData;
	}

	/**
	 * Reads the data anew at each access and keeps no result, so whoever needs it repeatedly does
	 * well to hold on to the answer.
	 */
	get nodeData(): EventTargetXmlElementNodeData | null {
		return readNodeData(this.#nodeData);
	}
}

function readEventState({ defaultPrevented, processedByDocument }: MessageFields): ReaderDocumentEventState {
	// A prevented default outranks the other flag when both are set. Anything but a strict true
	// counts as unset.
	if (defaultPrevented === true) {
		return ReaderDocumentEventState.DEFAULT_PREVENTED;
	}
	return processedByDocument === true
		? ReaderDocumentEventState.PROCESSED
		: ReaderDocumentEventState.NOT_PROCESSED;
}

/** Read at each event: the reader may have zoomed and panned since the last one. */
function getPlacement(iframe: HTMLIFrameElement): FramePlacement {
	const { left, top, width } = iframe.getBoundingClientRect();
	// The rectangle includes CSS transforms and `offsetWidth` doesn't, so their quotient is the
	// zoom: 1200 pixels on screen for a layout width of 800 give 1.5. A frame without width, such
	// as a hidden one, gets 1 instead of a division by zero.
	return { left, top, scale: iframe.offsetWidth > 0 ? width / iframe.offsetWidth : 1 };
}
