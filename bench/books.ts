import { existsSync, readFileSync } from "node:fs";
import { join } from "node:path";
import { crc32, deflateSync } from "node:zlib";
import { createEpub } from "../dev/sampleBook/build.mjs";
import { createChapter, createNovel, createRandom } from "./texts.ts";

/** A public book or PDF, which is not part of the repository. */
export function readSample(path: string): Buffer {
	const file = join("samples", path);
	if (!existsSync(file)) {
		const error = new Error(file);
		error.name = "MissingSample";
		throw error;
	}
	return readFileSync(file);
}

export interface BookParts {
	/** XHTML documents in reading order. */
	chapters: string[];
	/** Entries of the table of contents, such as "1.xhtml#c5". */
	contents?: string[];
	/** Length of a film that the book holds and no page shows. */
	filmLength?: number;
	/** PNG files by their names. */
	pictures?: Record<string, Buffer>;
}

export function createBook({
	chapters,
	contents = ["0.xhtml"],
	filmLength = 0,
	pictures = {},
}: BookParts): Buffer {
	const items = chapters.map(
		(_, index) => `<item id="i${index}" href="${index}.xhtml" media-type="application/xhtml+xml"/>`,
	);
	for (const name of Object.keys(pictures)) {
		items.push(`<item id="${name}" href="${name}" media-type="image/png"/>`);
	}
	const entries = contents.map((href, index) => `<li><a href="${href}">Entry ${index}</a></li>`);
	const files: Record<string, string> = {
		"META-INF/container.xml": `<container version="1.0" xmlns="urn:oasis:names:tc:opendocument:xmlns:container">
			<rootfiles><rootfile full-path="book.opf" media-type="application/oebps-package+xml"/></rootfiles></container>`,
		"book.opf": `<package xmlns="http://www.idpf.org/2007/opf" version="3.0" unique-identifier="id">
			<metadata xmlns:dc="http://purl.org/dc/elements/1.1/"><dc:identifier id="id">bench</dc:identifier>
			<dc:title>Made for a benchmark</dc:title><dc:language>en</dc:language></metadata>
			<manifest>${items.join("")}<item id="nav" href="nav.xhtml" properties="nav" media-type="application/xhtml+xml"/>
			<item id="film" href="film.mp4" media-type="video/mp4"/></manifest>
			<spine>${chapters.map((_, index) => `<itemref idref="i${index}"/>`).join("")}</spine></package>`,
		"nav.xhtml": `<html xmlns="http://www.w3.org/1999/xhtml" xmlns:epub="http://www.idpf.org/2007/ops">
			<head><title>Contents</title></head><body><nav epub:type="toc"><ol>${entries.join("")}</ol></nav></body></html>`,
		...Object.fromEntries(chapters.map((text, index) => [`${index}.xhtml`, text])),
	};
	return createEpub([
		...Object.entries(files).map(([name, text]) => ({ name, bytes: Buffer.from(text) })),
		{ name: "film.mp4", bytes: Buffer.alloc(filmLength), stored: true },
		...Object.entries(pictures).map(([name, bytes]) => ({ name, bytes })),
	]);
}

/** Twenty pictures of a megabyte each in one chapter, with a little text between them. */
export function createPictureBook(): Buffer {
	const names = Array.from({ length: 20 }, (_, index) => `${index}.png`);
	const pictures = Object.fromEntries(names.map((name, index) => [name, createPicture(600, index + 1)]));
	const images = names.map((name) => `<p><img src="${name}" alt=""/></p>`);
	const chapter = createChapter(4000).replace(/(?=<\/body>)/, images.join("<p>Text</p>"));
	return createBook({ chapters: [chapter], pictures });
}

/** A square of noise, which can't be packed. */
function createPicture(size: number, seed: number): Buffer {
	const random = createRandom(seed);
	const rowLength = size * 3 + 1;
	const rows = Uint8Array.from({ length: size * rowLength }, (_, index) =>
		index % rowLength === 0 ? 0 : random() * 256,
	);
	const header = [0, 0, size >> 8, size & 255, 0, 0, size >> 8, size & 255, 8, 2, 0, 0, 0];
	return Buffer.concat([
		Buffer.from("\x89PNG\r\n\x1a\n", "latin1"),
		createChunk("IHDR", Uint8Array.from(header)),
		createChunk("IDAT", deflateSync(rows)),
		createChunk("IEND", new Uint8Array()),
	]);
}

function createChunk(name: string, bytes: Uint8Array): Buffer {
	const body = Buffer.concat([Buffer.from(name), bytes]);
	const [length, checksum] = [Buffer.alloc(4), Buffer.alloc(4)];
	length.writeUInt32BE(bytes.length);
	checksum.writeUInt32BE(crc32(body));
	return Buffer.concat([length, body, checksum]);
}

/** A novel in one document, listed at its start, 10 %, 50 % and 100 %, and a short chapter behind it. */
export function createNovelBook(length = 1_200_000): Buffer {
	const { text, numberOfSections } = createNovel(length);
	const contents = [0, 0.1, 0.5, 1].map((part) => `0.xhtml#c${Math.floor((numberOfSections - 1) * part)}`);
	return createBook({ chapters: [text, createChapter(5000, 2)], contents: [...contents, "1.xhtml"] });
}

/** Chapters of the same length, all in the contents. */
export function createBookOfChapters(numberOfChapters: number, length: number): Buffer {
	const chapters = Array.from({ length: numberOfChapters }, (_, index) => createChapter(length, index + 1));
	return createBook({ chapters, contents: chapters.map((_, index) => `${index}.xhtml`) });
}
