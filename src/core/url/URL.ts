import { PercentEncodeSet, percentEncode } from "./percentEncoding.ts";
import { PlatformUrl } from "./platformUrl.ts";
import { parsePairs, URLSearchParams } from "./URLSearchParams.ts";
import { parseUrl } from "./urlParser.ts";
import {
	cannotHaveCredentialsOrPort,
	serializeHostAndPort,
	serializeOrigin,
	serializePath,
	serializeUrl,
	type UrlRecord,
} from "./urlRecord.ts";
import { setFragment, setHost, setPath, setPort, setQuery, setScheme } from "./urlSetters.ts";

type ObjectUrlSource = Parameters<typeof PlatformUrl.createObjectURL>[0];

/** A URL that reads the same on every web view. It takes the place of the page's global class. */
export class URL {
	/** For `URLUtils`; others use the accessors. */
	record: UrlRecord;
	#searchParams: QueryParams | null = null;

	/** Throws a `TypeError` when the URL is not valid. An undefined base is none. */
	constructor(url: string | URL, base?: string | URL) {
		this.record = parseOrThrow(String(url), base === undefined ? null : parseBase(String(base)));
	}

	/** Only the platform can make object URLs. */
	static createObjectURL(source: ObjectUrlSource): string {
		return PlatformUrl.createObjectURL(source);
	}

	static revokeObjectURL(url: string): void {
		PlatformUrl.revokeObjectURL(url);
	}

	static canParse(url: string | URL, base?: string | URL): boolean {
		return URL.parse(url, base) !== null;
	}

	/** Like the constructor, with null in place of an exception. */
	static parse(url: string | URL, base?: string | URL): URL | null {
		try {
			return new URL(url, base);
		} catch {
			return null;
		}
	}

	/** The record then belongs to the new URL. */
	static fromRecord(record: UrlRecord): URL {
		const url = new URL("about:blank");
		url.record = record;
		return url;
	}

	get hash(): string {
		return this.record.fragment ? `#${this.record.fragment}` : "";
	}

	set hash(value: string) {
		setFragment(this.record, String(value));
	}

	get host(): string {
		return serializeHostAndPort(this.record);
	}

	set host(value: string) {
		if (!this.record.cannotBeABaseUrl) {
			setHost(this.record, String(value), false);
		}
	}

	get hostname(): string {
		return this.record.host ?? "";
	}

	set hostname(value: string) {
		if (!this.record.cannotBeABaseUrl) {
			setHost(this.record, String(value), true);
		}
	}

	get href(): string {
		return serializeUrl(this.record);
	}

	/** Throws a `TypeError` when the URL is not valid. */
	set href(value: string) {
		this.record = parseOrThrow(String(value), null);
		this.#searchParams?.readQuery();
	}

	get origin(): string {
		const { scheme, path } = this.record;
		if (scheme !== "blob") {
			return serializeOrigin(this.record);
		}
		// A blob URL of a blob URL has the origin of the innermost.
		const source = parseUrl((path[0] ?? "").replace(/^(?: *blob:)+/i, ""), null);
		return source ? serializeOrigin(source) : "null";
	}

	get password(): string {
		return this.record.password;
	}

	set password(value: string) {
		if (!cannotHaveCredentialsOrPort(this.record)) {
			this.record.password = percentEncode(String(value), PercentEncodeSet.USERINFO);
		}
	}

	get pathname(): string {
		return serializePath(this.record);
	}

	set pathname(value: string) {
		if (!this.record.cannotBeABaseUrl) {
			setPath(this.record, String(value));
		}
	}

	get port(): string {
		return String(this.record.port ?? "");
	}

	set port(value: string) {
		if (cannotHaveCredentialsOrPort(this.record)) {
			return;
		}
		if (value === "") {
			this.record.port = null;
		} else {
			setPort(this.record, String(value));
		}
	}

	get protocol(): string {
		return `${this.record.scheme}:`;
	}

	set protocol(value: string) {
		setScheme(this.record, String(value));
	}

	get search(): string {
		return this.record.query ? `?${this.record.query}` : "";
	}

	set search(value: string) {
		setQuery(this.record, String(value));
		this.#searchParams?.readQuery();
	}

	/** Changes of the parameters change the URL, and the reverse. */
	get searchParams(): URLSearchParams {
		this.#searchParams ??= new QueryParams(this);
		return this.#searchParams;
	}

	get username(): string {
		return this.record.username;
	}

	set username(value: string) {
		if (!cannotHaveCredentialsOrPort(this.record)) {
			this.record.username = percentEncode(String(value), PercentEncodeSet.USERINFO);
		}
	}

	toJSON(): string {
		return this.href;
	}

	toString(): string {
		return this.href;
	}
}

class QueryParams extends URLSearchParams {
	readonly #url: URL;

	constructor(url: URL) {
		super();
		this.#url = url;
		this.readQuery();
	}

	readQuery(): void {
		this.pairs = parsePairs(this.#url.record.query ?? "");
	}

	protected override changed(): void {
		this.#url.record.query = this.toString() || null;
	}
}

// The links of a chapter are all resolved against the same base.
let lastBase: { text: string; record: UrlRecord } | null = null;

function parseBase(text: string): UrlRecord {
	if (lastBase?.text !== text) {
		lastBase = { text, record: parseOrThrow(text, null) };
	}
	return lastBase.record;
}

function parseOrThrow(text: string, base: UrlRecord | null): UrlRecord {
	const record = parseUrl(text, base);
	if (!record) {
		throw new TypeError(`Invalid URL: ${text.slice(0, 200)}`);
	}
	return record;
}
