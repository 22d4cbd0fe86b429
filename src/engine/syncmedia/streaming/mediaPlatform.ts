import { BrowserDetector } from "../../../core/platform/BrowserDetector.ts";
import { parseVersion, type Version } from "../../../core/Version.ts";

/** A media source that tells when it wants to be fed; all that iPhones have. */
export interface ManagedMediaSource extends MediaSource {
	readonly streaming: boolean;
}

type MediaSourceClass = typeof MediaSource;

/** The media source that takes this type; null where long sound has to be loaded whole. */
export function findMediaSourceClass(mediaType: string): MediaSourceClass | null {
	const { ManagedMediaSource } = globalThis as { ManagedMediaSource?: MediaSourceClass };
	// Plain ones can't be relied on on tablets that pose as a Mac.
	const plain = BrowserDetector.isPosingAsMac() ? undefined : globalThis.MediaSource;
	return [plain, ManagedMediaSource].find((type) => type?.isTypeSupported?.(mediaType)) ?? null;
}

/** Object URLs don't serve media elements reliably on iOS devices from these versions on. */
export function needsDataUrlsForMedia(): boolean {
	if (BrowserDetector.isOS("iOS")) {
		return isOsVersionAtLeast("15.4");
	}
	return BrowserDetector.isPosingAsMac() && isOsVersionAtLeast("10.15.6");
}

function isOsVersionAtLeast(minimum: string): boolean {
	const version = parseVersion(BrowserDetector.getOsVersion());
	return version !== null && version.compareTo(parseVersion(minimum) as Version) >= 0;
}
