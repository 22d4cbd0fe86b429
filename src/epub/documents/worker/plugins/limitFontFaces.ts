import { getOrCreate } from "../../../../core/collections/getOrCreate.ts";
import { chapterLimits } from "../../preparation/limits/chapterLimits.ts";
import type { CssDescriptorRule } from "../cssRules.ts";
import { parseWords, splitList } from "../cssValues.ts";
import { getFamilyName } from "./getFamilyName.ts";

const lastCharacter = 0x10ffff;

/** Empties the faces whose characters too many others of their family have. */
export function limitFontFaces(faces: readonly CssDescriptorRule[]): void {
	const families = new Map<string, CssDescriptorRule[]>();
	for (const face of faces) {
		getOrCreate(families, getFamilyName(face).toLowerCase(), () => []).push(face);
	}
	for (const family of families.values()) {
		if (family.length > chapterLimits.facesOfCharacter) {
			const counts = new Uint8Array(lastCharacter + 1);
			for (const face of family) {
				face.declarations = hasRoom(counts, face) ? face.declarations : [];
			}
		}
	}
}

/** Counts the characters of the face, up to the first one that has enough. */
function hasRoom(counts: Uint8Array, face: CssDescriptorRule): boolean {
	for (const [first, last] of readRanges(face)) {
		for (let character = first; character <= last; character++) {
			const count = counts[character] ?? 0;
			if (count >= chapterLimits.facesOfCharacter) {
				return false;
			}
			counts[character] = count + 1;
		}
	}
	return true;
}

/** What browsers can't read stands for all characters, as nothing does. */
function readRanges({ declarations }: CssDescriptorRule): [first: number, last: number][] {
	const values = declarations.filter(({ name }) => name === "unicode-range").map(({ value }) => value);
	return splitList(values.join()).map((text) => {
		const [range, ...others] = parseWords(text);
		return range?.kind === "unicode-range" &&
			others.length === 0 &&
			range.firstCodePoint <= range.lastCodePoint &&
			range.lastCodePoint <= lastCharacter
			? [range.firstCodePoint, range.lastCodePoint]
			: [0, lastCharacter];
	});
}
