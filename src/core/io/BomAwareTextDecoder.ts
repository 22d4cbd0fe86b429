let sharedDecoder: BomAwareTextDecoder | null = null;

/** Decodes a resource's body as UTF-8, or as UTF-16 when it starts with that encoding's byte-order mark. */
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
		let decoder: TextDecoder | null = null;
		if (bytes[0] === 0xfe && bytes[1] === 0xff) {
			decoder = this.#utf16be.get();
		} else if (bytes[0] === 0xff && bytes[1] === 0xfe) {
			decoder = this.#utf16le.get();
		}
		return (decoder ?? this.#utf8).decode(bytes);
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
