/** Whether the document stands in a web view of an iPhone or iPad. */
export function isIos(): boolean {
	return /iPhone|iPad|iPod/.test(navigator.userAgent);
}

/** Major number of iOS or macOS, as which iPads may pose; null on other systems. */
export function getAppleSystemVersion(): number | null {
	const version = /(?:iPhone|iPad|iPod|Macintosh)[^)]* OS (?:X )?(\d+)/.exec(navigator.userAgent)?.[1];
	return version === undefined ? null : Number(version);
}

/** Chromium's engine calls itself by this name, too. */
export function isWebKit(): boolean {
	return /AppleWebKit/.test(navigator.userAgent) && !/Chrom(?:e|ium)\//.test(navigator.userAgent);
}
