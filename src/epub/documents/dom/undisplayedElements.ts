/** Names of elements whose text no reader sees. */
export const undisplayedElements: ReadonlySet<string> = new Set(
	"base head link meta noscript script style title".split(" "),
);
