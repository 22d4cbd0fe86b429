/** By the user agent alone, so that scripts inside documents can ask too. Chromium's engine calls itself by this name. */
export function isWebKit(): boolean {
	return /AppleWebKit/.test(navigator.userAgent) && !/Chrom(?:e|ium)\//.test(navigator.userAgent);
}
