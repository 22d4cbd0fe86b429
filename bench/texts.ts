/** The same numbers on every run, from 0 up to 1. */
export function createRandom(seed = 1): () => number {
	let state = seed;
	return () => {
		state = (Math.imul(state, 1103515245) + 12345) >>> 0;
		return state / 2 ** 32;
	};
}

/** Paragraphs of made-up words, some frequent and most rare, as in a novel. */
export function createParagraphs(length: number, seed = 1): string[] {
	const random = createRandom(seed);
	const words = Array.from({ length: 5000 }, () =>
		Math.floor(random() * 36 ** (2 + random() * 5))
			.toString(36)
			.replace(/\d/g, "e"),
	);
	const paragraphs: string[] = [];
	for (let written = 0; written < length; ) {
		const text = Array.from(
			{ length: 20 + Math.floor(random() * 150) },
			() => words[Math.floor(random() ** 4 * words.length)],
		).join(" ");
		paragraphs.push(`${text}.`);
		written += text.length + 8;
	}
	return paragraphs;
}

function wrap(title: string, body: string): string {
	return `<html xmlns="http://www.w3.org/1999/xhtml"><head><title>${title}</title></head><body>${body}</body></html>`;
}

/** A chapter of about this many characters, its paragraphs side by side. */
export function createChapter(length: number, seed = 1): string {
	const paragraphs = createParagraphs(length, seed).map((text) => `<p>${text}</p>`);
	return wrap(`Chapter ${seed}`, `<h1>Chapter ${seed}</h1>${paragraphs.join("\n")}`);
}

const paragraphsInSection = 20;

/** A whole novel in one document, as some books come. Its chapters are sections "c0", "c1" and so on. */
export function createNovel(length: number): { text: string; numberOfSections: number } {
	const paragraphs = createParagraphs(length);
	const sections: string[] = [];
	for (let start = 0; start < paragraphs.length; start += paragraphsInSection) {
		const texts = paragraphs.slice(start, start + paragraphsInSection);
		const number = sections.length;
		sections.push(
			`<section id="c${number}"><h2>Chapter ${number}</h2>${texts.map((text) => `<p>${text}</p>`).join("")}</section>`,
		);
	}
	return { text: wrap("Novel", sections.join("\n")), numberOfSections: sections.length };
}
