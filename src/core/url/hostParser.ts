import { domainToAscii } from "./idna.ts";
import { parseIpv4, parseIpv6, serializeIpv4, serializeIpv6 } from "./ipAddress.ts";
import { PercentEncodeSet, percentDecode, percentEncode } from "./percentEncoding.ts";

const forbiddenInHost = /[\0\t\n\r #%/:?@[\\\]]/;
const forbiddenInOpaqueHost = /[\0\t\n\r #/:?@[\\\]]/;

/** The host as a URL holds it; null when it is not valid. A domain of ignored characters becomes empty. */
export function parseHost(text: string, isSpecial: boolean): string | null {
	if (text.startsWith("[")) {
		const address = text.endsWith("]") ? parseIpv6(text.slice(1, -1)) : null;
		return address && `[${serializeIpv6(address)}]`;
	}
	if (!isSpecial) {
		return forbiddenInOpaqueHost.test(text) ? null : percentEncode(text, PercentEncodeSet.C0_CONTROL);
	}
	const domain = domainToAscii(percentDecode(text));
	if (domain === null || forbiddenInHost.test(domain)) {
		return null;
	}
	const address = parseIpv4(domain);
	return typeof address === "number" ? serializeIpv4(address) : address === null ? null : domain;
}
