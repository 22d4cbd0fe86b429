/** An entry file bundled to the text of one classic script. */
declare module "*?script" {
	const text: string;
	export default text;
}
