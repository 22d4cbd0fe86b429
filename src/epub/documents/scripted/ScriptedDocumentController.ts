import type { IPostMessageHandler } from "../../../containers/messaging/PostMessageChannel.ts";
import { Random } from "../../../core/digest/Random.ts";
import { Logger } from "../../../core/logging/Logger.ts";
import type {
	IRenderableDocumentContext,
	ReaderViewProperties,
	ReaderViewPropertyListener,
	ReaderViewPropertyName,
} from "../../../engine/view/renderableTypes.ts";
import type { IEpubLocatorContext } from "../../contracts.ts";
import type { EpubPublicationStorage, StorageChange } from "../EpubPublicationStorage.ts";
import { exceedsStorage } from "../exceedsStorage.ts";
import type { IProcessedDocument } from "../preparation/IProcessedDocument.ts";
import { followContentHeight } from "../view/iframeHeight.ts";
import { IFrameMessageType, type SendPageNotification } from "./iframeMessages.ts";
import { type MessageFields, readFields, readNumber } from "./messageFields.ts";
import { PacedReport } from "./PacedReport.ts";
import { ScriptedDocumentEvents } from "./ScriptedDocumentEvents.ts";
import { ScriptedDocumentResources } from "./ScriptedDocumentResources.ts";

export interface ScriptedDocumentParts {
	readonly iframe: HTMLIFrameElement;
	readonly processedDocument: IProcessedDocument;
	/** The documents in its frames. */
	readonly children: readonly IProcessedDocument[];
	readonly locatorContext: IEpubLocatorContext;
	readonly storage: EpubPublicationStorage;
	/** Whether the iframe is as high as its document instead of one page. */
	readonly isAsHighAsContent: boolean;
}

/** About a frame. Each new height costs a layout. */
const heightIntervalMs = 16;

const forwardedProperties = [
	"contentSelectionEnabled",
	"contentDocumentEventHandlersEnabled",
	"clearContentSelection",
] as const;

/** Answers one loaded document and passes on to it what it needs to know. */
export class ScriptedDocumentController implements IPostMessageHandler, ReaderViewPropertyListener {
	readonly logsFailures = true;
	/** Known to the reader's own script in the document, and to none of the book's. */
	readonly inputKey = Random.getRandomHexString(16);
	readonly #parts: ScriptedDocumentParts;
	readonly #context: IRenderableDocumentContext;
	readonly #events: ScriptedDocumentEvents;
	readonly #resources: ScriptedDocumentResources;
	readonly #onStorageChange = ({ key, value }: StorageChange) => this.#forwardStorageChange(key, value);
	#send: SendPageNotification | null = null;
	/** The document knows what it stores itself. */
	#isStoring = false;
	#isContentChanged = false;
	readonly #heights: PacedReport<number>;
	readonly #selections: PacedReport<MessageFields>;
	#isSelected = false;
	#isDestroyed = false;

