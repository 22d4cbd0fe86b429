/** The media type written in a data URL; the empty text when it has none, or the text is no data URL. */
export function dataUrlMediaType(url: string): string {
	// The characters that browsers pass over, as for schemes.
	const type = /^[\0- ]*data:([a-z]+\/[a-z0-9.+-]+)/i.exec(url.replace(/[\t\n\r]/g, ""));
	return type?.[1]?.toLowerCase() ?? "";
}
