import { URL } from "../../core/url/URL.ts";

/** The URL under which the entries of an archive are addressed. */
export function createBaseUrl(id: string): URL {
	return new URL(`com.lumestra.zipstream://${id}/`);
}
