/*
 * Turns the page's messages into calls on the job of the document they name. Opening a channel
 * creates the job and, for the first document of a publication, the files that its documents
 * share. Closing drops the job and, some time after the last one, the files too. In between,
 * notifications feed the job and a request has it process stylesheets. For a document that isn't
 * open, notifications are ignored and requests rejected.
 */
import type {
	IPostMessageHandler,
	PostMessageChannel,
} from "../../../containers/messaging/PostMessageChannel.ts";
import { getOrCreate } from "../../../core/collections/getOrCreate.ts";
import { LumestraError, LumestraErrorType } from "../../../core/errors/LumestraError.ts";
import {
	CssWorkerMessageType,
	type CssWorkerNotification,
	type OpenChannelMessage,
	type ProcessStylesheetsMessage,
} from "../stylesheets/cssWorkerMessages.ts";
import { DocumentJob } from "./DocumentJob.ts";
import { DocumentResources } from "./DocumentResources.ts";
import { PublicationFiles } from "./PublicationFiles.ts";

/** When a view changes its size, all of its documents close before the first one is opened anew. */
const keepFilesMs = 2000;

interface OpenPublication {
	loader: PublicationFiles;
	/**
	 * The files are released some time after this reaches zero, so opens and closes have to
	 * balance.
	 */
	numberOfDocuments: number;
	releaseTimer?: ReturnType<typeof setTimeout>;
}

interface OpenDocument {
	job: DocumentJob;
	resourceChannelId: number;
}

/** Keeps one job for each document that the page has open. */
export class StylesheetWorker implements IPostMessageHandler {
	readonly #documents = new Map<number, OpenDocument>();
	readonly #publications = new Map<number, OpenPublication>();

	handleRequest(message: unknown): Promise<unknown> {
		// The page requests nothing else.
		const request = message as ProcessStylesheetsMessage;
		const job = this.#documents.get(request.channelId)?.job;
		return job
			? job.process(request)
			: Promise.reject(new LumestraError("lumestra.cssworker", LumestraErrorType.ABORTED));
	}

	handleNotification(message: unknown, channel: PostMessageChannel): void {
		const notification = message as CssWorkerNotification;
		// Handled before the lookup, since the job doesn't exist until the channel is open.
		if (notification.type === CssWorkerMessageType.OPEN_CHANNEL) {
			this.#open(notification, channel);
			return;
		}
		const job = this.#documents.get(notification.channelId)?.job;
		switch (notification.type) {
			case CssWorkerMessageType.BEGIN_DOCUMENT:
				job?.begin(notification.documentUrl);
				break;
			case CssWorkerMessageType.ADD_STYLESHEET:
				job?.addStylesheet(notification);
				break;
			case CssWorkerMessageType.SET_DECLARATION_LISTS:
				job?.setDeclarationLists(notification.items);
				break;
			case CssWorkerMessageType.END_DOCUMENT:
				job?.end();
				break;
			case CssWorkerMessageType.CLOSE_CHANNEL:
				this.#close(notification.channelId);
				break;
		}
	}

	#open(message: OpenChannelMessage, channel: PostMessageChannel): void {
		const { blobUrlSupported, channelId, resourceProviderChannelId: resourceChannelId } = message;
		const publication = getOrCreate<number, OpenPublication>(this.#publications, resourceChannelId, () => ({
			loader: new PublicationFiles(channel, resourceChannelId),
			numberOfDocuments: 0,
		}));
		// Calls off a release that is still waiting. If the last document closes and another opens
		// 500 ms later, the count goes 1, 0, 1 and the files stay. Without this they would be
		// released at 2000 ms, under the open document.
		clearTimeout(publication.releaseTimer);
		publication.numberOfDocuments++;
		const resources = new DocumentResources(publication.loader, channel, channelId);
		this.#documents.set(channelId, { job: new DocumentJob(resources, blobUrlSupported), resourceChannelId });
	}

	#close(channelId: number): void {
		const document = this.#documents.get(channelId);
		const publication = document && this.#publications.get(document.resourceChannelId);
		// Once this is gone, a second close of the same channel finds no document and can't lower
		// the count again.
		this.#documents.delete(channelId);
		if (document && publication) {
			publication.numberOfDocuments--;
			if (publication.numberOfDocuments === 0) {
				publication.releaseTimer = setTimeout(() => {
					// The next document must get new files, because released ones answer new
					// requests with null.
					this.#publications.delete(document.resourceChannelId);
					publication.loader.release();
				}, keepFilesMs);
			}
		}
	}
}
