import { percentDecode } from "../../../../core/url/percentEncoding.ts";
import { Base64 } from "../../../../core/util/Base64.ts";

/** The media type written in a data URL; the empty text when it has none, or the text is no data URL. */
export function dataUrlMediaType(url: string): string {
	// The characters that browsers pass over, as for schemes.
	const type = /^[\0- ]*data:([a-z]+\/[a-z0-9.+-]+)/i.exec(url.replace(/[\t\n\r]/g, ""));
	return type?.[1]?.toLowerCase() ?? "";
}

/** Null for data URLs that aren't in Base64. Empty for what no browser could decode either. */
export function readBase64Url(url: string): Uint8Array | null {
	const start = url.indexOf(",") + 1;
	if (!/;\s*base64\s*,$/i.test(url.slice(0, start))) {
		return null;
	}
	const [body = ""] = url.slice(start).split("#", 1);
	const digits = percentDecode(body).replace(/[\s=]+/g, "");
	try {
		return Base64.decode(digits.padEnd(Math.ceil(digits.length / 4) * 4, "="));
	} catch {
		return new Uint8Array();
	}
}
