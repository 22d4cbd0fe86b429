/*
 * Receives the messages of a nested frame's document and hands them to the host of the document
 * around it. Mouse and pointer events have their coordinates converted first, and requests bring
 * the host's answer back to the frame. Changes of storage are also given to a callback, and
 * messages of unknown types are logged.
 */
import type { IPostMessageHandler } from "../../../containers/messaging/PostMessageChannel.ts";
import { Logger } from "../../../core/logging/Logger.ts";
import {
	type DocumentNotification,
	type DocumentRequest,
	IFrameMessageType,
	type MouseEventFields,
	type StorageChangedMessage,
} from "../scripted/iframeMessages.ts";
import type { HostChannel } from "./HostChannel.ts";

/** Where something happened in the frame's window. */
type FramePlace = Omit<MouseEventFields, "nodeData">;

type HandleStorageChange = (message: StorageChangedMessage) => void;

/** Passes on what the document of a frame has to say, marked with the frame's id. */
export class ChildIframeMessageForwarder implements IPostMessageHandler {
	readonly #iframe: Element;
	readonly #iframeId: string;
	readonly #host: HostChannel;
	readonly #onStorageChanged: HandleStorageChange;

	constructor(iframe: Element, iframeId: string, host: HostChannel, onStorageChanged: HandleStorageChange) {
		this.#iframe = iframe;
		this.#iframeId = iframeId;
		this.#host = host;
		this.#onStorageChanged = onStorageChanged;
	}

	handleNotification(notification: unknown): void {
		const message = notification as DocumentNotification;
		const iframeId = this.#iframeId;
		switch (message.type) {
			case IFrameMessageType.MOUSE_EVENT:
			case IFrameMessageType.POINTER_EVENT: {
				const engineEventDef = this.#toParentPlace(message.engineEventDef);
				// The id comes after the spread, so it replaces any that the message brings.
				this.#host.notify({ ...message, engineEventDef, iframeId } as typeof message);
				break;
			}
			case IFrameMessageType.KEYBOARD_EVENT:
			case IFrameMessageType.MEDIA_ELEMENT_EVENT:
			case IFrameMessageType.SELECTION_CHANGED:
			case IFrameMessageType.NAVIGATION_INTENT:
				this.#host.notify({ ...message, iframeId });
				break;
			case IFrameMessageType.STORAGE_CHANGED:
				this.#host.notify(message);
				// Telling the host isn't enough: the callback that ChildIframes supplies also
				// passes the change to the other frames, but not back to this one.
				this.#onStorageChanged(message);
				break;
			case IFrameMessageType.SYNC_MEDIA_ACTION:
				this.#host.notify(message);
				break;
			case IFrameMessageType.CONTENT_HEIGHT:
			case IFrameMessageType.DOCUMENT_CHANGED:
				// Neither concerns the document around the frame.
				break;
			default:
				Logger.logInfo(`Unhandled child iframe message type: ${(notification as { type: number }).type}`);
		}
	}

	async handleRequest(request: unknown): Promise<unknown> {
		const message = request as DocumentRequest;
		const iframeId = this.#iframeId;
		switch (message.type) {
			case IFrameMessageType.OPEN_STREAM:
			case IFrameMessageType.FETCH_RESOURCE_BLOB:
			case IFrameMessageType.FETCH_RESOURCE_METADATA:
			case IFrameMessageType.FETCH_RESOURCE_TEXT:
				return this.#host.request({ ...message, iframeId });
			case IFrameMessageType.FETCH_RESOURCE_BUFFER: {
				const answer = await this.#host.request({ ...message, type: message.type, iframeId });
				// The buffer is listed for transfer, which moves it to the frame instead of
				// copying it, so it can't be used here afterwards.
				return { message: answer, transfer: [answer.buffer] };
			}
			case IFrameMessageType.READ_STREAM: {
				const answer = await this.#host.request(message);
				// An answer may come without data; then the list stays empty, as null can't be
				// transferred.
				return { message: answer, transfer: answer.data ? [answer.data] : [] };
			}
			default: {
				const { type } = request as { type: number };
				Logger.logInfo(`Unhandled child iframe request type: ${type}`);
				// The method is async, so this rejects its promise instead of throwing at the
				// caller.
				throw `IFrameMessageType not implemented: ${type}`;
			}
		}
	}

	/** From the frame's window to this one's. */
	#toParentPlace<Fields extends FramePlace>(fields: Fields): Fields {
		const { left, top, width } = this.#iframe.getBoundingClientRect();
		// One scale serves both axes. A frame whose window is 600 wide but which is shown 300 wide
		// at left 50 has scale 0.5, so clientX 200 becomes 150; with the page scrolled right by
		// 100, pageX is 250.
		const scale = width / fields.windowInnerWidth;
		const clientX = scale * fields.clientX + left;
		const clientY = scale * fields.clientY + top;
		// The window size is replaced along with the coordinates, so that both describe the same
		// window.
		return {
			...fields,
			clientX,
			clientY,
			pageX: clientX + window.scrollX,
			pageY: clientY + window.scrollY,
			windowInnerHeight: window.innerHeight,
			windowInnerWidth: window.innerWidth,
		};
	}
}
