const radical = /[\u2e80-\u2fd5]/g;

/** Each with the character that it is. Unicode knows it of all others that are words, too. */
const pairs =
	"⺎兀⺒巳⺓幺⺠民⻄西⻅见⻆角⻉贝⻋车⻑長⻓长⻔门⻘青⻙韦⻚页⻛风⻜飞⻝食⻢马⻣骨⻤鬼⻥鱼⻦鸟⻧卤⻨麦⻩黄⻪黾⻫斉⻬齐⻭歯⻮齿⻯竜⻰龙⻱龜⻲亀";

/**
 * Browsers print Chinese and Japanese with the numbers of signs that look the same, since both have one drawing in the
 * font. Nobody types these.
 */
export function replaceRadicals(text: string): string {
	return text.replace(radical, (sign) => {
		const place = pairs.indexOf(sign);
		return place >= 0 ? pairs.charAt(place + 1) : sign.normalize("NFKC");
	});
}
