/*
 * Checks a wrapper that validates fonts as they are read. A font file is built in memory, sound or
 * broken according to its shape, and served through a stub provider. The fetch succeeds in either
 * case: a broken font fails when its bytes are asked for, while fonts of another version and
 * resources that are no fonts pass.
 */
import { describe, expect, it, vi } from "vitest";
import type { IResourceProvider } from "../../../../src/core/io/resource.ts";
import { Uint8ArrayResourceResponse } from "../../../../src/core/io/resourceResponses.ts";
import { Logger } from "../../../../src/core/logging/Logger.ts";
import { FontCheckingResourceProvider } from "../../../../src/epub/documents/resources/FontCheckingResourceProvider.ts";

const woffVersion = 0x774f4646;
const offsetReason = "Invalid table record offset, file: ";

interface FontShape {
	version?: number;
	tables: number;
	/** Of each table, beyond what the file has room for. */
	excess?: number;
	size?: number;
}

function createFont({ version = 0x00010000, tables, excess = 0, size }: FontShape): Uint8Array {
	// Room for a header of 12 bytes, 16 for each directory entry, and 4 bytes of data that all
	// tables share. Two tables make 48 bytes with the data at 44, so an excess of 1 lets each
	// table end at 49.
	const view = new DataView(new ArrayBuffer(12 + tables * 16 + 4));
	view.setUint32(0, version);
	view.setUint16(4, tables);
	for (let table = 0; table < tables; table++) {
		view.setUint32(12 + table * 16 + 8, view.byteLength - 4);
		view.setUint32(12 + table * 16 + 12, 4 + excess);
	}
	// Without a size, the slice keeps the whole file. With two tables, size 30 cuts into the
	// second entry, which begins at 28, and size 5 cuts into the table count at 4.
	return new Uint8Array(view.buffer).slice(0, size);
}

function fetchThroughCheck(bytes: Uint8Array, mediaType = "font/truetype") {
	const response = new Uint8ArrayResourceResponse({ url: "http://b.test/f.ttf", mediaType }, [bytes]);
	const provider = { fetch: async () => response } as unknown as IResourceProvider;
	return { response, checked: new FontCheckingResourceProvider(provider).fetch("f.ttf") };
}

describe("a font", () => {
	it.each<[string, FontShape]>([
		["whose last table ends with the file", { tables: 256 }],
		["of another kind", { version: woffVersion, tables: 300, excess: 1 }],
		["of another kind, shorter than a header", { version: woffVersion, tables: 0, size: 3 }],
	])("%s is delivered unchanged", async (_, shape) => {
		const font = createFont(shape);
		expect(await (await fetchThroughCheck(font).checked).asUint8Array()).toEqual(font);
	});

	it.each<[string, string, FontShape, string]>([
		["with too many tables", "font/truetype", { tables: 257 }, "Got too many OTF tables: 257, file: "],
		["with a table beyond the end", "font/otf", { tables: 2, excess: 1 }, offsetReason],
		["cut off in its directory", "application/font-sfnt", { tables: 2, size: 30 }, offsetReason],
		["cut off in its header", "application/x-font-ttf", { tables: 2, size: 5 }, offsetReason],
	])("%s is refused, called %s", async (_, mediaType, shape, reason) => {
		const log = vi.spyOn(Logger, "logError").mockImplementation(() => {});
		const response = await fetchThroughCheck(createFont(shape), mediaType).checked;
		await expect(response.asUint8Array()).rejects.toMatchObject({
			errorType: "INVALID_OPENTYPE_FONT",
			errorMessage: "Skipping font: http://b.test/f.ttf",
		});
		// The rejection says no more than that the font is skipped; the exact reason goes to the
		// log.
		expect(log.mock.calls[0]?.[0]).toMatchObject({ errorMessage: `${reason}http://b.test/f.ttf` });
		log.mockRestore();
	});
});

it("passes other resources on as they are", async () => {
	const { response, checked } = fetchThroughCheck(new Uint8Array(3), "image/png");
	expect(await checked).toBe(response);
});
