import { insertScript } from "../../core/platform/insertScript.ts";
import { Base64 } from "../../core/util/Base64.ts";

export type LibraryFileKind = "cmaps" | "standard_fonts" | "wasm";

const files: Record<string, string | undefined> = {};
window.lumestraPdfFiles = files;

/** Brings what the library needs for some PDFs only: character maps, fonts and decoders. */
export async function fetchLibraryFile(kind: LibraryFileKind, name: string): Promise<Uint8Array> {
	const path = `pdf/${kind}/${name}`;
	await insertScript(`${path}.js`);
	const text = files[path];
	delete files[path];
	if (text === undefined) {
		throw new Error(`${path}.js is missing beside the reader page`);
	}
	return Base64.decode(text);
}
