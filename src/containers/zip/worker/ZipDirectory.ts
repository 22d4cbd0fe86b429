import { Sha1 } from "../../../core/digest/Sha1.ts";
import { InternalError } from "../../../core/errors/InternalError.ts";
import type {
	IDataChunkDescriptor,
	IZipArchiveSignature,
	IZipEntry,
	ZipChunkOptions,
} from "../zipArchiveTypes.ts";
import { ChunkPlan, type ZipDataChunk } from "./ChunkPlan.ts";
import {
	findEndOfCentralDirectory,
	type IEndOfCentralDirectory,
	readZip64EndOfCentralDirectory,
	type ZipEndOfCentralDirectory,
} from "./endOfCentralDirectory.ts";
import { ZipCentralDirectoryHeader, type ZipLocalFileHeader } from "./fileHeaders.ts";
import { hasSignature } from "./littleEndian.ts";
import type { ZipChunkReader } from "./ZipChunkReader.ts";
import { ZipWorkerError, ZipWorkerErrorType } from "./ZipWorkerError.ts";

export interface ZipDirectoryEntry extends IZipEntry {
	readonly isEncrypted: boolean;
	/** Known once the entry was read. */
	localHeader: ZipLocalFileHeader | null;
}

/** The entries of an archive and the chunks in which they are read. */
export class ZipDirectory {
	readonly #entries: readonly ZipDirectoryEntry[];
	readonly #entriesByPath: ReadonlyMap<string, ZipDirectoryEntry>;
	readonly #chunks: readonly ZipDataChunk[];
	readonly #start: number;
	readonly #end: number;
	readonly sha1Signature: string;

	/**
	 * Takes the bytes of the central directory and the chunks that were read to get them. The archive's own offsets
	 * don't count the bytes before it.
	 */
	constructor(
		bytes: Uint8Array,
		endRecord: IEndOfCentralDirectory,
		requestedChunks: readonly IDataChunkDescriptor[],
		options: ZipChunkOptions,
		bytesBefore = 0,
	) {
		this.#start = endRecord.getCentralDirectoryOffset() + bytesBefore;
		this.#end = this.#start + bytes.length;
		const sha1 = new Sha1();
		sha1.append(bytes);
		this.sha1Signature = sha1.digestToHex();

		const headers = readHeaders(bytes, endRecord.getTotalEntries());
		for (const header of headers) {
			header.localHeaderOffset += bytesBefore;
		}
		const sorted = [...headers].sort((a, b) => a.localHeaderOffset - b.localHeaderOffset);
		const plan = new ChunkPlan(requestedChunks, options);
		const entries = new Map<ZipCentralDirectoryHeader, ZipDirectoryEntry>();
		sorted.forEach((header, index) => {
			const { compressedSize, compressionMethod, isEncrypted, localHeaderOffset, path } = header;
			// The next entry may claim any offset, and a size of terabytes would fill the memory with chunks.
			const end = Math.min(sorted[index + 1]?.localHeaderOffset ?? this.#start, this.#start);
			const entrySize = Math.max(end - localHeaderOffset, 0);
			entries.set(header, {
				...plan.place(localHeaderOffset, entrySize),
				compressedSize,
				compressionMethod,
				entrySize,
				isEncrypted,
				localHeader: null,
				path,
				uncompressedSize: header.uncompressedSize,
			});
		});
		plan.finish();
		this.#chunks = plan.chunks;
		this.#entries = [...entries.values()];
		// Of two entries with one path, the later in the directory counts.
		this.#entriesByPath = new Map(
			headers.map((header) => [header.path, entries.get(header) as ZipDirectoryEntry]),
		);
	}

	/** In the order of their places in the archive. */
	getZipEntries(): IZipEntry[] {
		return this.#entries.map(toZipEntry);
	}

	/** For embedders. */
	getZipEntry(path: string): IZipEntry | null {
		const entry = this.#entriesByPath.get(path);
		return entry ? toZipEntry(entry) : null;
	}

