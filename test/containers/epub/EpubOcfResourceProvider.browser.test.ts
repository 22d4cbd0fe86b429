/*
 * Opens small EPUB books and checks what the provider makes of them: which mistakes it tolerates,
 * which files it finds, how it deals with encryption and what it releases at the end. Tests that
 * depend on the archive itself pack one with buildZip and open it through createFromArrayBuffer or
 * a random access source. The others use createBook and replace single files in it. Console output
 * is silenced throughout, and some tests count it.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from "vitest";
import { EpubOcfResourceProvider } from "../../../src/containers/epub/EpubOcfResourceProvider.ts";
import { IdpfObfuscationEncryptionMethod } from "../../../src/containers/epub/IdpfObfuscationEncryptionMethod.ts";
import { ChannelError } from "../../../src/containers/messaging/ChannelError.ts";
import { buildZip } from "../zip/buildZip.ts";
import { type BookParts, createBook, writeContainer, writePackage } from "./createBook.ts";

beforeEach(() => {
	for (const level of ["info", "warn", "error"] as const) {
		vi.spyOn(console, level).mockImplementation(() => {});
	}
});

afterEach(() => {
	vi.restoreAllMocks();
});

/**
 * Turns a rejection into a value that can be matched. A promise that is fulfilled gives a text
 * instead, so a test that expects an error fails when none comes.
 */
const caught = (promise: Promise<unknown>) =>
	promise.then(
		() => "no failure",
		(error) => error,
	);

