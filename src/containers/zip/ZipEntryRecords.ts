import type { IResourceMetadata } from "../../core/io/resource.ts";
import type { URL } from "../../core/url/URL.ts";
import { URLUtils } from "../../core/url/URLUtils.ts";
import { FilesByPath } from "./FilesByPath.ts";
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

/** The entries of an archive, by their URLs. */
export class ZipEntryRecords {
	readonly #baseUrl: URL;
	readonly #records: readonly ZipEntryRecord[];
	readonly #byPath = new FilesByPath<ZipEntryRecord>();

	constructor(baseUrl: URL, entries: readonly IZipEntry[]) {
		this.#baseUrl = baseUrl;
		const base = baseUrl.href;
		// Old writers for Windows part folders by backslashes.
		const hasBackslashes = !entries.some(({ path }) => path.includes("/"));
		this.#records = entries.map((entry) => {
			const name = hasBackslashes ? entry.path.replace(/\\/g, "/") : entry.path;
			const path = plainPath.test(name) ? `/${name}` : toUrlPath(baseUrl, name);
			const record = {
				entry,
				metadata: {
					acceptsRanges: entry.compressionMethod === 0,
					pathRelativeToBaseUrl: path.slice(1),
					size: entry.uncompressedSize,
					url: base + path.slice(1),
				},
			};
			this.#byPath.add(path, record);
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
		return path.length > longestPath ? null : this.#byPath.find(path);
	}
}

function toUrlPath(baseUrl: URL, path: string): string {
	const url = URLUtils.cloneUrl(baseUrl);
	url.pathname = path;
	URLUtils.normalizePathnamePercentEncoding(url);
	return url.pathname;
}
