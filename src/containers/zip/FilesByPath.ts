import { percentDecode } from "../../core/url/percentEncoding.ts";
import { URLUtils } from "../../core/url/URLUtils.ts";
import { readCodePage437AsUtf8 } from "./worker/codePage437.ts";

/** Files by their encoded paths or URLs, which books often spell in another way than archives do. */
export class FilesByPath<T> {
	readonly #byPath = new Map<string, T>();
	/** Made for the first path that isn't just right. */
	#byFoldedPath: Map<string, T> | null = null;

	/** Takes the place of what stands at that path. */
	add(path: string, file: T): void {
		this.#byPath.set(path, file);
		if (this.#byFoldedPath) {
			addSpellings(this.#byFoldedPath, path, file);
		}
	}

	find(path: string): T | null {
		const file = this.#byPath.get(path);
		if (file !== undefined) {
			return file;
		}
		if (!this.#byFoldedPath) {
			this.#byFoldedPath = new Map();
			for (const [otherPath, other] of this.#byPath) {
				addSpellings(this.#byFoldedPath, otherPath, other);
			}
		}
		return this.#byFoldedPath.get(URLUtils.foldPath(path)) ?? null;
	}
}

function addSpellings<T>(byFoldedPath: Map<string, T>, path: string, file: T): void {
	byFoldedPath.set(URLUtils.foldPath(path), file);
	// Some writers use UTF-8 and don't say so: their names were read in the old encoding.
	const name = path.includes("%") ? readCodePage437AsUtf8(percentDecode(path)) : null;
	if (name !== null) {
		byFoldedPath.set(URLUtils.foldPath(encodeURI(name)), file);
	}
}
