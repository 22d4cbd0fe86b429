/** Whether the document stands in a web view of an iPhone or iPad, which may call itself a Mac. */
export function isIos(): boolean {
	const { maxTouchPoints, userAgent } = navigator;
	return /iPhone|iPad|iPod/.test(userAgent) || (/Macintosh/.test(userAgent) && maxTouchPoints > 1);
}

/** Major number of iOS or macOS, as which iPads may pose; null on other systems. */
export function getAppleSystemVersion(): number | null {
	const version = /(?:iPhone|iPad|iPod|Macintosh)[^)]* OS (?:X )?(\d+)/.exec(navigator.userAgent)?.[1];
	return version === undefined ? null : Number(version);
}
