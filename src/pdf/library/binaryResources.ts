interface BinaryModule {
	default: Uint8Array;
}

/** What the library needs for some files only. Each is decoded when it is first asked for. */
export async function fetchBinaryResource(
	kind: "cmaps" | "standard_fonts" | "wasm",
	name: string,
): Promise<Uint8Array> {
	const module = await importResource(kind, name);
	// The library hands the buffer over to its worker.
	return module.default.slice();
}

function importResource(kind: string, name: string): Promise<BinaryModule> {
	switch (kind) {
		case "cmaps":
			return import(`../../../node_modules/pdfjs-dist/cmaps/${name}.bcmap`);
		case "standard_fonts":
			return name.endsWith(".ttf")
				? import(`../../../node_modules/pdfjs-dist/standard_fonts/${name.slice(0, -4)}.ttf`)
				: import(`../../../node_modules/pdfjs-dist/standard_fonts/${name.slice(0, -4)}.pfb`);
		default:
			return import(`../../../node_modules/pdfjs-dist/wasm/${name.slice(0, -5)}.wasm`);
	}
}
