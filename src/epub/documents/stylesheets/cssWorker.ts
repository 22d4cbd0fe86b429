import type { PostMessageChannel } from "../../../containers/messaging/PostMessageChannel.ts";
import { WorkerPostMessageChannel } from "../../../containers/messaging/WorkerPostMessageChannel.ts";
import { LumestraErrorType } from "../../../core/errors/LumestraError.ts";
import { logFailure } from "../../../core/logging/logFailure.ts";
import { EpubFormatAdapterError } from "../EpubFormatAdapterError.ts";
import { CssProcessingWorker } from "./CssProcessingWorker.ts";
import { CssWorkerRequestRouter } from "./CssWorkerRequestRouter.ts";

const channelNamespace = "lumestra.readingsystem.formatadapter.epub";
const channelTimeout = 20_000;

/** The started worker. It ends when the last reference is given back. */
export interface CssWorkerHandle {
	readonly channel: PostMessageChannel;
	readonly router: CssWorkerRequestRouter;
	/** Ids count from 1 and are never used again while the worker lives. */
	nextChannelId: number;
	destroy(): void;
}

/** One channel id with the worker that it belongs to. */
export interface ICssWorkerChannelRef {
	readonly channel: PostMessageChannel;
	readonly router: CssWorkerRequestRouter;
	readonly channelId: number;
}

// One worker serves all documents of all open publications.
let referenceCount = 0;
let currentHandle: Promise<CssWorkerHandle> | null = null;

/** Takes a reference; the first one starts the worker ahead of the first document. */
export function retainCssWorker(): void {
	referenceCount++;
	if (referenceCount === 1) {
		acquireCssWorker().catch(logFailure);
	}
}

/** Gives a reference back; with the last one the worker ends, even while it is still starting. */
export function releaseCssWorker(): void {
	referenceCount--;
	if (referenceCount === 0 && currentHandle) {
		currentHandle.then((handle) => handle.destroy()).catch(logFailure);
		currentHandle = null;
	}
}

/** The running worker, started when there is none. Fails while nobody holds a reference. */
export function acquireCssWorker(): Promise<CssWorkerHandle> {
	if (currentHandle) {
		return currentHandle;
	}
	if (referenceCount <= 0) {
		return Promise.reject(new EpubFormatAdapterError(LumestraErrorType.ABORTED));
	}
	const handle = startWorker();
	currentHandle = handle;
	handle.catch(() => {
		if (currentHandle === handle) {
			currentHandle = null;
		}
	});
	return handle;
}

export function allocateCssWorkerChannel(handle: CssWorkerHandle): ICssWorkerChannelRef {
	return { channel: handle.channel, router: handle.router, channelId: handle.nextChannelId++ };
}

async function startWorker(): Promise<CssWorkerHandle> {
	const process = new CssProcessingWorker();
	const router = new CssWorkerRequestRouter();
	const channel = new WorkerPostMessageChannel(process.worker, channelNamespace, channelTimeout, router);
	const destroy = () => {
		channel.destroy();
		process.terminate();
	};
	try {
		await channel.connect();
	} catch (error) {
		destroy();
		throw error;
	}
	return { channel, router, nextChannelId: 1, destroy };
}
