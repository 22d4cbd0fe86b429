/*
 * Answers the page's messages inside the worker. Opening picks a data source, reads the directory
 * and keeps both directory and reader for later requests, so streams can be opened only after
 * that. An opened stream either moves to the page as an object or stays here under an id, from
 * which the page then pulls piece by piece. Which way is taken depends on an earlier probe of
 * whether streams survive the transfer.
 */
import type { IPostMessageHandler, PostMessageChannel } from "../../messaging/PostMessageChannel.ts";
import type { RandomAccessDataSource } from "../RandomAccessDataSource.ts";
import { StreamReaderRegistry } from "../StreamReaderRegistry.ts";
import {
	type CancelNotification,
	type DataResponse,
	type OpenedResponse,
	type OpenRequest,
	type OpenStreamRequest,
	type ProbeResponse,
	probeByte,
	type StreamResponse,
	type WorkerRequest,
	ZipWorkerMessageType,
} from "../zipWorkerMessages.ts";
import { ChannelRandomAccessDataSource } from "./ChannelRandomAccessDataSource.ts";
import { BlobDataSource, MemoryDataSource } from "./dataSources.ts";
import { ZipChunkReader } from "./ZipChunkReader.ts";
import { openZipDirectory, type ZipDirectory } from "./ZipDirectory.ts";
import { ZipEntryResource } from "./ZipEntryResource.ts";
import { ZipWorkerError, ZipWorkerErrorType } from "./ZipWorkerError.ts";

/**
 * An answer together with the objects in it that change their owner instead of being copied.
 */
interface WithTransfer<Message> {
	message: Message;
	transfer: object[];
}

/** Opens one archive and serves its entries to the page. */
export class ZipWorkerRequestHandler implements IPostMessageHandler {
	readonly #readers = new StreamReaderRegistry();
	/**
	 * Stays false until a probe succeeds, so without one the streams are served by id.
	 */
	#canMoveStreams = false;
	#archive: { directory: ZipDirectory; reader: ZipChunkReader } | null = null;

	handleRequest(message: WorkerRequest, channel: PostMessageChannel): Promise<unknown> {
		switch (message.type) {
			case ZipWorkerMessageType.OPEN:
				return this.#open(message, channel);
			case ZipWorkerMessageType.OPEN_STREAM:
				return this.#openStream(message);
			case ZipWorkerMessageType.READ:
				return this.#read(message.streamId);
			case ZipWorkerMessageType.PROBE:
				return this.#probe(message.stream);
			default: {
				// The cases above cover the declared types, so the compiler sees no message left
				// here; the cast makes the type readable again. The error comes as a rejection,
				// like the failures of the other requests.
				const { type } = message as { type: unknown };
				return Promise.reject(
					new ZipWorkerError(ZipWorkerErrorType.UNKNOWN_MESSAGE_FROM_HOST, `messageType="${type}"`),
				);
			}
		}
	}

	handleNotification(message: CancelNotification): void {
		if (message.type === ZipWorkerMessageType.CANCEL) {
			this.#readers.cancel(message.streamId);
		}
	}

	async #open(request: OpenRequest, channel: PostMessageChannel): Promise<OpenedResponse> {
		const reader = new ZipChunkReader(await createDataSource(request, channel), request);
		const directory = await openZipDirectory(reader, request);
		// Set only when the whole directory was read: a failed opening leaves the previous state
		// as it was.
		this.#archive = { directory, reader };
		return {
			type: ZipWorkerMessageType.OPENED,
			sha1Signature: directory.sha1Signature,
			zipEntries: directory.getZipEntries(),
			chunkDescriptors: directory.getDataChunkDescriptors(),
		};
	}

	async #openStream({
		longestStart,
		path,
		range,
	}: OpenStreamRequest): Promise<StreamResponse | WithTransfer<StreamResponse>> {
		// The exact path is tried first. If "/a/b.xml" isn't found, "a/b.xml" is; just one slash
		// is dropped.
		const directory = this.#archive?.directory;
		// Names may begin with a slash themselves.
		const resource = directory?.getResource(path) ?? directory?.getResource(path.replace(/^\//, ""));
		// A request before the archive is open gets the same error as an unknown path.
		if (!this.#archive || !resource) {
			throw new ZipWorkerError(ZipWorkerErrorType.ZIP_RESOURCE_NOT_FOUND, `path="${path}"`);
		}
		const { entry, chunks } = resource;
		const stream = await new ZipEntryResource(this.#archive.reader, entry, chunks).createStream(
			range,
			longestStart,
		);
		const type = ZipWorkerMessageType.STREAM;
		return this.#canMoveStreams
			? { message: { type, streamOrId: stream }, transfer: [stream] }
			: { type, streamOrId: this.#readers.register(stream) };
	}

	async #read(streamId: number): Promise<WithTransfer<DataResponse>> {
		const piece = await this.#readers.read(streamId);
		// Pieces of entries are arrays with a buffer of their own.
		const data = piece ? (piece.buffer as ArrayBuffer) : null;
		// The transfer detaches the whole buffer, so a piece must not share it with anything still
		// in use here. At the end of the stream data is null and there is nothing to transfer.
		return {
			message: { type: ZipWorkerMessageType.DATA, data, done: data === null },
			transfer: data ? [data] : [],
		};
	}

	async #probe(stream: ReadableStream<Uint8Array>): Promise<ProbeResponse> {
		const reader = stream.getReader();
		const { value } = await reader.read();
		// A stream that arrives but ends at once gives undefined, and counts as a failed probe.
		this.#canMoveStreams = value instanceof Uint8Array && value[0] === probeByte;
		reader.cancel().catch(() => {}); // The answer is known.
		return { ok: this.#canMoveStreams, type: ZipWorkerMessageType.PROBE };
	}
}

async function createDataSource(
	{ arrayBuffer, blob, convertBlob, dataSourceSize }: OpenRequest,
	channel: PostMessageChannel,
): Promise<RandomAccessDataSource> {
	// The order decides when several are given: a blob wins over a buffer, and a buffer over a
	// bare size.
	if (blob) {
		return convertBlob ? new MemoryDataSource(await blob.arrayBuffer()) : new BlobDataSource(blob);
	}
	if (arrayBuffer) {
		return new MemoryDataSource(arrayBuffer);
	}
	// Tested by type, because a size of 0 is a number too. With a size alone, the bytes are
	// fetched through the channel.
	if (typeof dataSourceSize === "number") {
		return new ChannelRandomAccessDataSource(channel, dataSourceSize);
	}
	throw new ZipWorkerError(ZipWorkerErrorType.ZIP_FILE_LOAD_ERROR, "Unsupported data format");
}
