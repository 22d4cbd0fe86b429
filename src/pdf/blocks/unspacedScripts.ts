/** Chinese and Japanese signs, punctuation and forms for vertical lines included. */
const sign = "[\\u3000-\\u30ff\\ufe10-\\ufe4f\\uff01-\\uff9f\\p{Script=Han}]";
const signAtEnd = new RegExp(`${sign}$`, "u");
const signAtStart = new RegExp(`^${sign}`, "u");

/** Whether a text goes on in the next line without a blank, as Chinese and Japanese do in the middle of words. */
export function goesOnWithoutBlank(text: string, next: string): boolean {
	return signAtEnd.test(text) && signAtStart.test(next);
}
