import { MemoryResourceProvider } from "../../../src/core/io/MemoryResourceProvider.ts";
import type { IResourceResponse } from "../../../src/core/io/resource.ts";
import { URL } from "../../../src/core/url/URL.ts";

/** The files of a container, as texts. */
export class RecordingResourceProvider extends MemoryResourceProvider {
	/** Every path that was asked for, in order. */
	readonly requests: string[] = [];

	constructor(files: Record<string, string | Uint8Array>) {
		super("test://book/", files);
	}

	override fetch(url: URL | string): Promise<IResourceResponse> {
		const { href } = new URL(url, this.getBaseUrl());
		this.requests.push(href.replace(this.getBaseUrl().href, "").replace(/#.*/, ""));
		return super.fetch(url);
	}

	override isUrlSupportedByBrowser(): boolean {
		return true;
	}
}
