/** An entry file bundled to the text of one classic script. */
declare module "*?script" {
	const text: string;
	export default text;
}

/** The same, written so that it can stand inside markup. */
declare module "*?embeddedScript" {
	const text: string;
	export default text;
}
