import { LumestraErrorType } from "../../../core/errors/LumestraError.ts";
import { EpubFormatAdapterError, EpubFormatAdapterErrorType } from "../EpubFormatAdapterError.ts";
import type { ChildIframeEntry, InitMessage, PageNotification, PageRequest } from "./iframeMessages.ts";
import { PatientWindowChannel } from "./PatientWindowChannel.ts";
import { ScriptedDocumentController, type ScriptedDocumentParts } from "./ScriptedDocumentController.ts";

const channelNamespace = "lumestra.readingsystem.formatadapter.epub";
const channelTimeout = 30_000;

/** What the document is told first. */
export interface ScriptedDocumentStart {
	/** Null for a document without frames. */
	childIframes: Promise<ChildIframeEntry[]> | null;
	createInitMessage(childIframes: ChildIframeEntry[] | null, inputKey: string): InitMessage;
}

/** The conversation with a document from its load to its removal. The next load begins another one. */
export class ScriptedDocumentConnection {
	readonly #controller: ScriptedDocumentController;
	readonly #channel: PatientWindowChannel;
	readonly #started: Promise<void>;
	#isStarted = false;
	#isDestroyed = false;

	constructor(parts: ScriptedDocumentParts, start: ScriptedDocumentStart) {
		const { iframe } = parts;
		const ownWindow = iframe.ownerDocument.defaultView;
		// Taken once: after the iframe's removal it has none, nor has a message that a script made up a source.
		const frameWindow = iframe.contentWindow;
		if (!ownWindow || !frameWindow) {
			throw new EpubFormatAdapterError(LumestraErrorType.ABORTED);
		}
		this.#controller = new ScriptedDocumentController(parts);
		// No target can name the origin of a sandboxed document.
		this.#channel = new PatientWindowChannel(
			ownWindow,
			frameWindow,
			"*",
			channelNamespace,
			channelTimeout,
			this.#controller,
		);
		this.#started = this.#start(start);
	}

	/** Settles when the document is put together and laid out. Its scripts wait for their page to be shown. */
	whenStarted(): Promise<void> {
		return this.#started;
	}

	isStarted(): boolean {
		return this.#isStarted;
	}

	isContentChanged(): boolean {
		return this.#controller.isContentChanged();
	}

	notify(message: PageNotification): void {
		if (!this.#isDestroyed) {
			this.#channel.sendNotification(message);
		}
	}

	/** The answer comes from the book and has to be checked. */
	async request(message: PageRequest): Promise<unknown> {
		await this.#started;
		if (this.#isDestroyed) {
			throw new EpubFormatAdapterError(LumestraErrorType.ABORTED);
		}
		return this.#channel.sendRequest(message);
	}

	destroy(): void {
		this.#isDestroyed = true;
		this.#controller.destroy();
		this.#channel.destroy();
	}

	async #start({ childIframes, createInitMessage }: ScriptedDocumentStart): Promise<void> {
		const [, entries] = await Promise.all([this.#channel.connect(), childIframes]);
		if (this.#isDestroyed) {
			throw new EpubFormatAdapterError(
				EpubFormatAdapterErrorType.INVALID_CHANNEL_FOR_SCRIPTED_READER_DOCUMENT,
			);
		}
		this.#controller.setConnection((message) => this.notify(message));
		await this.#channel.sendRequest(createInitMessage(entries, this.#controller.inputKey));
		this.#isStarted = true;
		this.#controller.forwardProperties();
	}
}
