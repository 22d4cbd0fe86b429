import type { URL } from "../../core/url/URL.ts";
import { EpubOpfManifest } from "./EpubOpfManifest.ts";
import { EpubOpfMetadata } from "./EpubOpfMetadata.ts";
import { EpubOpfSpine } from "./EpubOpfSpine.ts";
import { findPackagePart } from "./opfElements.ts";

/** A package document. Each part is read on first use, and a missing one then throws. */
export class EpubOpfPackage {
	readonly #document: Document;
	readonly #url: URL;
	#manifest: EpubOpfManifest | null = null;
	#metadata: EpubOpfMetadata | null = null;
	#spine: EpubOpfSpine | null = null;

	constructor(document: Document, packageUrl: URL) {
		this.#document = document;
		this.#url = packageUrl;
	}

	getOpfDocument(): Document {
		return this.#document;
	}

	getUrl(): URL {
		return this.#url;
	}

	getManifest(): EpubOpfManifest {
		this.#manifest ??= new EpubOpfManifest(findPackagePart(this.#document, "manifest"), this.#url);
		return this.#manifest;
	}

	getMetadata(): EpubOpfMetadata {
		this.#metadata ??= new EpubOpfMetadata(this.#document);
		return this.#metadata;
	}

	getSpine(): EpubOpfSpine {
		this.#spine ??= new EpubOpfSpine(findPackagePart(this.#document, "spine"));
		return this.#spine;
	}
}
