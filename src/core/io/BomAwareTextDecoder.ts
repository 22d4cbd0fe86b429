let sharedDecoder: BomAwareTextDecoder | null = null;

/** In an XML declaration, an HTML header or a stylesheet. */
const namedEncoding = /\b(?:encoding|charset)[\s="']+([\w-]+)/i;
const unicodeName = /^(?:ucs|unicode|utf)/i;
const markupStart = /^\s*[<@]/;
const headerLength = 1024;

/**
 * Decodes a resource's body as UTF-8, or as UTF-16 when it starts with that encoding's byte-order mark, or with the "<"
 * of a file whose writer forgot the mark. Books from before EPUB have other encodings.
 */
export class BomAwareTextDecoder {
	readonly #utf8 = new TextDecoder();
	readonly #utf16be = new LazyDecoder("utf-16be");
	readonly #utf16le = new LazyDecoder("utf-16le");

	/** The one decoder of the script. */
	static getInstance(): BomAwareTextDecoder {
		sharedDecoder ??= new BomAwareTextDecoder();
		return sharedDecoder;
	}

	decode(bytes: Uint8Array): string {
		const start = (bytes[0] ?? 0) * 256 + (bytes[1] ?? 0);
		let decoder: TextDecoder | null = null;
		if (start === 0xfeff || start === 0x003c) {
			decoder = this.#utf16be.get();
		} else if (start === 0xfffe || start === 0x3c00) {
			decoder = this.#utf16le.get();
		}
		const text = (decoder ?? this.#utf8).decode(bytes);
		return !decoder && markupStart.test(text) && text.includes("\ufffd")
			? decodeOlderText(bytes, text)
			: text;
	}
}

/** Takes the text that comes out as UTF-8, with signs in place of what can't be read. */
function decodeOlderText(bytes: Uint8Array, text: string): string {
	const name = namedEncoding.exec(text.slice(0, headerLength))?.[1];
	// Editors on Windows used to save so, whatever the first line said. Then no letter beyond ASCII can be read.
	const isFromWindows = !/[^\0-\x7f\ufffd]/.test(text);
	const encoding = name && !unicodeName.test(name) ? name : isFromWindows ? "windows-1252" : null;
	try {
		return encoding && !isUtf8(bytes) ? new TextDecoder(encoding).decode(bytes) : text;
	} catch {
		return text;
	}
}

/** Some texts hold the sign for what couldn't be read before. */
function isUtf8(bytes: Uint8Array): boolean {
	try {
		new TextDecoder("utf-8", { fatal: true }).decode(bytes);
		return true;
	} catch {
		return false;
	}
}

/** Platforms may lack the rarer encodings: that is reported once, and never tried again. */
class LazyDecoder {
	readonly #encoding: string;
	#decoder: TextDecoder | null | undefined;

	constructor(encoding: string) {
		this.#encoding = encoding;
	}

	get(): TextDecoder | null {
		if (this.#decoder === undefined) {
			try {
				this.#decoder = new TextDecoder(this.#encoding);
			} catch (error) {
				this.#decoder = null;
				console.error(error);
			}
		}
		return this.#decoder;
	}
}
