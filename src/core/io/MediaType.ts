/**
 * Names the media types that the code compares and looks up, and the wildcard categories that
 * stand for groups of them. Each constant object shares its name with a type derived from its
 * values, so a new entry extends the type by itself. The values are plain strings and can be
 * compared directly with a resource's declared type.
 */
export const MediaType = {
	APPLICATION_EPUB_ZIP: "application/epub+zip",
	APPLICATION_HTML: "application/html",
	APPLICATION_LPF_ZIP: "application/lpf+zip",
	APPLICATION_NCX: "application/x-dtbncx+xml",
	APPLICATION_OPF_PACKAGE: "application/oebps-package+xml",
	APPLICATION_PDF: "application/pdf",
	APPLICATION_SMIL: "application/smil+xml",
	APPLICATION_XHTML: "application/xhtml+xml",
	APPLICATION_VND_MS_OPENTYPE: "application/vnd.ms-opentype",
	APPLICATION_XML: "application/xml",
	APPLICATION_ZIP: "application/zip",
	AUDIO_AAC: "audio/aac",
	AUDIO_MPEG: "audio/mpeg",
	AUDIO_MP4: "audio/mp4",
	AUDIO_OGG: "audio/ogg",
	AUDIO_WEBM: "audio/webm",
	AUDIO_WAV: "audio/wav",
	AUDIO_WAVE: "audio/wave",
	FONT_OTF: "font/opentype",
	FONT_TTF: "font/truetype",
	FONT_WOFF: "font/woff",
	FONT_WOFF2: "font/woff2",
	IMAGE_BMP: "image/bmp",
	IMAGE_PNG: "image/png",
	IMAGE_JPEG: "image/jpeg",
	IMAGE_SVG: "image/svg+xml",
	IMAGE_GIF: "image/gif",
	TEXT_CSS: "text/css",
	TEXT_JAVASCRIPT: "text/javascript",
	TEXT_HTML: "text/html",
	VIDEO_MP4: "video/mp4",
	VIDEO_WEBM: "video/webm",
} as const;
export type MediaType = (typeof MediaType)[keyof typeof MediaType];

/** Stands for every media type of its kind, where acceptable types are listed. */
export const MediaTypeCategory = {
	FONT: "font/*",
	IMAGE: "image/*",
	VIDEO: "video/*",
	AUDIO: "audio/*",
} as const;
export type MediaTypeCategory = (typeof MediaTypeCategory)[keyof typeof MediaTypeCategory];

/** Whether a document of this type is read by the rules of HTML, not of XML. */
export function isHtmlMediaType(mediaType: string | null | undefined): boolean {
	// Compares the exact text: "text/html; charset=utf-8" gives false, as do null, undefined and
	// "application/xhtml+xml", which is read as XML.
	return mediaType === MediaType.TEXT_HTML || mediaType === MediaType.APPLICATION_HTML;
}
