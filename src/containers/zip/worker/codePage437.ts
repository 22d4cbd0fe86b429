const upperHalf =
	"ÇüéâäàåçêëèïîìÄÅÉæÆôöòûùÿÖÜ¢£¥₧ƒáíóúñÑªº¿⌐¬½¼¡«»░▒▓│┤╡╢╖╕╣║╗╝╜╛┐└┴┬├─┼╞╟╚╔╩╦╠═╬╧╨╤╥╙╘╒╓╫╪┘┌█▄▌▐▀" +
	"αßΓπΣσµτΦΘΩδ∞φε∩≡±≥≤⌠⌡÷≈°∙·√ⁿ²■\u00a0";

/** The encoding of names in archives that don't declare theirs. */
export function decodeCodePage437(bytes: Uint8Array): string {
	let text = "";
	for (const byte of bytes) {
		text += byte < 128 ? String.fromCharCode(byte) : upperHalf.charAt(byte - 128);
	}
	return text;
}
