// Sample books with media overlays often come without their sound.
import { mkdirSync, readFileSync, writeFileSync } from "node:fs";
import { basename, join, posix } from "node:path";
import { createEpub } from "./sampleBook/build.mjs";
import { readZipEntries } from "./zipEntries.mjs";

/** 26 ms of silence as MP3, at 32 kbit/s. */
const frame = Buffer.concat([Buffer.from([0xff, 0xfb, 0x10, 0xc0]), Buffer.alloc(100)]);
const framesPerHalfHour = 68_906;

/**
 * Writes a copy of an EPUB into the folder, in which half an hour of silence stands for each audio file that the
 * book names and lacks. Answers the path of the book to read: the given one when nothing is missing.
 */
export function fillNarration(book, folder) {
	const bytes = readFileSync(book);
	if (bytes.subarray(0, 2).toString() !== "PK") {
		return book;
	}
	const entries = readZipEntries(bytes);
	const missing = findAudioFiles(entries).filter((name) => !entries.has(name));
	if (missing.length === 0) {
		return book;
	}
	const silence = Buffer.alloc(frame.length * framesPerHalfHour, frame);
	const target = join(folder, `narrated-${basename(book)}`);
	mkdirSync(folder, { recursive: true });
	entries.delete("mimetype");
	const files = Array.from(entries, ([name, read]) => ({ name, bytes: read() }));
	writeFileSync(
		target,
		createEpub([...files, ...missing.map((name) => ({ name, bytes: silence, stored: true }))]),
	);
	return target;
}

function findAudioFiles(entries) {
	return Array.from(entries.keys())
		.filter((name) => name.endsWith(".opf"))
		.flatMap((name) => {
			const items =
				entries
					.get(name)()
					.toString()
					.match(/<item\s[^>]*media-type="audio\/[^>]*>/g) ?? [];
			return items.flatMap((item) => {
				const href = /\shref="([^"]+)"/.exec(item)?.[1];
				return href ? posix.join(posix.dirname(name), decodeURI(href)) : [];
			});
		});
}
