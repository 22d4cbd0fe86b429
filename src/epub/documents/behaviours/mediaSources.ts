import type { MediaSourceRecord } from "../preparation/processors/MediaSourceProcessor.ts";

const mediaSourcesAttribute = "data-lumestra-media-sources";
const imageSourceAttribute = "data-lumestra-image-src";

/** Gives the value of one of an element's attributes. */
export type AttributeReader = (name: string) => string | null;

/** Null when the element has none to name; throws for a text that is no list of sources. */
export function readMediaSources(readAttribute: AttributeReader): MediaSourceRecord[] | null {
	const text = readAttribute(mediaSourcesAttribute);
	return text === null ? null : readRecords(JSON.parse(text));
}

/** The picture of an image element, or a video's poster. */
export function readImageSource(readAttribute: AttributeReader): MediaSourceRecord | null {
	const text = readAttribute(imageSourceAttribute);
	return text === null ? null : (readRecords([JSON.parse(text)])[0] ?? null);
}

function readRecords(value: unknown): MediaSourceRecord[] {
	if (!Array.isArray(value) || !value.every(isMediaSourceRecord)) {
		throw new TypeError("Malformed media sources");
	}
	return value;
}

function isMediaSourceRecord(value: unknown): value is MediaSourceRecord {
	const record = value as Partial<MediaSourceRecord> | null;
	return typeof record === "object" && record !== null && typeof record.src === "string";
}
