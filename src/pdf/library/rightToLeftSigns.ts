const rightToLeft = /[\u0590-\u08ff]/;
const vowelSigns =
	/^[\u0591-\u05bd\u05bf-\u05c7\u0610-\u061a\u064b-\u065f\u0670\u06d6-\u06ed\u08d3-\u08ff]+$/;

/** Those over and under Arabic and Hebrew letters. */
export function isVowelSign(sign: string): boolean {
	return vowelSigns.test(sign);
}

/** One that stands for several letters, such as Arabic "لا", gets them in the order that they have from left to right. */
export function turnSign(sign: string): string {
	return sign.length > 1 && rightToLeft.test(sign) ? Array.from(sign).reverse().join("") : sign;
}
