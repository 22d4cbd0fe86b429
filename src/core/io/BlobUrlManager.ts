import { createObjectUrl, revokeObjectUrl } from "../platform/objectUrls.ts";
import { RuntimePlatform } from "../platform/RuntimePlatform.ts";
import { Base64 } from "../util/Base64.ts";
import { joinBytes, toBytes } from "../util/bytes.ts";
import { encodeUriText } from "../util/encodeUriText.ts";

export type ContentPart = string | ArrayBuffer | ArrayBufferView;

/** Makes object URLs and remembers them, so that their owner can revoke them all at its end. */
export class BlobUrlManager {
	readonly #urls = new Set<string>();

	/** A data URL, which has no blob, where object URLs are unusable or the caller forces one. */
	createUrl(
		parts: readonly ContentPart[],
		mediaType: string,
		forceDataUrl = false,
	): { blob: Blob | null; url: string } {
		if (forceDataUrl || !RuntimePlatform.isBlobUrlSupported()) {
			return { blob: null, url: createDataUrl(parts, mediaType) };
		}
		const blob = new Blob([...parts] as BlobPart[], mediaType ? { type: mediaType } : undefined);
		return { blob, url: this.createUrlForBlob(blob) };
	}

	/** Ask first whether the platform supports object URLs. */
	createUrlForBlob(blob: Blob): string {
		const url = createObjectUrl(blob);
		this.#urls.add(url);
		return url;
	}

	/** Data URLs and URLs of others are ignored: owners pass back whatever they received. */
	revokeUrl(url: string): void {
		if (this.#urls.delete(url)) {
			revokeObjectUrl(url);
		}
	}

	revokeAllUrls(): void {
		for (const url of this.#urls) {
			this.revokeUrl(url);
		}
	}
}

function createDataUrl(parts: readonly ContentPart[], mediaType: string): string {
	if (parts.every((part) => typeof part === "string")) {
		return `data:${mediaType};charset=UTF-8,${encodeUriText(parts.join(""))}`;
	}
	return `data:${mediaType};base64,${Base64.encode(joinBytes(parts.map(toBytes)))}`;
}
