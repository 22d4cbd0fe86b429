/*
 * Builds the resource client, the stylesheet job and the shared source that a preparation needs,
 * runs the preparation with them and cleans up if anything fails on the way. The worker and the
 * channel id must be there before the job can be made, and the source is fetched last.
 */
import { ResourceCacheClient } from "../../../core/cache/ResourceCacheClient.ts";
import { LumestraErrorType } from "../../../core/errors/LumestraError.ts";
import type { IRenderableDocumentContext } from "../../../engine/view/renderableTypes.ts";
import type { IEpubReaderDocument, IPublicationResources } from "../../contracts.ts";
import { EpubFormatAdapterError } from "../EpubFormatAdapterError.ts";
import { CssWorkerJob } from "../stylesheets/CssWorkerJob.ts";
import { acquireCssWorker } from "../stylesheets/cssWorker.ts";

/** A parse that is shared with others, and held while the prepared document lives. */
export interface HeldSource<Source> {
	fetch(): Promise<Source>;
	release(): void;
}

export interface PreparationTools<Source> {
	source: Source;
	resources: ResourceCacheClient;
	job: CssWorkerJob;
}

/**
 * Gets what it takes to prepare a document. Who succeeds in preparing it owns the tools; after a failure they
 * are given back here.
 */
export async function withPreparationTools<Source, Result>(
	readerDocument: IEpubReaderDocument,
	context: IRenderableDocumentContext,
	publicationResources: IPublicationResources,
	held: HeldSource<Source>,
	prepare: (tools: PreparationTools<Source>) => Promise<Result>,
): Promise<Result> {
	const resources = new ResourceCacheClient(publicationResources.getResourceCacheHost());
	let job: CssWorkerJob | null = null;
	// Set only once the fetch has succeeded, so that a failed fetch is not followed by a release.
	let isHeld = false;
	try {
		const documentUrl = readerDocument.getSourceContentDocument().getContentUrl();
		const [worker, channelId] = await Promise.all([
			acquireCssWorker(),
			publicationResources.getWorkerChannelId(),
		]);
		job = new CssWorkerJob(worker, documentUrl, channelId, resources);
		const source = await held.fetch();
		isHeld = true;
		// The document may have been cancelled while the source was loading; then the preparation
		// isn't even begun.
		assertWanted(context);
		const result = await prepare({ source, resources, job });
		// A cancellation during the preparation counts as a failure: the result is dropped, and
		// the catch below gives the tools back.
		assertWanted(context);
		return result;
	} catch (error) {
		resources.destroy();
		if (isHeld) {
			held.release();
		}
		// Still null if the worker or the channel id couldn't be had.
		job?.destroy();
		throw error;
	}
}

function assertWanted(context: IRenderableDocumentContext): void {
	if (context.isCanceled()) {
		throw new EpubFormatAdapterError(LumestraErrorType.ABORTED);
	}
}
