/** Names of elements that stand in a line of text without ending it. */
export const inlineElements: ReadonlySet<string> = new Set(
	"a abbr b bdi bdo cite code dfn em i mark q rt rtc ruby s samp small span strong sub sup time u".split(" "),
);
