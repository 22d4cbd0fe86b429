/*
 * Serves the entries of one archive as resources below a base URL made from the archive's
 * signature. The static creators have a worker process open the archive and build the provider
 * from its answer, so the list of entries is fixed from then on. `fetch` finds the entry on the
 * page, asks the worker for a stream through a queue and wraps what arrives in a `RemoteStream`,
 * which stays in a set until it ends. Destroying ends the queue, then the streams in that set,
 * then the process.
 */
import { IoErrorType } from "../../core/io/IoError.ts";
import type {
	IByteRange,
	IResourceMetadata,
	IResourceProvider,
	IResourceRequestOptions,
	IResourceResponse,
} from "../../core/io/resource.ts";
import {
	ReadableStreamResourceResponse,
	Uint8ArrayResourceResponse,
} from "../../core/io/resourceResponses.ts";
import { BrowserDetector } from "../../core/platform/BrowserDetector.ts";
import { AsyncTaskQueue } from "../../core/tasks/AsyncTaskQueue.ts";
import type { URL } from "../../core/url/URL.ts";
import { URLUtils } from "../../core/url/URLUtils.ts";
import { Base64 } from "../../core/util/Base64.ts";
import { ChannelErrorType } from "../messaging/ChannelError.ts";
import type { RandomAccessDataSource } from "./RandomAccessDataSource.ts";
import { type PieceSource, RemoteStream } from "./RemoteStream.ts";
import { readAhead } from "./readAhead.ts";
import { readByNumber } from "./readByNumber.ts";
import { getTailStart } from "./worker/endOfCentralDirectory.ts";
import { isFetchedWhole, ZipChunkReader } from "./worker/ZipChunkReader.ts";
import { openZipDirectory } from "./worker/ZipDirectory.ts";
import { type ZipEntryRecord, ZipEntryRecords } from "./ZipEntryRecords.ts";
import { ZipResourceProviderError, ZipResourceProviderErrorType } from "./ZipResourceProviderError.ts";
import { ZipWorkerProcess } from "./ZipWorkerProcess.ts";
import {
	completeZipOptions,
	type IDataChunkDescriptor,
	type IZipArchiveInformation,
	type IZipEntry,
	type ZipOptionsGiven,
} from "./zipArchiveTypes.ts";
import { createBaseUrl } from "./zipBaseUrl.ts";
import {
	type OpenedResponse,
	type OpenStreamRequest,
	type ReadRequest,
	type StreamOrId,
	type StreamResponse,
	ZipWorkerMessageType,
} from "./zipWorkerMessages.ts";

/**
 * Opening entries and reading numbered streams share these places. A body that arrives as a moved
 * stream takes none while it is read.
 */
const maxConcurrentRequests = 4;

/** The entries of a ZIP archive, which a worker reads and unpacks. */
export class ZipResourceProvider implements IResourceProvider {
	readonly #process: ZipWorkerProcess;
	readonly #archive: OpenedResponse;
	readonly #baseUrl: URL;
	readonly #records: ZipEntryRecords;
	readonly #requests: AsyncTaskQueue<OpenStreamRequest | ReadRequest>;
	/** Bodies that somebody may still be reading. */
	readonly #openStreams = new Set<RemoteStream>();
	#destroyed = false;

