/*
 * Gives access to the parts of one package document. The manifest is read up front, because
 * reading it is asynchronous while the getters are not; hence the private constructor behind read.
 * Metadata and spine are parsed when first asked for and then kept, so later calls return the same
 * objects.
 */
import type { URL } from "../../core/url/URL.ts";
import type { ContainerFiles } from "./ContainerFiles.ts";
import { EpubOpfManifest } from "./EpubOpfManifest.ts";
import { EpubOpfMetadata } from "./EpubOpfMetadata.ts";
import { EpubOpfSpine } from "./EpubOpfSpine.ts";
import { findPackagePart } from "./opfElements.ts";

/** A package document. The other parts are read on first use, and a missing one then throws. */
export class EpubOpfPackage {
	readonly #document: Document;
	readonly #url: URL;
	readonly #manifest: EpubOpfManifest;
	#metadata: EpubOpfMetadata | null = null;
	#spine: EpubOpfSpine | null = null;

	private constructor(document: Document, packageUrl: URL, manifest: EpubOpfManifest) {
		this.#document = document;
		this.#url = packageUrl;
		this.#manifest = manifest;
	}

	/** Fails without a manifest. */
	static async read(
		document: Document,
		packageUrl: URL,
		files: ContainerFiles | null = null,
	): Promise<EpubOpfPackage> {
		const manifest = await EpubOpfManifest.read(findPackagePart(document, "manifest"), packageUrl, files);
		return new EpubOpfPackage(document, packageUrl, manifest);
	}

	getOpfDocument(): Document {
		return this.#document;
	}

	getUrl(): URL {
		return this.#url;
	}

	getManifest(): EpubOpfManifest {
		return this.#manifest;
	}

	getMetadata(): EpubOpfMetadata {
		// If the constructor throws, the field stays null, and the next call parses again and
		// throws again.
		this.#metadata ??= new EpubOpfMetadata(this.#document);
		return this.#metadata;
	}

	getSpine(): EpubOpfSpine {
		this.#spine ??= new EpubOpfSpine(findPackagePart(this.#document, "spine"));
		return this.#spine;
	}
}
