/** Of Latin-1 characters, all within the file. */
export function hasText(view: DataView, offset: number, text: string): boolean {
	return Array.from(text).every(
		(character, index) => view.getUint8(offset + index) === character.charCodeAt(0),
	);
}
