/*
 * Undoes the XOR masking of embedded fonts with a key hashed from the publication's unique
 * identifier. The key is made on the first call to decrypt and kept for later ones, so the
 * container must have its default publication by then.
 */
import { Sha1 } from "../../core/digest/Sha1.ts";
import type { IEncryptionMethod } from "../../core/drm/DrmManager.ts";
import type { EpubOcfResourceProvider } from "./EpubOcfResourceProvider.ts";
import { EpubPublicationError, EpubPublicationErrorType } from "./EpubPublicationError.ts";

export const idpfObfuscationAlgorithm = "http://www.idpf.org/2008/embedding";

/** Only the beginning of a font is obfuscated. */
const obfuscatedLength = 1040;

/** Restores fonts that were made unusable outside their book. */
export class IdpfObfuscationEncryptionMethod implements IEncryptionMethod {
	readonly #container: EpubOcfResourceProvider;
	#key: Uint8Array | null = null;

	constructor(container: EpubOcfResourceProvider) {
		this.#container = container;
	}

	getName(): string {
		return idpfObfuscationAlgorithm;
	}

	async decrypt(bytes: Uint8Array): Promise<Uint8Array> {
		this.#key ??= this.#createKey();
		const key = this.#key;
		// A copy, so the caller's bytes stay as they were. Bytes after the masked beginning pass
		// through unchanged, and a shorter font is masked to its end.
		const restored = bytes.slice();
		for (let index = 0; index < Math.min(restored.length, obfuscatedLength); index++) {
			// XOR undoes itself. The key repeats: a SHA-1 digest has 20 bytes, so byte 20 meets
			// key byte 0 again.
			restored[index] = (restored[index] ?? 0) ^ (key[index % key.length] ?? 0);
		}
		return restored;
	}

	#createKey(): Uint8Array {
		const publication = this.#container.getDefaultPublication();
		if (!publication) {
			throw createError("No default publication found");
		}
		const identifier = publication.getMetadata().getUniqueIdentifier();
		if (!identifier) {
			throw createError("Unique identifier missing");
		}
		const sha1 = new Sha1();
		// White space doesn't count, so an identifier broken over lines gives the same key.
		sha1.append(identifier.content.value.replace(/[ \t\r\n]/g, ""));
		return sha1.digestToUint8Array();
	}
}

function createError(message: string): EpubPublicationError {
	return new EpubPublicationError(EpubPublicationErrorType.IDPF_OBFUSCATION_DECRYPTION_FAILED, message);
}
