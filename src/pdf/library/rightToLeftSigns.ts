const rightToLeft = /[\u0590-\u08ff]/;

/** Those over and under letters of Arabic, Hebrew and the like. */
export function isVowelSign(sign: string): boolean {
	return rightToLeft.test(sign) && /^\p{Mn}+$/u.test(sign);
}

/** One that stands for several letters, such as Arabic "لا", gets them in the order that they have from left to right. */
export function turnSign(sign: string): string {
	return sign.length > 1 && rightToLeft.test(sign) ? Array.from(sign).reverse().join("") : sign;
}