	private constructor(process: ZipWorkerProcess, archive: OpenedResponse) {
		this.#process = process;
		this.#archive = archive;
		this.#baseUrl = createBaseUrl(archive.sha1Signature);
		this.#records = new ZipEntryRecords(this.#baseUrl, archive.zipEntries);
		this.#requests = new AsyncTaskQueue(maxConcurrentRequests, (message) => {
			// Checked once more when the message's turn comes, as the provider may have been
			// destroyed while it waited.
			this.#checkNotDestroyed();
			return process.channel.sendRequest(message);
		});
	}

	/** For embedders. */
	static createBaseUrl(id: string): URL {
		return createBaseUrl(id);
	}

	/** With `transferBuffer` the buffer moves to the worker, and the caller loses it. */
	static async createFromArrayBuffer(
		arrayBuffer: ArrayBuffer,
		transferBuffer: boolean,
	): Promise<ZipResourceProvider> {
		const { process, archive } = await ZipWorkerProcess.open(
			{
				type: ZipWorkerMessageType.OPEN,
				arrayBuffer,
				chunkCacheSize: 0,
				preferredChunkSize: 100_000,
				maxChunkSize: 1_000_000,
			},
			transferBuffer ? [arrayBuffer] : [],
		);
		return new ZipResourceProvider(process, archive);
	}

	static async createFromBase64(text: string): Promise<ZipResourceProvider> {
		const bytes = Base64.decode(text);
		// The whole buffer is taken for the archive, so a view of a larger one must be copied
		// first, or foreign bytes would be read along with it.
		const { buffer } = bytes.byteLength === bytes.buffer.byteLength ? bytes : bytes.slice();
		return ZipResourceProvider.createFromArrayBuffer(buffer as ArrayBuffer, true);
	}

	static async createFromBlob(blob: Blob): Promise<ZipResourceProvider> {
		if (isBlobUnreliableInWorkers()) {
			return ZipResourceProvider.createFromArrayBuffer(await blob.arrayBuffer(), true);
		}
		const { process, archive } = await ZipWorkerProcess.open({
			type: ZipWorkerMessageType.OPEN,
			blob,
			convertBlob: false,
			chunkCacheSize: 16_000,
			preferredChunkSize: 100_000,
			maxChunkSize: 1_000_000,
		});
		return new ZipResourceProvider(process, archive);
	}

	static async createFromRandomAccessDataSource(
		source: RandomAccessDataSource,
		options?: ZipOptionsGiven | null,
	): Promise<ZipResourceProvider> {
		const { transferBuffers, ...chunkOptions } = completeZipOptions(options);
		const size = source.getSize();
		// The worker will begin with this range: it travels while the worker starts.
		const firstStart = isFetchedWhole(size, chunkOptions) ? 0 : getTailStart(size);
		// With a size of 0 there is no range to read ahead, and the source is passed as it is.
		const { process, archive } = await ZipWorkerProcess.open(
			{ type: ZipWorkerMessageType.OPEN, dataSourceSize: size, ...chunkOptions },
			[],
			size > 0 ? readAhead(source, firstStart, size) : source,
			transferBuffers,
		);
		return new ZipResourceProvider(process, archive);
	}

	/**
	 * Tells which ranges a provider with the same options will read. This runs on the page, without a worker,
	 * and fails with a `ZipWorkerError`.
	 */
	static async fetchZipArchiveInformation(
		source: RandomAccessDataSource,
		options?: ZipOptionsGiven | null,
	): Promise<IZipArchiveInformation> {
		const chunkOptions = completeZipOptions(options);
		const directory = await openZipDirectory(new ZipChunkReader(source, chunkOptions), chunkOptions);
		return {
			dataChunkDescriptors: directory.getDataChunkDescriptors(),
			sha1Signature: directory.sha1Signature,
			signature: directory.getSignature(),
			zipEntries: directory.getZipEntries(),
		};
	}

	acceptsUrl(url: URL | string): boolean {
		const resolved = URLUtils.resolveOrNull(url, this.#baseUrl);
		// This only says that the URL lies below the base URL. There may be no such entry, and
		// `fetch` then fails with RESOURCE_NOT_FOUND.
		return resolved !== null && URLUtils.isSubpath(resolved, this.#baseUrl);
	}

	async fetch(url: URL | string, options?: IResourceRequestOptions): Promise<IResourceResponse> {
		this.#checkNotDestroyed();
		const { entry, metadata: ownMetadata } = this.#getRecord(url);
		// A copy, so that `packedSize` doesn't get into the record's own metadata, which
		// `fetchMetadata` and the manifest hand out.
		const metadata = { ...ownMetadata, packedSize: entry.compressedSize };
		const range = options?.range ? checkRange(options.range, entry) : null;
		// A range such as 5 to 5 is answered without asking the worker. It has passed `checkRange`
		// by now, so for a compressed entry even an empty range fails.
		if (range && range.start === range.end) {
			return new Uint8ArrayResourceResponse(metadata, [new Uint8Array(0)]);
		}
		const request = {
			longestStart: options?.longestStart,
			path: entry.path,
			range,
			type: ZipWorkerMessageType.OPEN_STREAM,
		};
		const { streamOrId } = (await this.#requests.scheduleDefaultTask(request)) as StreamResponse;
		// `destroy` may have run during the wait. A body made now would have missed its loop over
		// the open streams, and nothing would end it.
		this.#checkNotDestroyed();
		// The callback may name `body` before it is assigned: the platform pulls for the first
		// time only after the constructor has returned, so the stream cannot end earlier.
		const body = new RemoteStream(this.#createPieceSource(streamOrId), () => this.#openStreams.delete(body));
		this.#openStreams.add(body);
		return new ReadableStreamResourceResponse(metadata, body.stream, () =>
			body.abort(ZipResourceProviderError.createAborted()),
		);
	}

	async fetchMetadata(url: URL | string): Promise<IResourceMetadata> {
		this.#checkNotDestroyed();
		// This is the record's own object, the same for all callers; a change to it would show in
		// the manifest too.
		return this.#getRecord(url).metadata;
	}

	getDivisibleSize(url: URL | string): number | null {
		// Gives null for an unknown URL and still works after `destroy`, where `fetchMetadata`
		// fails in both cases.
		const resolved = URLUtils.resolveOrNull(url, this.#baseUrl);
		const record = resolved && this.#records.find(resolved);
		return record ? record.entry.uncompressedSize : null;
	}

	getBaseUrl(): URL {
		// The caller gets a copy, because changing the provider's own URL would alter how later
		// URLs are resolved.
		return URLUtils.cloneUrl(this.#baseUrl);
	}

	getCentralDirectorySha1Signature(): string {
		return this.#archive.sha1Signature;
	}

	/** For embedders. */
	getDataChunkDescriptors(): IDataChunkDescriptor[] {
		return this.#archive.chunkDescriptors;
	}

	getResourceManifest(): IResourceMetadata[] {
		return this.#records.getAll().map(({ metadata }) => metadata);
	}

	/** For embedders. */
	getZipEntries(): IZipEntry[] {
		return this.#records.getAll().map(({ entry }) => entry);
	}

	/** For embedders. */
	isDestroyed(): boolean {
		return this.#destroyed;
	}

	isUrlSupportedByBrowser(): boolean {
		return false;
	}

	destroy(): void {
		if (this.#destroyed) {
			return;
		}
		// Set before the streams are aborted: each abort cancels its source, and for numbered
		// streams the flag then holds back the notification to a process that is about to end.
		this.#destroyed = true;
		const error = ZipResourceProviderError.createAborted();
		this.#requests.destroy(error);
		// Each abort takes its stream out of the set during the loop, which a Set allows.
		for (const stream of this.#openStreams) {
			stream.abort(error);
		}
		this.#process.destroy();
	}

	#checkNotDestroyed(): void {
		if (this.#destroyed) {
			throw new ZipResourceProviderError(ZipResourceProviderErrorType.ZIP_RESOURCE_PROVIDER_DESTROYED);
		}
	}

	#getRecord(url: URL | string): ZipEntryRecord {
		const resolved = URLUtils.resolveOrNull(url, this.#baseUrl);
		const record = resolved && this.#records.find(resolved);
		// A URL that cannot be resolved and one without an entry fail alike.
		if (!record) {
			throw new ZipResourceProviderError(IoErrorType.RESOURCE_NOT_FOUND, String(url));
		}
		return record;
	}

	#createPieceSource(streamOrId: StreamOrId): PieceSource {
		// A number stands for a stream that stays with the worker. Its reads wait in the same
		// queue as the requests of `fetch`, while a cancellation goes past the queue as a
		// notification.
		if (typeof streamOrId === "number") {
			return readByNumber(
				streamOrId,
				(message) => this.#requests.scheduleDefaultTask(message),
				(message) => {
					if (!this.#destroyed) {
						this.#process.channel.sendNotification(message);
					}
				},
			);
		}
		const reader = streamOrId.getReader();
		return {
			async read() {
				try {
					const result = await reader.read();
					return result.done ? null : result.value;
				} catch (error) {
					// On its way from the worker the stream's error has lost all but its text.
					const text = error instanceof Error ? error.message : String(error);
					// The channel's failed requests carry this type as well when the worker
					// reports an error.
					throw new ZipResourceProviderError(ChannelErrorType.REMOTE_ERROR, text);
				}
			},
			cancel() {
				// Not awaited, and not reported: a worker that has ended never answers.
				reader.cancel().catch(() => {});
			},
		};
	}
}

function checkRange({ start, end }: IByteRange, entry: IZipEntry): { end: number; start: number } {
	// Without an end the range goes to the end of the entry: in 1000 bytes, a start of 200 gives
	// 200 to 1000. There 1000 to 1000 is valid and empty, while 900 to 1001 is refused.
	const range = { end: end ?? entry.uncompressedSize, start };
	// The condition is stated positively and then negated so that NaN is refused too, since
	// comparisons with it are false.
	if (!(start >= 0 && start <= range.end && range.end <= entry.uncompressedSize)) {
		throw new ZipResourceProviderError(IoErrorType.INVALID_BYTE_RANGE, `Range: ${start}-${range.end}`);
	}
	// Comes after the check of the bounds, so a range outside a compressed entry is reported as
	// invalid and not as unsupported.
	if (entry.compressionMethod !== 0) {
		throw new ZipResourceProviderError(
			IoErrorType.BYTE_RANGES_NOT_SUPPORTED,
			`${entry.path}: Byte range requests not supported for deflated resources.`,
		);
	}
	return range;
}

/** Workers of these browsers cannot be relied on to read slices of a blob. */
function isBlobUnreliableInWorkers(): boolean {
	// Firefox counts only on mobile, an iOS device whatever its browser.
	return (
		BrowserDetector.isBrowser("Safari") ||
		(BrowserDetector.isBrowser("Firefox") && BrowserDetector.isPlatform("mobile")) ||
		BrowserDetector.isIosDevice()
	);
}
