import { percentDecode } from "../../../core/url/percentEncoding.ts";

/** The id that a reference names, as browsers read it: they pass over line breaks and tabs. */
export function fragmentOf(reference: string): string {
	const address = reference.replace(/[\t\n\r]/g, "").trim();
	return percentDecode(address.slice(address.indexOf("#") + 1));
}
