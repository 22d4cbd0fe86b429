/** Names what a value is, for messages about values of the wrong kind: "String", "Blob", "Null". */
export function kindOf(value: unknown): string {
	return Object.prototype.toString.call(value).slice(8, -1);
}
