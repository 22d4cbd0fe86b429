const upperHalf =
	"ÇüéâäàåçêëèïîìÄÅÉæÆôöòûùÿÖÜ¢£¥₧ƒáíóúñÑªº¿⌐¬½¼¡«»░▒▓│┤╡╢╖╕╣║╗╝╜╛┐└┴┬├─┼╞╟╚╔╩╦╠═╬╧╨╤╥╙╘╒╓╫╪┘┌█▄▌▐▀" +
	"αßΓπΣσµτΦΘΩδ∞φε∩≡±≥≤⌠⌡÷≈°∙·√ⁿ²■\u00a0";

/** The first two bytes of a letter in UTF-8. */
const misreadLetter = new RegExp(`[${upperHalf.slice(0x42, 0x75)}][${upperHalf.slice(0, 0x40)}]`);

/** The encoding of names in archives that don't declare theirs. */
export function decodeCodePage437(bytes: Uint8Array): string {
	let text = "";
	for (const byte of bytes) {
		text += byte < 128 ? String.fromCharCode(byte) : upperHalf.charAt(byte - 128);
	}
	return text;
}

/** The text whose UTF-8 form was taken for code page 437; null when it was none, or is the same. */
export function readCodePage437AsUtf8(text: string): string | null {
	if (!misreadLetter.test(text)) {
		return null;
	}
	const bytes = Uint8Array.from(text, (letter) => {
		const code = letter.charCodeAt(0);
		const index = upperHalf.indexOf(letter);
		// 255 stands in no UTF-8 text.
		return code < 128 ? code : index < 0 ? 255 : index + 128;
	});
	try {
		return new TextDecoder("utf-8", { fatal: true }).decode(bytes);
	} catch {
		return null;
	}
}