describe("opening a container", () => {
	// A missing media type is replaced by the usual one, while a wrong one is kept as it stands,
	// line break included; both give a warning. An encryption document that can't be parsed gives
	// a warning too and is then treated like none at all.
	const cases: [name: string, files: BookParts["files"], warnings: number, mediaType: string][] = [
		["with all that it needs", {}, 0, "application/epub+zip"],
		["without a media type", { mimetype: undefined }, 1, "application/epub+zip"],
		[
			"with a line break in its media type",
			{ mimetype: "application/epub+zip\n" },
			1,
			"application/epub+zip\n",
		],
		[
			"with a blank line before an XML declaration",
			{ "META-INF/container.xml": `\n<?xml version="1.0"?>${writeContainer("OEBPS/content.opf")}` },
			0,
			"application/epub+zip",
		],
		["with a broken encryption document", { "META-INF/encryption.xml": "<a" }, 1, "application/epub+zip"],
	];
	it.each(cases)("%s works", async (_name, files, warnings, mediaType) => {
		const { container } = await createBook({ files });
		expect(container.getMimeType()).toBe(mediaType);
		expect(console.warn).toHaveBeenCalledTimes(warnings);
		expect(container.getDrmManager().getXmlEncryptionInfo()).toBeNull();
	});

	/** A book of two chapters with a table of contents, before somebody was careless. */
	const handMade = {
		mimetype: "application/epub+zip",
		"META-INF/container.xml": writeContainer("OEBPS/content.opf"),
		"OEBPS/content.opf": writePackage({
			version: "2.0",
			metadata: '<dc:title>Tom</dc:title><meta name="cover" content="text/b.xhtml"/>',
			manifest: `<item id="a" href="text/a.xhtml" media-type="application/xhtml+xml"/>
				<item id="b" href="text/b.xhtml" media-type="application/xhtml+xml"/>
				<item id="n" href="toc.ncx" media-type="application/x-dtbncx+xml"/>`,
			spineAttributes: 'toc="n"',
			spine: '<itemref idref="a"/><itemref idref="b"/>',
		}),
		"OEBPS/toc.ncx": "<ncx/>",
		"OEBPS/text/a.xhtml": "",
		"OEBPS/text/b.xhtml": "",
	};
	// Makes a change to the texts of all files but leaves their paths alone. A string is replaced
	// at its first occurrence in each file, a pattern with the g flag at every one.
	const within = (from: string | RegExp, to: string) => (files: Record<string, string>) =>
		Object.fromEntries(Object.entries(files).map(([path, text]) => [path, text.replace(from, to)]));
	// Each case spoils the same book in one way, and all the checks below must still hold. In the
	// last case every path gets Tom/ in front, and the __MACOSX entries repeat the file names with
	// useless contents, so they must not be mistaken for the book's files.
	it.each<[name: string, change: (files: Record<string, string>) => Record<string, string>, title?: string]>([
		["without a mistake", (files) => files],
		["with a bare &", within(">Tom<", ">Tom & Jerry<"), "Tom & Jerry"],
		["with names of characters", within(">Tom<", ">Caf&eacute;&nbsp;&lt;3<"), "Café\u00a0<3"],
		["with prefixes that nobody declared", within(/ xmlns:(?:dc|opf)="[^"]*"/g, "")],
		[
			"with a description in HTML",
			within("</metadata>", "<dc:description><p>a<br>b</dc:description></metadata>"),
		],
		["with tags that were never ended", within(/(<(?:item|itemref|meta) [^>]*)\/>/g, "$1>")],
		[
			"of the format before EPUB",
			within("http://www.idpf.org/2007/opf", "http://openebook.org/namespaces/oeb-package/1.0/"),
		],
		[
			"with media types of its own",
			within(/"application\/xhtml\+xml"/g, '"text/x-oeb1-document; charset=utf-8"'),
		],
		["written on Windows", within(/(text|OEBPS)\/(?=\w+\.(?:xhtml|opf))/g, "$1\\")],
		["that doesn't say where its contents are", within(' toc="n"', "")],
		[
			"packed with the folder around it",
			(files) =>
				Object.fromEntries(
					Object.entries(files).flatMap(([path, text]) => [
						[`Tom/${path}`, text],
						[`__MACOSX/Tom/._${path.split("/").pop()}`, "\0"],
					]),
				),
		],
	])("reads a book %s", async (_name, change, title = "Tom") => {
		const archive = buildZip(Object.entries(change(handMade)).map(([path, data]) => ({ path, data })));
		const container = await EpubOcfResourceProvider.createFromArrayBuffer(archive.buffer, true);
		const book = container.getDefaultPublication();
		expect(
			book
				?.getMetadata()
				.getTitles()
				.map(({ content }) => content.value),
		).toEqual([title]);
		// The spine must have both chapters under the standard type, even where the manifest gives
		// them an older one.
		expect(book?.getSpine().map((chapter) => chapter.getMediaType())).toEqual(
			Array(2).fill("application/xhtml+xml"),
		);
		// Holds as well for the case whose spine has lost its toc attribute, so the contents must
		// then be found in another way.
		expect((await book?.fetchNavigationDocument())?.getType()).toBe("ncx");
		// The cover's meta element gives a path where the id of a manifest item is usual. The
		// pattern is open at its start because one case has a folder in front.
		expect(book?.getCoverImageResourceUrl()?.pathname).toMatch(/OEBPS\/text\/b.xhtml$/);
		container.destroy();
	});

	// A # or ? belongs to the name when such a file exists. %2520 is encoded twice: it decodes to
	// %20 and then to a space. The last address leads to /Text/two.xhtml, where nothing is, so the
	// file of the same name in another folder is taken.
	it.each([
		["Chapter #2.xhtml", "OEBPS/Chapter #2.xhtml"],
		["What? No.xhtml", "OEBPS/What? No.xhtml"],
		["My%2520chapter.xhtml", "OEBPS/My chapter.xhtml"],
		["../Text/two.xhtml", "OEBPS/xhtml/two.xhtml"],
	])("finds the file that is meant by %s", async (href, path) => {
		const manifest = `<item id="a" href="${href}" media-type="application/xhtml+xml"/>`;
		const archive = buildZip([
			{ path: "META-INF/container.xml", data: writeContainer("OEBPS/content.opf") },
			{ path: "OEBPS/content.opf", data: writePackage({ manifest, spine: '<itemref idref="a"/>' }) },
			{ path, data: "" },
		]);
		const container = await EpubOcfResourceProvider.createFromArrayBuffer(archive.buffer, true);
		const book = container.getDefaultPublication();
		const [chapter] = book?.getSpine() ?? [];
		expect(decodeURIComponent(chapter?.getContentUrl().pathname ?? "")).toBe(`/${path}`);
		// Only the last # starts the fragment here: in "OEBPS/Chapter #2.xhtml#part" the first one
		// is part of the file's name.
		const link = book?.getEpubResourceProvider().resolveUrl(`OEBPS/${href}#part`);
		expect(link?.href).toBe(`${chapter?.getContentUrl()}#part`);
		container.destroy();
	});

	it("keeps the addresses of files whose archive doesn't say that its names are UTF-8", async () => {
		// Two folders have a file a.xhtml, so the file name alone doesn't tell which one is meant.
		const paths = ["Größe/toc.xhtml", "Größe/a.xhtml", "Länge/a.xhtml"];
		const writeItem = (path: string) =>
			`<item id="${path}" href="${path}" media-type="application/xhtml+xml"/>`;
		// Flags of 0 leave out the mark for UTF-8 names, so the reader can't rely on the archive
		// to know how the umlauts are encoded.
		const archive = buildZip([
			{ path: "META-INF/container.xml", data: writeContainer("content.opf") },
			{ path: "content.opf", data: writePackage({ manifest: paths.map(writeItem).join("") }) },
			...paths.map((path) => ({ path, flags: 0 })),
		]);
		const container = await EpubOcfResourceProvider.createFromArrayBuffer(archive.buffer, true);
		const book = container.getDefaultPublication();
		// The second link has other capitals and writes its ö as a letter with a combining mark,
		// yet it must lead to the same document.
		for (const link of ["Größe/toc.xhtml", "GRO\u0308ße/TOC.xhtml"]) {
			const contents = book?.getContentDocumentByUrl(link)?.getContentUrl();
			expect(decodeURIComponent(contents?.pathname ?? "")).toBe("/Größe/toc.xhtml");
		}
		container.destroy();
	});

	it("shows no other volume's chapter in place of a missing one", async () => {
		// Both chapters are in the manifest, but only the first volume's file is in the archive.
		// Looking for a file of the same name would find 1/a.xhtml, which belongs to another item
		// and must not be served for 2/a.xhtml.
		const manifest = [1, 2]
			.map((volume) => `<item id="v${volume}" href="${volume}/a.xhtml" media-type="application/xhtml+xml"/>`)
			.join("");
		const archive = buildZip([
			{ path: "META-INF/container.xml", data: writeContainer("content.opf") },
			{ path: "content.opf", data: writePackage({ manifest, spine: '<itemref idref="v2"/>' }) },
			{ path: "1/a.xhtml", data: "" },
		]);
		const container = await EpubOcfResourceProvider.createFromArrayBuffer(archive.buffer, true);
		const provider = container.getDefaultPublication()?.getEpubResourceProvider();
		expect(await caught(provider?.fetch("2/a.xhtml#part") ?? Promise.resolve())).toMatchObject({
			message: expect.stringContaining("RESOURCE_NOT_FOUND"),
		});
		container.destroy();
	});

	it("passes over packages that cannot be read", async () => {
		const { container } = await createBook({
			files: {
				"META-INF/container.xml": writeContainer("missing.opf", "broken.opf", "OEBPS/content.opf", "b.opf"),
				"broken.opf": writePackage({}).replace("unique-identifier", "x"),
				"b.opf": writePackage({}),
			},
		});
		// The first package isn't in the archive and the second lacks its unique-identifier
		// attribute. Each costs one logged error, and the remaining two keep the order of the
		// container document.
		expect(
			container.getPublications().map((publication) => publication.getOpfDocumentUrl().pathname),
		).toEqual(["/OEBPS/content.opf", "/b.opf"]);
		expect(console.error).toHaveBeenCalledTimes(2);
	});

	it("reads packages of many thousand files whole", async () => {
		const manifest = Array.from(
			{ length: 12_000 },
			(_, i) => `<item id="i${i}" href="${i}" media-type="a/b"/>`,
		);
		const { publication } = await createBook({ manifest: manifest.join("") });
		expect(publication.getEpubResourceProvider().getResourceManifest()).toHaveLength(12_000);
	});

	it("that has no list of packages fails, and lets go of the archive", async () => {
		const onDestroy = vi.fn();
		const error = await caught(createBook({ files: { "META-INF/container.xml": undefined } }, onDestroy));
		expect(error).toMatchObject({ errorType: "RESOURCE_NOT_FOUND" });
		expect(onDestroy).toHaveBeenCalledTimes(1);

		// The caller gets no container that could be destroyed, so a failed opening has to end the
		// worker by itself.
		const terminate = vi.spyOn(Worker.prototype, "terminate");
		const archive = buildZip([{ path: "mimetype", data: "application/epub+zip" }]);
		await caught(EpubOcfResourceProvider.createFromArrayBuffer(archive.buffer, true));
		expect(terminate).toHaveBeenCalledTimes(1);
	});

	it("takes two requests, however long the book is", async () => {
		const small = buildZip([
			{ path: "mimetype", data: "application/epub+zip" },
			{ path: "META-INF/container.xml", data: writeContainer("OEBPS/content.opf") },
			{ path: "OEBPS/content.opf", data: writePackage({}) },
			{ path: "OEBPS/film.mp4", data: "" },
		]);
		// The film is a hole of two gigabytes before the directory, which only its end record knows of.
		const hole = 2 ** 31;
		// An end record without a comment takes the last 22 bytes of an archive, and the offset of
		// the directory stands at byte 16 of it. The new offset is too large for a signed 32-bit
		// number but fits the unsigned field.
		const endRecord = new DataView(small.buffer, small.length - 22);
		const directoryStart = endRecord.getUint32(16, true);
		endRecord.setUint32(16, directoryStart + hole, true);
		const ranges: string[] = [];
		const source = {
			// The hole exists only in this size and in the offset; no memory is taken for it.
			getSize: () => small.length + hole,
			async fetchChunk(start: number, end: number) {
				ranges.push(`${start}-${end}`);
				const bytes = new Uint8Array(end - start);
				// A request from 0 gets the true beginning of the archive. Any other gets the
				// directory and the end record, set against the end of the range with zeros before
				// them.
				const part = start === 0 ? small.subarray(0, end) : small.subarray(directoryStart);
				bytes.set(part, bytes.length - part.length);
				return bytes;
			},
		};
		const container = await EpubOcfResourceProvider.createFromRandomAccessDataSource(source);
		expect(container.getDefaultPublication()?.getSpine()).toEqual([]);
		// The first request reads the tail with the directory. The second starts at 0 and stops
		// short of the directory, so the small files arrive together and the hole is never asked
		// for.
		expect(ranges).toEqual([`${source.getSize() - 65578}-${source.getSize()}`, `0-${directoryStart - 44}`]);
		container.destroy();
	});

	it("ends its publications with it, once", async () => {
		const onDestroy = vi.fn();
		const { container, publication } = await createBook({}, onDestroy);
		container.destroy();
		// A second call must do nothing; otherwise the archive would be released twice.
		container.destroy();
		expect(onDestroy).toHaveBeenCalledTimes(1);
		expect([publication.isDestroyed(), container.getDefaultPublication()]).toEqual([true, null]);
	});
});

/** Hosts store reading positions under these values. */
describe("a publication's hash", () => {
	const signature = "0123456789abcdef0123456789abcdef01234567";
	const cases: [name: string, signature: string, hash: string][] = [
		["the archive's digest", signature, "83dfd195b2e1a14453bdbe0f07f9c6addefa83e6"],
		[
			"the archive's URL",
			`com.lumestra.zipstream://${signature}/`,
			"7b735b3d70e9d5f3d11cf7fa1e43935d3ebdce1e",
		],
		[
			"its identifier",
			"urn:uuid:9c2c9ef3-6d0c-4b64-9d5f-0d3b9b1a2f11",
			"64b108b920f26cd4976458f49f6c28df985cfb30",
		],
		["its title", "Moby Dick", "c0f54c1061402ec4bcd2159f9acf2b22ca5a19fb"],
	];
	it.each(cases)("stays what it was for a container known by %s", async (_name, ocfSignature, hash) => {
		// Only the backing provider is taken from this book. It is opened again under each
		// signature, so the expected hashes differ because of the signature alone. A changed hash
		// would leave stored positions without their book.
		const { backing } = await createBook({});
		const container = await EpubOcfResourceProvider.createFromBackingResourceProvider(backing, ocfSignature);
		expect(container.getDefaultPublication()?.getHashSignature()).toBe(hash);
	});
});

describe("encrypted resources", () => {
	const encryption = (
		algorithm: string,
		uri: string,
	) => `<EncryptedData xmlns="http://www.w3.org/2001/04/xmlenc#">
		<EncryptionMethod Algorithm="${algorithm}"/><CipherData><CipherReference URI="${uri}"/></CipherData></EncryptedData>`;
	const font = Uint8Array.from({ length: 1100 }, (_, index) => index);
	const files = {
		"META-INF/encryption.xml": `<encryption>${encryption("http://www.idpf.org/2008/embedding", "a.otf")}
			${encryption("unknown", "b.bin")}</encryption>`,
		"a.otf": font,
		"b.bin": "b",
	};

	it("restores obfuscated fonts with the identifier's digest, white space left out", async () => {
		const { container, publication } = await createBook({ files });
		const restored = await (await publication.getEpubResourceProvider().fetch("a.otf")).asUint8Array();
		const key = new Uint8Array(await crypto.subtle.digest("SHA-1", new TextEncoder().encode("urn:x1")));
		// The key has 20 bytes and starts over after them: byte 1039 is combined with key byte 19,
		// and byte 1040 is the first to stay as it is.
		const expected = font.map((byte, index) => (index < 1040 ? byte ^ (key[index % 20] ?? 0) : byte));
		expect(restored).toEqual(expected);
		const method = new IdpfObfuscationEncryptionMethod(container);
		// XOR undoes itself, so a second pass gives the stored bytes back. Ten bytes also show
		// that data shorter than the key works.
		expect(await method.decrypt(restored.subarray(0, 10))).toEqual(font.subarray(0, 10));
	});

	it("are known as such when the list of them got lost once on its way", async () => {
		const { backing } = await createBook({ files });
		// Bound before the spy takes its place; otherwise the mock would call itself.
		const fetch = backing.fetch.bind(backing);
		let losses = 0;
		// Losses are counted only for addresses with "encryption" in them, so the first such
		// request fails, later ones succeed and all others pass untouched.
		vi.spyOn(backing, "fetch").mockImplementation((url) =>
			String(url).includes("encryption") && losses++ === 0
				? Promise.reject(new ChannelError("zip", "TIMEOUT"))
				: fetch(url),
		);
		const container = await EpubOcfResourceProvider.createFromBackingResourceProvider(backing, "");
		expect(container.getDrmManager().isEncrypted("test://book/a.otf")).toBe(true);
	});

	it("never lets the encrypted bytes through where they can be decrypted", async () => {
		const { container } = await createBook({ files });
		const isSupported = () =>
			["a.otf#x", "b.bin", "mimetype"].map((url) => container.isUrlSupportedByBrowser(url));
		// The font needs decryption, so the browser can't load it by itself, and the fragment
		// doesn't hide that. b.bin is encrypted too, but no method is known for its algorithm, so
		// it isn't held back.
		expect(isSupported()).toEqual([false, true, true]);
		const range = { start: 0, end: 1 };
		// A part of a file that has to be decrypted is refused instead of being served encrypted.
		expect(await caught(container.fetch("a.otf", { range }))).toMatchObject({
			errorType: "BYTE_RANGES_NOT_SUPPORTED",
		});
		container.disableBuiltInEncryptionMethods();
		// Disabling the methods twice must be the same as doing it once.
		container.disableBuiltInEncryptionMethods();
		expect(isSupported()).toEqual([true, true, true]);
		const response = await container.fetch("a.otf");
		// The fetch itself succeeds; the missing method shows only when the bytes are read.
		expect(await caught(response.asUint8Array())).toMatchObject({
			errorType: "ENCRYPTION_ALGORITHM_NOT_SUPPORTED",
		});
	});

	it("fails for a font when the book has no identifier", async () => {
		// The package still names "uid" as its identifier, but no element has that id any more.
		// The book opens all the same, and the failure comes when the font's bytes are read and no
		// key can be made.
		const text = writePackage({}).replace('id="uid"', "");
		const { container } = await createBook({ files: { ...files, "OEBPS/content.opf": text } });
		expect(await caught((await container.fetch("a.otf")).asUint8Array())).toMatchObject({
			errorType: "IDPF_OBFUSCATION_DECRYPTION_FAILED",
			errorMessage: "Unique identifier missing",
		});
	});
});
