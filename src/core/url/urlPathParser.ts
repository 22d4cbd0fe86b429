import { PercentEncodeSet, percentEncode } from "./percentEncoding.ts";
import { isSpecialScheme, type UrlRecord } from "./urlRecord.ts";

const dots = /^(?:\.|%2e){1,2}$/i;
const singleDot = /^(?:\.|%2e)$/i;
const driveLetter = /^[a-z][:|]$/i;
const normalizedDriveLetter = /^[a-z]:$/i;
const driveLetterAtStart = /^[a-z][:|](?:[/\\?#]|$)/i;

/** Whether the text is a Windows drive letter, such as "C:" or "C|". */
export function isDriveLetter(text: string): boolean {
	return driveLetter.test(text);
}

/** Whether the text is a Windows drive letter in the form that paths hold, "C:". */
export function isNormalizedDriveLetter(text: string | undefined): text is string {
	return text !== undefined && normalizedDriveLetter.test(text);
}

/** Whether the first segment of the text is a Windows drive letter. */
export function startsWithDriveLetter(text: string): boolean {
	return driveLetterAtStart.test(text);
}

/** Removes the last segment; the drive letter of a file URL stays. */
export function shortenPath(url: UrlRecord): void {
	const isDrive = url.scheme === "file" && url.path.length === 1 && isNormalizedDriveLetter(url.path[0]);
	if (!isDrive) {
		url.path.pop();
	}
}

/** Adds the segments of a text to the path and resolves dots. The text has no leading slash. */
export function appendPath(url: UrlRecord, text: string): void {
	const isFile = url.scheme === "file";
	const segments = text.split(isSpecialScheme(url.scheme) ? /[/\\]/ : "/");
	const last = segments.length - 1;
	for (const [index, segment] of segments.entries()) {
		if (dots.test(segment)) {
			if (!singleDot.test(segment)) {
				shortenPath(url);
			}
			if (index === last) {
				url.path.push("");
			}
		} else if (isFile && url.path.length === 0 && isDriveLetter(segment)) {
			url.host &&= "";
			url.path.push(`${segment.charAt(0)}:`);
		} else {
			url.path.push(percentEncode(segment, PercentEncodeSet.PATH));
		}
	}
	if (isFile) {
		const filled = url.path.findIndex((segment) => segment !== "");
		url.path.splice(0, filled < 0 ? url.path.length - 1 : filled);
	}
}
