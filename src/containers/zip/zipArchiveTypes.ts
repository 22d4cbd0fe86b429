/** One entry of an archive, with its place in the list of chunks. */
export interface IZipEntry {
	/** Bytes of the entry's data in the archive. */
	compressedSize: number;
	/** 0 stored, 8 deflated; entries of other methods are listed but cannot be read. */
	compressionMethod: number;
	/** Bytes from the entry's local header to the next one. */
	entrySize: number;
	/** How many chunks in a row hold the entry. */
	numChunks: number;
	path: string;
	startChunkIndex: number;
	startOffsetInChunk: number;
	/** Bytes of the entry's content. */
	uncompressedSize: number;
}

/** A range of the archive that is read as a whole; `end` is exclusive. */
export interface IDataChunkDescriptor {
	start: number;
	end: number;
}

/** Where the central directory lies, whose digest identifies the archive. */
export interface IZipArchiveSignature {
	dataChunkIndex: number;
	rangeWithinDataChunk: { end: number; start: number };
	sha1Hash: string;
}

/** The structure of an archive, for a host that prepares the ranges that will be read. */
export interface IZipArchiveInformation {
	dataChunkDescriptors: IDataChunkDescriptor[];
	sha1Signature: string;
	signature: IZipArchiveSignature;
	zipEntries: IZipEntry[];
}

/** How an archive is cut into chunks, in bytes. */
export interface ZipChunkOptions {
	chunkCacheSize: number;
	maxChunkSize: number;
	/** Up to this size entries share a chunk. */
	preferredChunkSize: number;
}

export interface IZipResourceProviderOptions extends ZipChunkOptions {
	/** Moves the buffers of the data source to the worker instead of copying them. */
	transferBuffers: boolean;
}

const defaultOptions: IZipResourceProviderOptions = {
	chunkCacheSize: 16_000_000,
	maxChunkSize: 400_000,
	preferredChunkSize: 100_000,
	transferBuffers: false,
};

/** Hosts send options as JSON, so null counts as not given. */
export type ZipOptionsGiven = {
	[Name in keyof IZipResourceProviderOptions]?: IZipResourceProviderOptions[Name] | null | undefined;
};

export function completeZipOptions(options: ZipOptionsGiven | null | undefined): IZipResourceProviderOptions {
	const given = options ?? {};
	return {
		chunkCacheSize: given.chunkCacheSize ?? defaultOptions.chunkCacheSize,
		// Cutting an archive into pieces of no size would never end.
		maxChunkSize:
			given.maxChunkSize && given.maxChunkSize >= 1 ? given.maxChunkSize : defaultOptions.maxChunkSize,
		preferredChunkSize: given.preferredChunkSize ?? defaultOptions.preferredChunkSize,
		transferBuffers: given.transferBuffers ?? defaultOptions.transferBuffers,
	};
}
