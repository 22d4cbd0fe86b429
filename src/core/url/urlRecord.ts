/** A parsed URL. All texts are percent-encoded. */
export interface UrlRecord {
	/** In lower case, without ":". */
	scheme: string;
	username: string;
	password: string;
	/** As serialised; null without an authority. */
	host: string | null;
	/** Null also for the scheme's default port. */
	port: number | null;
	/** The segments; one text that is the whole path when `cannotBeABaseUrl` is set. */
	path: string[];
	query: string | null;
	fragment: string | null;
	/** Set for URLs such as "mailto:x", whose path has no segments. */
	cannotBeABaseUrl: boolean;
}

const defaultPorts: ReadonlyMap<string, number | null> = new Map([
	["ftp", 21],
	["file", null],
	["http", 80],
	["https", 443],
	["ws", 80],
	["wss", 443],
]);

export function createUrlRecord(scheme: string): UrlRecord {
	return {
		scheme,
		username: "",
		password: "",
		host: null,
		port: null,
		path: [],
		query: null,
		fragment: null,
		cannotBeABaseUrl: false,
	};
}

/** Whether the scheme is one that browsers treat like "http". */
export function isSpecialScheme(scheme: string): boolean {
	return defaultPorts.has(scheme);
}

/** The port as a record holds it: null for the scheme's default. */
export function normalizePort(scheme: string, port: number | null): number | null {
	return port === defaultPorts.get(scheme) ? null : port;
}

export function hasCredentials(url: UrlRecord): boolean {
	return url.username !== "" || url.password !== "";
}

export function cannotHaveCredentialsOrPort(url: UrlRecord): boolean {
	return !url.host || url.cannotBeABaseUrl || url.scheme === "file";
}

/** The scheme and what comes before the path. */
export function serializeSchemeAndAuthority(url: UrlRecord): string {
	if (url.host === null) {
		return url.scheme === "file" ? "file://" : `${url.scheme}:`;
	}
	const password = url.password === "" ? "" : `:${url.password}`;
	const credentials = hasCredentials(url) ? `${url.username}${password}@` : "";
	return `${url.scheme}://${credentials}${serializeHostAndPort(url)}`;
}

export function serializeHostAndPort(url: UrlRecord): string {
	return url.port === null ? (url.host ?? "") : `${url.host ?? ""}:${url.port}`;
}

/** The web origin; "null" for schemes without one. */
export function serializeOrigin(url: UrlRecord): string {
	return isSpecialScheme(url.scheme) && url.scheme !== "file"
		? `${url.scheme}://${serializeHostAndPort(url)}`
		: "null";
}

export function serializePath(url: UrlRecord): string {
	if (url.cannotBeABaseUrl) {
		return url.path[0] ?? "";
	}
	return url.path.length === 0 ? "" : `/${url.path.join("/")}`;
}

export function serializeUrl(url: UrlRecord, excludeFragment = false): string {
	const query = url.query === null ? "" : `?${url.query}`;
	const fragment = url.fragment === null || excludeFragment ? "" : `#${url.fragment}`;
	return serializeSchemeAndAuthority(url) + serializePath(url) + query + fragment;
}
