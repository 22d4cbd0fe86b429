import { URL } from "../../../core/url/URL.ts";
import { URLUtils } from "../../../core/url/URLUtils.ts";

/** The URL that a document means by a reference, written as the publication's resources are known. */
export function resolveHref(href: string, documentUrl: URL): URL {
	const url = new URL(href, documentUrl);
	URLUtils.normalizePathnamePercentEncoding(url);
	return url;
}
