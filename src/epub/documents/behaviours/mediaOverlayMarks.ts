import type { IEpubReaderPublication, MediaOverlayTextTarget } from "../../contracts.ts";

/** What tells the element that is read. */
export type MediaOverlayElementTarget = Pick<MediaOverlayTextTarget, "selector">;

export const defaultActiveClass = "-epub-media-overlay-active";
export const defaultPlaybackClass = "-epub-media-overlay-playing";

/** The classes by which a book's stylesheets know what is read aloud. */
export interface MediaOverlayClasses {
	readonly active: string;
	readonly playback: string;
	/** Null when the elements around the active one are left alone. */
	readonly ancestor: string | null;
}

export function getMediaOverlayClasses(readerPublication: IEpubReaderPublication): MediaOverlayClasses {
	const metadata = readerPublication.getSourcePublication().getMetadata().getMediaOverlayMetadata();
	const options = readerPublication.getOptions().mediaOverlayOptions;
	return createMediaOverlayClasses(
		metadata.getActiveClassName() || options.fallbackActiveElementClass,
		metadata.getPlaybackActiveClassName() || options.fallbackPlaybackActiveClass,
		options.activeElementAncestorClass,
	);
}

/** Books and apps may leave them empty. */
export function createMediaOverlayClasses(
	active: string,
	playback: string,
	ancestor: string | null,
): MediaOverlayClasses {
	return {
		active: active || defaultActiveClass,
		playback: playback || defaultPlaybackClass,
		ancestor: ancestor || null,
	};
}

/** Some books name several where only one is allowed. */
export function splitClasses(names: string): string[] {
	return names.split(/\s+/).filter(Boolean);
}

/** Null when the target is no single element. */
export function getTargetElementId(target: MediaOverlayElementTarget | null): string | null {
	return /^#(.+)$/s.exec(target?.selector ?? "")?.[1] ?? null;
}
