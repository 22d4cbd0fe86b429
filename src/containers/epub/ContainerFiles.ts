import type { IResourceMetadata } from "../../core/io/resource.ts";
import { percentDecode } from "../../core/url/percentEncoding.ts";
import { URL } from "../../core/url/URL.ts";
import { URLUtils } from "../../core/url/URLUtils.ts";
import { FilesByPath } from "../zip/FilesByPath.ts";

/** The files that a container really has, to find those that a book calls by wrong addresses. */
export class ContainerFiles {
	readonly #baseUrl: URL;
	readonly #urls: readonly string[];
	readonly #byUrl = new FilesByPath<string>();
	/** Made for the first that leads nowhere. Null stands for several files of one name. */
	#byName: Map<string, string | null> | null = null;

	constructor(baseUrl: URL, files: readonly IResourceMetadata[]) {
		this.#baseUrl = baseUrl;
		this.#urls = files.map(({ url }) => url);
		for (const url of this.#urls) {
			this.#byUrl.add(url, url);
		}
	}

	/** Null for an address at which the container finds a file, for one outside it, and where no file is like it. */
	findMeant(url: URL): URL | null {
		const address = URLUtils.getOriginAndPath(url);
		if (!URLUtils.isSubpath(url, this.#baseUrl) || this.#byUrl.find(address)) {
			return null;
		}
		// A name such as "Chapter #2.xhtml" or "What?.xhtml" ends too early, and a fragment may follow it.
		const rest = url.search + url.hash;
		for (const end of [rest.length, rest.lastIndexOf("#")]) {
			const file = end > 0 ? this.#byUrl.find(address + rest.slice(0, end)) : null;
			if (file) {
				return new URL(file + rest.slice(end));
			}
		}
		// Wrong folders are common: of books whose files were moved, or whose links begin at the root.
		const file = this.#findByName(address);
		return file ? new URL(file + rest) : null;
	}

	#findByName(address: string): string | null {
		if (!this.#byName) {
			this.#byName = new Map([["", null]]); // Folders have no name behind their slash.
			for (const url of this.#urls) {
				const name = readName(url);
				this.#byName.set(name, this.#byName.has(name) ? null : url);
			}
		}
		return this.#byName.get(readName(address)) ?? null;
	}
}

/** Some writers encode names twice, and some as if they were fields of a form. */
function readName(address: string): string {
	const name = address.slice(address.lastIndexOf("/") + 1);
	return URLUtils.foldPath(percentDecode(name)).replace(/\+/g, " ");
}
