/** Start and end tags, comments and the like. */
export function countTags(markup: string): number {
	return markup.split("<").length - 1;
}
