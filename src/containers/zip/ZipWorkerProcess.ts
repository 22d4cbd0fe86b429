/*
 * Runs a worker from a script held as text, connects a channel to it and has it open one archive.
 * A worker can be started ahead and parked in a static slot, which the next opening empties. The
 * request handler is handed to the channel at construction but gets its source only once an
 * archive is to be opened.
 */
import { Logger } from "../../core/logging/Logger.ts";
import { createObjectUrl, revokeObjectUrl } from "../../core/platform/objectUrls.ts";
import type { TransferList } from "../messaging/PostMessageFrame.ts";
import { WorkerPostMessageChannel } from "../messaging/WorkerPostMessageChannel.ts";
import type { RandomAccessDataSource } from "./RandomAccessDataSource.ts";
import workerScript from "./worker/main.ts?script";
import { ZipDataSourceRequestHandler } from "./ZipDataSourceRequestHandler.ts";
import {
	type OpenedResponse,
	type OpenRequest,
	type ProbeResponse,
	probeByte,
	ZipWorkerMessageType,
} from "./zipWorkerMessages.ts";

/** The worker that reads one archive, and the channel to it. */
export class ZipWorkerProcess {
	readonly channel: WorkerPostMessageChannel;
	readonly #worker: Worker;
	readonly #scriptUrl: string;
	readonly #handler = new ZipDataSourceRequestHandler();
	/** Waits for an archive. */
	static #spare: Promise<ZipWorkerProcess> | null = null;

	private constructor() {
		this.#scriptUrl = createObjectUrl(new Blob([workerScript], { type: "text/javascript" }));
		this.#worker = new Worker(this.#scriptUrl);
		this.channel = new WorkerPostMessageChannel(
			this.#worker,
			"lumestra.core.io.resourceprovider.zip",
			60_000,
			this.#handler,
		);
	}

	/** Starts a worker for the archive that is opened next. */
	static prepare(): void {
		// While the slot is filled, further calls start nothing. A start that failed also stays in
		// it until the next opening takes it out.
		ZipWorkerProcess.#spare ??= ZipWorkerProcess.#start(true);
		ZipWorkerProcess.#spare.catch(() => {
			// The archive will try once more, and say why that fails.
		});
	}

	static async #start(probes: boolean): Promise<ZipWorkerProcess> {
		const process = new ZipWorkerProcess();
		try {
			await process.channel.connect();
			if (probes) {
				await process.#probeMovingStreams();
			}
			return process;
		} catch (error) {
			// The caller never receives this process, so nobody else could end its worker or
			// revoke its URL.
			process.destroy();
			throw error;
		}
	}

	/** Lets a worker open the archive. A failure leaves nothing behind. */
	static async open(
		request: OpenRequest,
		transfer: TransferList = [],
		source: RandomAccessDataSource | null = null,
		transferBuffers = false,
	): Promise<{ process: ZipWorkerProcess; archive: OpenedResponse }> {
		const spare = ZipWorkerProcess.#spare;
		// Emptied before the first await, so two openings that overlap cannot get the same worker.
		ZipWorkerProcess.#spare = null;
		// The probe matters only when a source will be read through the page. A spare is started
		// before that is known, so it probes in either case.
		const start = () => ZipWorkerProcess.#start(source !== null);
		const process = await (spare ? spare.catch(start) : start());
		// Set before the request goes out, so that the handler has its source by the time the
		// worker can ask for bytes.
		process.#handler.source = source;
		process.#handler.transferBuffers = transferBuffers;
		try {
			if (source && process.#handler.canMoveStreams) {
				Logger.logInfo("ZipResourceProvider: Transferable streams enabled: true");
			}
			const archive = (await process.channel.sendRequest(request, transfer)) as OpenedResponse;
			return { process, archive };
		} catch (error) {
			process.destroy();
			throw error;
		}
	}

	destroy(): void {
		this.channel.destroy();
		this.#worker.terminate();
		this.#handler.destroy();
		revokeObjectUrl(this.#scriptUrl);
	}

	async #probeMovingStreams(): Promise<void> {
		const stream = new ReadableStream<Uint8Array>({
			start(controller) {
				controller.enqueue(new Uint8Array([probeByte]));
				controller.close();
			},
		});
		try {
			const message = { stream, type: ZipWorkerMessageType.PROBE };
			// Listing the stream for transfer is the actual test: where streams cannot be
			// transferred, posting it throws and the flag keeps its initial value.
			const { ok } = (await this.channel.sendRequest(message, [stream])) as ProbeResponse;
			this.#handler.canMoveStreams = ok;
		} catch {
			// This platform cannot move streams: they are read by number.
		}
	}
}
