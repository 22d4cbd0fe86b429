/** Nobody knows beforehand how fast a voice speaks: this is a calm reader. */
const charactersPerMinute = 727;

export const msPerCharacter = 60_000 / charactersPerMinute;

/** The character of a spoken text that is reached after a time, its end at most. */
export function getCharIndexAt(offsetMs: number, text: string): number {
	return Math.min(Math.round(offsetMs / msPerCharacter), text.length);
}
