import type { IResourceMetadata } from "../../core/io/resource.ts";
import type { URL } from "../../core/url/URL.ts";
import { URLUtils } from "../../core/url/URLUtils.ts";
import { readCodePage437AsUtf8 } from "./worker/codePage437.ts";
import type { IZipEntry } from "./zipArchiveTypes.ts";

export interface ZipEntryRecord {
	readonly entry: IZipEntry;
	readonly metadata: IResourceMetadata;
}

/** Such a path is its own URL path: nothing to encode, no "." or ".." to resolve, no slash in front. */
const plainPath = /^(?!\.\.?(?:\/|$))[\w\-.~!*'()]+(?:\/(?!\.\.?(?:\/|$))[\w\-.~!*'()]*)*$/;

/** Of folders. All links of a file repeat those around it, so that some thousand fill the memory. */
const deepestPath = 100;
/** In characters, encoded. All links of a file repeat them as well. */
const longestPath = 3000;

/** The entries of an archive by their URLs, which are looked up without regard to case if need be. */
export class ZipEntryRecords {
	readonly #baseUrl: URL;
	/** Old writers for Windows part folders by backslashes. */
	readonly #hasBackslashes: boolean;
	readonly #records: readonly ZipEntryRecord[];
	readonly #byPath = new Map<string, ZipEntryRecord>();
	readonly #byLowerCasePath = new Map<string, ZipEntryRecord>();
	/** Made for the first name that is not found otherwise. */
	#byOtherSpelling: Map<string, ZipEntryRecord> | null = null;

	constructor(baseUrl: URL, entries: readonly IZipEntry[]) {
		this.#baseUrl = baseUrl;
		const base = baseUrl.href;
		this.#hasBackslashes = !entries.some(({ path }) => path.includes("/"));
		this.#records = entries.map((entry) => {
			const name = this.#readName(entry);
			const path = plainPath.test(name) ? `/${name}` : toUrlPath(baseUrl, name);
			const record = {
				entry,
				metadata: {
					acceptsRanges: entry.compressionMethod === 0,
					packedSize: entry.compressedSize,
					pathRelativeToBaseUrl: path.slice(1),
					size: entry.uncompressedSize,
					url: base + path.slice(1),
				},
			};
			this.#byPath.set(path, record);
			this.#byLowerCasePath.set(path.toLowerCase(), record);
			return record;
		});
	}

	/** In the order of the entries. */
	getAll(): readonly ZipEntryRecord[] {
		return this.#records;
	}

	find(url: URL): ZipEntryRecord | null {
		if (url.record.path.length > deepestPath || !URLUtils.isSubpath(url, this.#baseUrl)) {
			return null;
		}
		const path = url.pathname;
		if (path.length > longestPath) {
			return null;
		}
		return (
			this.#byPath.get(path) ??
			this.#byLowerCasePath.get(path.toLowerCase()) ??
			this.#getByOtherSpelling().get(path) ??
			this.#getByOtherSpelling().get(URLUtils.foldPath(path)) ??
			null
		);
	}

	/**
	 * Some writers use UTF-8 and don't say so: their names were read in the old encoding. Those of a Mac write an
	 * accent as a sign behind its letter, which the book doesn't.
	 */
	#getByOtherSpelling(): ReadonlyMap<string, ZipEntryRecord> {
		if (!this.#byOtherSpelling) {
			this.#byOtherSpelling = new Map();
			for (const record of this.#records) {
				const name = readCodePage437AsUtf8(this.#readName(record.entry));
				const path =
					name === null ? `/${record.metadata.pathRelativeToBaseUrl}` : toUrlPath(this.#baseUrl, name);
				this.#byOtherSpelling.set(path, record).set(URLUtils.foldPath(path), record);
			}
		}
		return this.#byOtherSpelling;
	}

	#readName({ path }: IZipEntry): string {
		return this.#hasBackslashes ? path.replace(/\\/g, "/") : path;
	}
}

function toUrlPath(baseUrl: URL, path: string): string {
	const url = URLUtils.cloneUrl(baseUrl);
	url.pathname = path;
	URLUtils.normalizePathnamePercentEncoding(url);
	return url.pathname;
}
