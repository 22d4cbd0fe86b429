import type { IResourceMetadata } from "../../core/io/resource.ts";
import type { URL } from "../../core/url/URL.ts";
import { URLUtils } from "../../core/url/URLUtils.ts";
import type { IZipEntry } from "./zipArchiveTypes.ts";

export interface ZipEntryRecord {
	readonly entry: IZipEntry;
	readonly metadata: IResourceMetadata;
}

/** Such a path is its own URL path: nothing to encode, no "." or ".." to resolve, no slash in front. */
const plainPath = /^(?!\.\.?(?:\/|$))[\w\-.~!*'()]+(?:\/(?!\.\.?(?:\/|$))[\w\-.~!*'()]*)*$/;

/** The entries of an archive by their URLs, which are looked up without regard to case if need be. */
export class ZipEntryRecords {
	readonly #baseUrl: URL;
	readonly #records: readonly ZipEntryRecord[];
	readonly #byPath = new Map<string, ZipEntryRecord>();
	readonly #byLowerCasePath = new Map<string, ZipEntryRecord>();

	constructor(baseUrl: URL, entries: readonly IZipEntry[]) {
		this.#baseUrl = baseUrl;
		const base = baseUrl.href;
		this.#records = entries.map((entry) => {
			const path = plainPath.test(entry.path) ? `/${entry.path}` : toUrlPath(baseUrl, entry.path);
			const record = {
				entry,
				metadata: {
					acceptsRanges: entry.compressionMethod === 0,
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
		if (!URLUtils.isSubpath(url, this.#baseUrl)) {
			return null;
		}
		const path = url.pathname;
		return this.#byPath.get(path) ?? this.#byLowerCasePath.get(path.toLowerCase()) ?? null;
	}
}

function toUrlPath(baseUrl: URL, path: string): string {
	const url = URLUtils.cloneUrl(baseUrl);
	url.pathname = path;
	URLUtils.normalizePathnamePercentEncoding(url);
	return url.pathname;
}
