/*
 * Finds a media type from a body's first bytes or from a file extension, and lists the types that
 * belong to a category. All lookups read constant tables and share no changing state. Unknown
 * input gives null or an empty list and is not thrown as an error.
 */
import { LumestraError } from "../errors/LumestraError.ts";
import { MediaType, MediaTypeCategory } from "./MediaType.ts";

/** For embedders of the engine: the reader page doesn't use it. */
export const MediaTypeDetectorErrorType = {
	INVALID_MEDIA_TYPE_CATEGORY: "INVALID_MEDIA_TYPE_CATEGORY",
} as const;
export type MediaTypeDetectorErrorType =
	(typeof MediaTypeDetectorErrorType)[keyof typeof MediaTypeDetectorErrorType];

export class MediaTypeDetectorError extends LumestraError {
	constructor(errorType: MediaTypeDetectorErrorType, errorMessage?: string) {
		super("lumestra.core.io.mediatypedetector", errorType, errorMessage);
	}
}

/**
 * Keys are in lower case and without the dot, because the lookup brings its argument into that
 * form.
 */
const typesByExtension = new Map<string, MediaType>([
	["aac", MediaType.AUDIO_AAC],
	["css", MediaType.TEXT_CSS],
	["html", MediaType.TEXT_HTML],
	["jpg", MediaType.IMAGE_JPEG],
	["js", MediaType.TEXT_JAVASCRIPT],
	["mp3", MediaType.AUDIO_MPEG],
	["mp4", MediaType.VIDEO_MP4],
	["m4a", MediaType.AUDIO_MP4],
	["m4v", MediaType.VIDEO_MP4],
	["ogg", MediaType.AUDIO_OGG],
	["otf", MediaType.FONT_OTF],
	["png", MediaType.IMAGE_PNG],
	["ttc", MediaType.FONT_TTF],
	["ttf", MediaType.FONT_TTF],
	["svg", MediaType.IMAGE_SVG],
	["wav", MediaType.AUDIO_WAV],
	["webm", MediaType.VIDEO_WEBM],
	["woff", MediaType.FONT_WOFF],
	["woff2", MediaType.FONT_WOFF2],
	["xhtml", MediaType.APPLICATION_XHTML],
]);

const typesByCategory = new Map<string, readonly MediaType[]>([
	[
		MediaTypeCategory.FONT,
		[MediaType.FONT_OTF, MediaType.FONT_TTF, MediaType.FONT_WOFF, MediaType.FONT_WOFF2],
	],
	[
		MediaTypeCategory.IMAGE,
		[
			MediaType.IMAGE_PNG,
			MediaType.IMAGE_JPEG,
			MediaType.IMAGE_SVG,
			MediaType.IMAGE_GIF,
			MediaType.IMAGE_BMP,
		],
	],
	[MediaTypeCategory.VIDEO, [MediaType.VIDEO_MP4, MediaType.VIDEO_WEBM]],
	[
		MediaTypeCategory.AUDIO,
		[
			MediaType.AUDIO_AAC,
			MediaType.AUDIO_MPEG,
			MediaType.AUDIO_MP4,
			MediaType.AUDIO_OGG,
			MediaType.AUDIO_WEBM,
			MediaType.AUDIO_WAV,
			MediaType.AUDIO_WAVE,
		],
	],
]);

/**
 * The first match wins, so a signature that begins with another one must stand before it.
 */
const signatures: readonly (readonly [MediaType, readonly number[]])[] = [
	[MediaType.IMAGE_JPEG, [0xff, 0xd8, 0xff]],
	[MediaType.IMAGE_PNG, [0x89, 0x50, 0x4e, 0x47, 0x0d, 0x0a, 0x1a, 0x0a]],
	[MediaType.IMAGE_GIF, [0x47, 0x49, 0x46, 0x38]],
	[MediaType.IMAGE_BMP, [0x42, 0x4d]],
];

/** Media types of resources that arrive without a reliable one. */
export class MediaTypeDetector {
	/** For embedders. */
	static async detectFromBlob(blob: Blob): Promise<string | null> {
		// Only the beginning is read into memory, however large the blob is; a slice past the end
		// of a shorter blob just ends there.
		const start = await blob.slice(0, 16_000).arrayBuffer();
		return MediaTypeDetector.detectFromUint8Array(new Uint8Array(start));
	}

	/** Knows pictures by their first bytes: JPEG, PNG, GIF and BMP. */
	static detectFromUint8Array(bytes: Uint8Array): string | null {
		// Bytes missing from a short body are undefined and equal no signature byte, so empty or
		// cut-off input matches nothing.
		const match = signatures.find(([, signature]) => signature.every((byte, i) => bytes[i] === byte));
		return match ? match[0] : null;
	}

	/** Takes a path, a file name or a bare extension. */
	static getMediaTypeByExtension(path: string): MediaType | null {
		// "img/Cover.PNG" gives "png". Without a dot lastIndexOf returns -1, the slice starts at
		// 0, and a bare "css" is looked up whole.
		return typesByExtension.get(path.slice(path.lastIndexOf(".") + 1).toLowerCase()) ?? null;
	}

	/** Empty for anything that is no category. */
	static getMediaTypesFromCategory(category: string): readonly MediaType[] {
		return typesByCategory.get(category) ?? [];
	}
}