	/** An entry with the chunks that hold it. */
	getResource(path: string): { entry: ZipDirectoryEntry; chunks: ZipDataChunk[] } | null {
		const entry = this.#entriesByPath.get(path);
		if (!entry) {
			return null;
		}
		const { startChunkIndex, numChunks } = entry;
		return { entry, chunks: this.#chunks.slice(startChunkIndex, startChunkIndex + numChunks) };
	}

	getDataChunkDescriptors(): IDataChunkDescriptor[] {
		return this.#chunks.map(({ start, length }) => ({ start, end: start + length }));
	}

	getSignature(): IZipArchiveSignature {
		const chunk = this.#chunks.find(
			({ start, length }) => start <= this.#start && this.#end <= start + length,
		);
		if (!chunk) {
			throw new InternalError("The chunk used for ZIP archive signature calculation not found");
		}
		return {
			dataChunkIndex: chunk.index,
			rangeWithinDataChunk: { end: this.#end - chunk.start, start: this.#start - chunk.start },
			sha1Hash: this.sha1Signature,
		};
	}
}

export async function openZipDirectory(
	reader: ZipChunkReader,
	options: ZipChunkOptions,
): Promise<ZipDirectory> {
	const lastRecord = await findEndOfCentralDirectory(reader);
	const endRecord = await chooseEndRecord(reader, lastRecord);
	const start = endRecord.getCentralDirectoryOffset();
	const end = start + endRecord.getCentralDirectorySize();
	const bytes = await reader.readBytes(start, end);
	const bytesBefore = endRecord === lastRecord ? lastRecord.start - end : 0;
	if (bytesBefore > 0 && !hasSignature(bytes, 0, 1, 2) && !(await beginsWithEntry(reader))) {
		const moved = await reader.readBytes(start + bytesBefore, end + bytesBefore);
		return new ZipDirectory(moved, endRecord, reader.getRequestedChunks(), options, bytesBefore);
	}
	return new ZipDirectory(bytes, endRecord, reader.getRequestedChunks(), options);
}

/** Scripts of web sites easily send a blank line before the archive. */
async function beginsWithEntry(reader: ZipChunkReader): Promise<boolean> {
	return hasSignature(await reader.readBytes(0, 4), 0, 3, 4);
}

async function chooseEndRecord(
	reader: ZipChunkReader,
	endRecord: ZipEndOfCentralDirectory,
): Promise<IEndOfCentralDirectory> {
	const { locator } = endRecord;
	if ((locator ? locator.getNumberOfDisks() : endRecord.getDiskNumber()) > 1) {
		throw new ZipWorkerError(ZipWorkerErrorType.MULTI_VOLUME_ZIP_UNSUPPORTED);
	}
	if (!locator) {
		return endRecord;
	}
	const offset = locator.getZip64EndOfCentralDirectoryOffset();
	try {
		return await readZip64EndOfCentralDirectory(reader, offset);
	} catch (error) {
		// Some writers add a locator that they don't need, and get it wrong.
		console.error(error);
		return endRecord;
	}
}

function readHeaders(bytes: Uint8Array, count: number): ZipCentralDirectoryHeader[] {
	const headers: ZipCentralDirectoryHeader[] = [];
	let offset = 0;
	while (headers.length < count) {
		const header = new ZipCentralDirectoryHeader(bytes, offset);
		headers.push(header);
		offset += header.length;
	}
	return headers;
}

/** With the fields in the order in which hosts receive them. */
function toZipEntry(entry: ZipDirectoryEntry): IZipEntry {
	return {
		compressedSize: entry.compressedSize,
		compressionMethod: entry.compressionMethod,
		entrySize: entry.entrySize,
		numChunks: entry.numChunks,
		path: entry.path,
		startChunkIndex: entry.startChunkIndex,
		startOffsetInChunk: entry.startOffsetInChunk,
		uncompressedSize: entry.uncompressedSize,
	};
}
