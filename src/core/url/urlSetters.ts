import { parseHost } from "./hostParser.ts";
import {
	cleanInput,
	encodeFragment,
	encodeQuery,
	findFirst,
	parseFileHostText,
	parsePort,
	splitHostAndPort,
} from "./urlParser.ts";
import { appendPath } from "./urlPathParser.ts";
import { hasCredentials, isSpecialScheme, normalizePort, type UrlRecord } from "./urlRecord.ts";

// What the setters of a URL do. A value that is not valid leaves the record as it was.

export function setScheme(url: UrlRecord, value: string): void {
	const scheme = /^[a-z][a-z0-9+.-]*(?=:|$)/i.exec(cleanInput(value) ?? "")?.[0].toLowerCase();
	if (
		scheme === undefined ||
		isSpecialScheme(scheme) !== isSpecialScheme(url.scheme) ||
		(scheme === "file" && (hasCredentials(url) || url.port !== null)) ||
		(url.scheme === "file" && !url.host)
	) {
		return;
	}
	url.scheme = scheme;
	url.port = normalizePort(scheme, url.port);
}

/** Sets the host and, unless `hostOnly`, the port that may follow it. */
export function setHost(url: UrlRecord, value: string, hostOnly: boolean): void {
	const text = cleanInput(value);
	if (text === null) {
		return;
	}
	const isSpecial = isSpecialScheme(url.scheme);
	const authority = text.slice(0, findFirst(text, isSpecial ? /[/\\?#]/ : /[/?#]/));
	if (url.scheme === "file") {
		url.host = parseFileHostText(authority) ?? url.host;
		return;
	}
	const [hostText, portText] = splitHostAndPort(authority);
	if (hostText === "" && (isSpecial || portText !== null || hasCredentials(url) || url.port !== null)) {
		return;
	}
	const host = parseHost(hostText, isSpecial);
	if (host === null || (host === "" && isSpecial)) {
		return;
	}
	url.host = host;
	if (portText !== null && !hostOnly) {
		setPort(url, portText);
	}
}

/** Takes the digits at the start of the value. */
export function setPort(url: UrlRecord, value: string): void {
	const port = parsePort(/^[0-9]*/.exec(cleanInput(value) ?? "")?.[0] ?? "");
	if (typeof port === "number") {
		url.port = normalizePort(url.scheme, port);
	}
}

export function setPath(url: UrlRecord, value: string): void {
	const text = cleanInput(value);
	if (text === null) {
		return;
	}
	url.path = [];
	if (isSpecialScheme(url.scheme)) {
		appendPath(url, text.replace(/^[/\\]/, ""));
	} else if (text !== "") {
		appendPath(url, text.replace(/^\//, ""));
	}
}

/** The empty text removes the query; a leading "?" is dropped. */
export function setQuery(url: UrlRecord, value: string): void {
	const text = cleanInput(value.replace(/^\?/, ""));
	if (text !== null) {
		url.query = value === "" ? null : encodeQuery(url, text);
	}
}

/** The empty text removes the fragment; a leading "#" is dropped. */
export function setFragment(url: UrlRecord, value: string): void {
	const text = cleanInput(value.replace(/^#/, ""));
	if (text !== null) {
		url.fragment = value === "" ? null : encodeFragment(text);
	}
}