	constructor(parts: ScriptedDocumentParts) {
		const { iframe, processedDocument, locatorContext, storage } = parts;
		const getSource = (message: MessageFields) => this.#getSource(message);
		this.#parts = parts;
		this.#context = processedDocument.getContext();
		this.#events = new ScriptedDocumentEvents(iframe, processedDocument, locatorContext, getSource);
		this.#resources = new ScriptedDocumentResources(processedDocument, getSource);
		this.#heights = new PacedReport(
			(height) => followContentHeight(iframe, processedDocument, height, parts.isAsHighAsContent),
			heightIntervalMs,
		);
		this.#selections = new PacedReport((message) => {
			this.#isSelected = hasSelection(message);
			this.#events.reportSelection(message, this);
		});
		storage.addChangeListener(this.#onStorageChange);
	}

	/** From now on the document hears of changes. It has the rest from its first message. */
	setConnection(send: SendPageNotification): void {
		if (!this.#isDestroyed) {
			this.#send = send;
		}
	}

	/** Once the document can do something about them. */
	forwardProperties(): void {
		if (this.#isDestroyed) {
			return;
		}
		for (const name of forwardedProperties) {
			// The third is no state but a wish of the moment.
			if (name !== "clearContentSelection") {
				this.onReaderViewPropertyChanged(name, this.#context.getReaderViewProperty(name));
			}
			this.#context.addReaderViewPropertyChangedListener(name, this);
		}
	}

	/** Its scripts put something into its body or took something out: positions no longer lead to the source. */
	isContentChanged(): boolean {
		return this.#isContentChanged;
	}

	onReaderViewPropertyChanged<Name extends ReaderViewPropertyName>(
		name: Name,
		value: ReaderViewProperties[Name],
	): void {
		this.#send?.({ type: IFrameMessageType.READER_VIEW_PROPERTY, key: name, value });
	}

	handleRequest(message: unknown): Promise<unknown> {
		return this.#resources.handleRequest(readFields(message));
	}

	handleNotification(notification: unknown): void {
		const message = readFields(notification);
		if (this.#isDestroyed) {
			return;
		}
		switch (message.type) {
			case IFrameMessageType.DOCUMENT_CHANGED:
				this.#isContentChanged = true;
				break;
			case IFrameMessageType.SYNC_MEDIA_ACTION:
				this.#controlPlayer(message.action);
				break;
			case IFrameMessageType.CONTENT_HEIGHT:
				this.#heights.tell(readNumber(message.height));
				break;
			case IFrameMessageType.TAP:
				if (message.inputKey === this.inputKey) {
					this.#events.noteTap(message.isClick === true);
				}
				break;
			case IFrameMessageType.KEYBOARD_EVENT:
			case IFrameMessageType.MOUSE_EVENT:
			case IFrameMessageType.POINTER_EVENT:
				this.#events.emitInput(message);
				break;
			case IFrameMessageType.MEDIA_ELEMENT_EVENT:
				this.#events.emitMediaElement(message);
				break;
			case IFrameMessageType.STORAGE_CHANGED:
				this.#store(message);
				break;
			case IFrameMessageType.SELECTION_CHANGED:
				if (message.iframeId === undefined) {
					this.#receiveSelection(message);
				}
				break;
			case IFrameMessageType.NAVIGATION_INTENT:
				this.#events.followLink(message);
				break;
		}
	}

	/** Tells the engine that the document's players are gone. */
	destroy(): void {
		if (this.#isDestroyed) {
			return;
		}
		this.#isDestroyed = true;
		this.#send = null;
		this.#heights.destroy();
		this.#selections.destroy();
		this.#resources.destroy();
		this.#parts.storage.removeChangeListener(this.#onStorageChange);
		for (const name of forwardedProperties) {
			this.#context.removeReaderViewPropertyChangedListener(name, this);
		}
		this.#events.destroy();
	}

	/** The document that a message comes from: a frame inside may show another one of the book. */
	#getSource({ iframeId }: MessageFields): IProcessedDocument {
		const { children, processedDocument } = this.#parts;
		return (
			(iframeId !== undefined && children.find((child) => child.getIframeId() === iframeId)) ||
			processedDocument
		);
	}

	/** Menus for a selection must go when it does. */
	#receiveSelection(message: MessageFields): void {
		if (this.#isSelected && !hasSelection(message)) {
			this.#selections.tellAtOnce(message);
		} else {
			this.#selections.tell(message);
		}
	}

	#controlPlayer(action: unknown): void {
		const player = this.#context.getReaderView().getSyncMediaPlayer();
		if (!player) {
			return;
		}
		const isPlaying = player.isPlaying();
		if (action === "stop" || (action === "startstop" && isPlaying)) {
			player.pause();
		} else if (action === "start" || action === "startstop") {
			player.play();
		}
	}

	#store(message: MessageFields): void {
		this.#isStoring = true;
		try {
			applyStorageChange(this.#parts.storage, message);
		} finally {
			this.#isStoring = false;
		}
	}

	#forwardStorageChange(key: string | null, value: string | null): void {
		if (!this.#isStoring) {
			this.#send?.({ type: IFrameMessageType.STORAGE_CHANGED, key, value });
		}
	}
}

function hasSelection({ startContainerPath }: MessageFields): boolean {
	return Array.isArray(startContainerPath);
}

/** Documents respect the limit themselves, unless one of their scripts posts in their name. */
function applyStorageChange(storage: EpubPublicationStorage, { key, value }: MessageFields): void {
	if (key === null) {
		storage.clear();
	} else if (typeof key === "string" && value === null) {
		storage.removeItem(key);
	} else if (typeof key === "string" && typeof value === "string") {
		if (exceedsStorage(key, value, storage.getStorageSize(), storage.getStorageSizeLimit())) {
			Logger.logWarning(`No room in the publication's storage for "${key.slice(0, 100)}"`);
		} else {
			storage.setItem(key, value);
		}
	}
}
