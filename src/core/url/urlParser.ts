/*
 * Turns the text of a URL into a `UrlRecord` by cutting it from left to right: scheme, authority,
 * path, then query and fragment. Each step fills the same new record and hands the remaining text
 * to the next, and a null from a step that can fail ends the parse. Schemes that are special,
 * files and relative references take their own way into this chain. The base record is only read;
 * its path is copied before it is changed. The exported helpers also serve the setters, so both
 * accept the same hosts, ports and escapes.
 */
import { parseHost } from "./hostParser.ts";
import { PercentEncodeSet, percentEncode } from "./percentEncoding.ts";
import {
	appendPath,
	isDriveLetter,
	isNormalizedDriveLetter,
	shortenPath,
	startsWithDriveLetter,
} from "./urlPathParser.ts";
import { createUrlRecord, isSpecialScheme, normalizePort, type UrlRecord } from "./urlRecord.ts";

const maxInputLength = 1_000_000;
const maxPort = 65535;

/** Parses an absolute URL, or a reference relative to `base`; null when it is not valid. */
export function parseUrl(input: string, base: UrlRecord | null): UrlRecord | null {
	const cleaned = cleanInput(input);
	if (cleaned === null) {
		return null;
	}
	const text = trimControls(cleaned);
	// The lookahead leaves the ":" out of the match, hence the `+ 1` where the rest is cut off.
	const scheme = /^[a-z][a-z0-9+.-]*(?=:)/i.exec(text)?.[0];
	if (scheme === undefined) {
		return parseWithoutScheme(text, base);
	}
	const url = createUrlRecord(scheme.toLowerCase());
	const rest = text.slice(scheme.length + 1);
	if (url.scheme === "file") {
		return parseFileUrl(url, rest, base);
	}
	if (isSpecialScheme(url.scheme)) {
		return base?.scheme === url.scheme && !rest.startsWith("//")
			? parseRelativeReference(url, rest, base)
			: parseAuthority(url, withoutLeadingSlashes(rest));
	}
	if (rest.startsWith("//")) {
		return parseAuthority(url, rest.slice(2));
	}
	if (rest.startsWith("/")) {
		return parsePath(url, rest.slice(1));
	}
	const end = findFirst(rest, /[?#]/);
	// Without a slash after the scheme, the path is one opaque text: "mailto:x?y" gets the path
	// "x" and the query "y".
	url.cannotBeABaseUrl = true;
	url.path = [percentEncode(rest.slice(0, end), PercentEncodeSet.C0_CONTROL)];
	return parseQueryAndFragment(url, rest.slice(end));
}

/** The input without tabs and line breaks; null when it is too long. */
export function cleanInput(input: string): string | null {
	if (input.length > maxInputLength) {
		return null;
	}
	return /[\t\n\r]/.test(input) ? input.replace(/[\t\n\r]+/g, "") : input;
}

/** The position of the first match, or the end of the text. */
export function findFirst(text: string, characters: RegExp): number {
	const index = text.search(characters);
	return index < 0 ? text.length : index;
}

/** Splits the text of host and port; the port is null without a ":" outside of square brackets. */
export function splitHostAndPort(text: string): [host: string, port: string | null] {
	// In "[::1]:80" the search for the port's colon starts after the "]" at 4, so those of the
	// address are skipped. A "[" that is never closed leaves the whole text as the host.
	const address = text.startsWith("[") ? text.indexOf("]") : -1;
	const colon = text.startsWith("[") && address < 0 ? -1 : text.indexOf(":", address + 1);
	return colon < 0 ? [text, null] : [text.slice(0, colon), text.slice(colon + 1)];
}

/** The number of a port's digits, null when there are none, or undefined when it is too large. */
export function parsePort(digits: string): number | null | undefined {
	const port = Number.parseInt(digits, 10);
	// NaN fails this comparison, so a text without digits gets past it and becomes null below.
	if (port > maxPort) {
		return undefined;
	}
	return Number.isNaN(port) ? null : port;
}

export function encodeQuery(url: UrlRecord, text: string): string {
	const isSpecial = isSpecialScheme(url.scheme);
	return percentEncode(text, isSpecial ? PercentEncodeSet.SPECIAL_QUERY : PercentEncodeSet.QUERY);
}

export function encodeFragment(text: string): string {
	// Null characters are dropped here; the set alone would escape them.
	return percentEncode(text.split("\0").join(""), PercentEncodeSet.FRAGMENT);
}

function trimControls(text: string): string {
	let start = 0;
	let end = text.length;
	// `trim()` would not do: it keeps most control characters and removes spaces outside ASCII.
	while (start < end && text.charCodeAt(start) <= 0x20) {
		start++;
	}
	while (end > start && text.charCodeAt(end - 1) <= 0x20) {
		end--;
	}
	return text.slice(start, end);
}

function withoutLeadingSlashes(text: string): string {
	return text.replace(/^[/\\]+/, "");
}

function parseWithoutScheme(text: string, base: UrlRecord | null): UrlRecord | null {
	if (base === null) {
		return null;
	}
	const url = createUrlRecord(base.scheme);
	if (base.cannotBeABaseUrl) {
		// Such a base has no segments to resolve against, so only a new fragment can be applied to
		// it.
		if (!text.startsWith("#")) {
			return null;
		}
		url.cannotBeABaseUrl = true;
		url.path = [...base.path];
		url.query = base.query;
		return parseQueryAndFragment(url, text);
	}
	return base.scheme === "file" ? parseFileUrl(url, text, base) : parseRelativeReference(url, text, base);
}

function parseRelativeReference(url: UrlRecord, text: string, base: UrlRecord): UrlRecord | null {
	const isSpecial = isSpecialScheme(url.scheme);
	if (isSpecial && /^[/\\]{2}/.test(text)) {
		return parseAuthority(url, withoutLeadingSlashes(text));
	}
	if (text.startsWith("//")) {
		return parseAuthority(url, text.slice(2));
	}
	// From here on the reference has no authority of its own and takes over the base's.
	url.username = base.username;
	url.password = base.password;
	url.host = base.host;
	url.port = base.port;
	if (text.startsWith("/") || (isSpecial && text.startsWith("\\"))) {
		return parsePath(url, text.slice(1));
	}
	// A copy, since the steps below change the array in place.
	url.path = [...base.path];
	if (startsWithQueryOrFragment(text)) {
		// Set before the parsing: "?q" replaces the inherited query, while "#f" and the empty text
		// keep it.
		url.query = base.query;
		return parseQueryAndFragment(url, text);
	}
	url.path.pop();
	return parsePath(url, text);
}

function parseAuthority(url: UrlRecord, text: string): UrlRecord | null {
	const end = findFirst(text, isSpecialScheme(url.scheme) ? /[/\\?#]/ : /[/?#]/);
	const authority = text.slice(0, end);
	// The last "@" ends the credentials; earlier ones are part of them and get escaped. So "a@b@c"
	// has the username "a%40b" and the host "c".
	const at = authority.lastIndexOf("@");
	if (at >= 0) {
		const credentials = authority.slice(0, at);
		const colon = credentials.indexOf(":");
		const username = colon < 0 ? credentials : credentials.slice(0, colon);
		const password = colon < 0 ? "" : credentials.slice(colon + 1);
		url.username = percentEncode(username, PercentEncodeSet.USERINFO);
		url.password = percentEncode(password, PercentEncodeSet.USERINFO);
	}
	const [hostText, portText] = splitHostAndPort(authority.slice(at + 1));
	if (hostText === "" && (at >= 0 || portText !== null)) {
		return null;
	}
	const host = parseHost(hostText, isSpecialScheme(url.scheme));
	// A domain can also become empty when its characters are mapped.
	if (host === null || (host === "" && isSpecialScheme(url.scheme))) {
		return null;
	}
	url.host = host;
	if (portText !== null) {
		const port = /^[0-9]*$/.test(portText) ? parsePort(portText) : undefined;
		if (port === undefined) {
			return null;
		}
		url.port = normalizePort(url.scheme, port);
	}
	return parsePathStart(url, text.slice(end));
}

function parseFileUrl(url: UrlRecord, text: string, base: UrlRecord | null): UrlRecord | null {
	// A base with another scheme has nothing to offer a file URL and is ignored.
	const fileBase = base?.scheme === "file" ? base : null;
	if (/^[/\\]{2}/.test(text)) {
		return parseFileHost(url, text.slice(2));
	}
	if (/^[/\\]/.test(text)) {
		const path = text.slice(1);
		if (fileBase && !startsWithDriveLetter(path)) {
			const drive = fileBase.path[0];
			if (isNormalizedDriveLetter(drive)) {
				url.path.push(drive);
			} else {
				url.host = fileBase.host;
			}
		}
		return parsePath(url, path);
	}
	// A drive letter makes the text independent of the base, as in "D|/x".
	if (fileBase && !startsWithDriveLetter(text)) {
		url.host = fileBase.host;
		url.path = [...fileBase.path];
		if (startsWithQueryOrFragment(text)) {
			url.query = fileBase.query;
			return parseQueryAndFragment(url, text);
		}
		shortenPath(url);
	}
	return parsePath(url, text);
}

function parseFileHost(url: UrlRecord, text: string): UrlRecord | null {
	const end = findFirst(text, /[/\\?#]/);
	const hostText = text.slice(0, end);
	if (isDriveLetter(hostText)) {
		return parsePath(url, text);
	}
	url.host = parseFileHostText(hostText);
	return url.host === null ? null : parsePathStart(url, text.slice(end));
}

/** The host of a file URL, which may be empty; null when it is not valid. */
export function parseFileHostText(text: string): string | null {
	const host = text === "" ? "" : parseHost(text, true);
	return host === "localhost" ? "" : host;
}

/** Parses what follows the authority. */
function parsePathStart(url: UrlRecord, text: string): UrlRecord {
	if (isSpecialScheme(url.scheme)) {
		return parsePath(url, text.replace(/^[/\\]/, ""));
	}
	return text.startsWith("/") ? parsePath(url, text.slice(1)) : parseQueryAndFragment(url, text);
}

function parsePath(url: UrlRecord, text: string): UrlRecord {
	const end = findFirst(text, /[?#]/);
	appendPath(url, text.slice(0, end));
	return parseQueryAndFragment(url, text.slice(end));
}

/** True also for the empty text: the reference names the base itself. */
function startsWithQueryOrFragment(text: string): boolean {
	return text === "" || text.startsWith("?") || text.startsWith("#");
}

/** Parses the rest of a URL from its "?" or "#" on. */
function parseQueryAndFragment(url: UrlRecord, text: string): UrlRecord {
	const hash = findFirst(text, /#/);
	// The text is empty or starts with "?" or "#". A position of 0 therefore means that there is
	// no query, and one set by the caller stays. A lone "?" gives an empty query, not null.
	if (hash > 0) {
		url.query = encodeQuery(url, text.slice(1, hash));
	}
	if (hash < text.length) {
		url.fragment = encodeFragment(text.slice(hash + 1));
	}
	return url;
}
