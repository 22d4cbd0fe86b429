import { BrowserDetector } from "../../../core/platform/BrowserDetector.ts";
import { parseVersion, type Version } from "../../../core/Version.ts";
import { isTouchMac } from "../../support/isTouchMac.ts";

/** Never on tablets that pose as a Mac, although they offer media sources. */
export function canStreamMedia(mediaType: string): boolean {
	return (
		!isTouchMac() &&
		typeof MediaSource === "function" &&
		typeof MediaSource.isTypeSupported === "function" &&
		MediaSource.isTypeSupported(mediaType)
	);
}

/** Object URLs don't serve media elements reliably on iOS devices from these versions on. */
export function needsDataUrlsForMedia(): boolean {
	if (BrowserDetector.isOS("iOS")) {
		return isOsVersionAtLeast("15.4");
	}
	return isTouchMac() && isOsVersionAtLeast("10.15.6");
}

function isOsVersionAtLeast(minimum: string): boolean {
	const version = parseVersion(BrowserDetector.getOsVersion());
	return version !== null && version.compareTo(parseVersion(minimum) as Version) >= 0;
}
