import { percentDecode } from "./percentEncoding.ts";
import { URL } from "./URL.ts";
import { parseUrl } from "./urlParser.ts";
import { serializePath, serializeSchemeAndAuthority, serializeUrl } from "./urlRecord.ts";

/** Without a scheme: data may well hold some. */
const pathWithBackslash = /^[^:?#\\]*\\/;
const normalizedSegment = /^[\w\-.!~*'()]*$/;

/** Compares, copies and normalises the URLs of publication resources. */
export class URLUtils {
	static cloneUrl(url: URL): URL {
		return URL.fromRecord({ ...url.record, path: [...url.record.path] });
	}

	/** Whether `url` lies in the directory of `base`. Credentials, query and fragment don't matter. */
	static isSubpath(url: URL, base: URL): boolean {
		const { record } = url;
		const { scheme, host, port, path, cannotBeABaseUrl } = base.record;
		return (
			record.scheme === scheme &&
			record.host === host &&
			record.port === port &&
			!record.cannotBeABaseUrl &&
			!cannotBeABaseUrl &&
			path.length <= record.path.length &&
			path.every((segment, index) => index === path.length - 1 || segment === record.path[index])
		);
	}

	static isValidUrl(value: unknown): boolean {
		return parseUrl(String(value), null) !== null;
	}

	/** Everything before the path, credentials included: not the web origin. For embedders. */
	static getOrigin(url: URL): string {
		return serializeSchemeAndAuthority(url.record);
	}

	static getOriginAndPath(url: URL): string {
		return serializeSchemeAndAuthority(url.record) + serializePath(url.record);
	}

	/** The path of `url` below the directory of `base`, still percent-encoded; null when it lies elsewhere. */
	static getSubpath(url: URL, base: URL): string | null {
		return URLUtils.isSubpath(url, base)
			? url.record.path.slice(Math.max(base.record.path.length - 1, 0)).join("/")
			: null;
	}

	static getUrlWithoutHash(url: URL): string {
		return serializeUrl(url.record, true);
	}

	/**
	 * The URL that a text means, in the form in which providers know their resources. A URL is returned as it is.
	 * Throws for a text that is no URL. Backslashes part folders, as in addresses of the web: Windows writes them.
	 */
	static resolve(url: URL | string, base?: URL | string | null): URL {
		if (typeof url !== "string") {
			return url;
		}
		const text = pathWithBackslash.test(url)
			? url.replace(/^[^?#]*/, (path) => path.replace(/\\/g, "/"))
			: url;
		const resolved = new URL(text, base ?? undefined);
		URLUtils.normalizePathnamePercentEncoding(resolved);
		return resolved;
	}

	/** Like `resolve`, with null in place of an exception. */
	static resolveOrNull(url: URL | string, base?: URL | string | null): URL | null {
		try {
			return URLUtils.resolve(url, base);
		} catch {
			return null;
		}
	}

	/** The same text for paths that differ only in letter case, or in accents that are signs of their own. */
	static foldPath(path: string): string {
		return (path.includes("%") ? percentDecode(path).normalize("NFC") : path).toLowerCase();
	}

	/** Gives every path the one encoding by which equal paths compare equal. */
	static normalizePathnamePercentEncoding(url: URL): void {
		const { cannotBeABaseUrl, path } = url.record;
		if (cannotBeABaseUrl) {
			// What follows "mailto:", "tel:" or "data:" is no path that could be written in another way.
			return;
		}
		for (const [index, segment] of path.entries()) {
			if (!normalizedSegment.test(segment)) {
				path[index] = encodeURIComponent(percentDecode(segment));
			}
		}
	}
}
