import { Sha1 } from "../../core/digest/Sha1.ts";
import { Base64 } from "../../core/util/Base64.ts";
import type { IReaderPublication } from "../contracts/publication.ts";
import type { TimelineProgressCallback } from "../contracts/timelines.ts";
import { ContentPositionTimelineCreateProgressEngineEvent } from "../events/timelineProgressEvents.ts";
import { sendTimelineProgress } from "./sendTimelineProgress.ts";

/** What is costly to find out about a timeline. Hosts store it and give it back. */
export interface SerializedTimelineData {
	/** Identifies the publication; must not contain "|". */
	signature: string;
	/** In the timeline's unit, one for each document. */
	documentsLength: number[];
	indexesInSpine: number[];
	/** Identifies the options the timeline was built with. */
	optionsHash: string;
}

const formatVersion = "1";

let lastGeneratedNumber = 0;

export class ContentPositionTimelineUtils {
	static getOrGenerateTimelineName(name?: string | null): string {
		return name || `ContentPositionTimeline_${++lastGeneratedNumber}`;
	}

	/** The progress goes from 0 to 1. */
	static sendProgressEvent(
		readerPublication: IReaderPublication,
		timelineName: string,
		onProgress: TimelineProgressCallback | null | undefined,
		progress: number,
	): void {
		const ProgressEvent = ContentPositionTimelineCreateProgressEngineEvent;
		sendTimelineProgress(ProgressEvent, readerPublication, timelineName, onProgress, progress);
	}

	static serialize(data: SerializedTimelineData): string {
		const content = `${data.documentsLength.join(",")}:${data.indexesInSpine.join(",")}:${data.optionsHash}`;
		const text = [formatVersion, data.signature, content, digest(content)].join("|");
		return Base64.encode(new TextEncoder().encode(text));
	}

	/** Null for whatever `serialize` did not write: the timeline is then built afresh. */
	static deserialize(serialized: string): SerializedTimelineData | null {
		const [version, signature, content, contentDigest] = decode(serialized)?.split("|") ?? [];
		if (version !== formatVersion || signature === undefined || content === undefined) {
			return null;
		}
		if (digest(content) !== contentDigest) {
			return null;
		}
		const [lengths, indexes, optionsHash] = content.split(":");
		const documentsLength = parseIntegers(lengths);
		const indexesInSpine = parseIntegers(indexes);
		if (!documentsLength || !indexesInSpine || optionsHash === undefined) {
			return null;
		}
		return { signature, documentsLength, indexesInSpine, optionsHash };
	}
}

function digest(text: string): string {
	const sha1 = new Sha1();
	sha1.append(text);
	return sha1.digestToHex();
}

function decode(serialized: string): string | null {
	try {
		return new TextDecoder("utf-8", { fatal: true }).decode(Base64.decode(serialized));
	} catch {
		return null;
	}
}

function parseIntegers(list = ""): number[] | null {
	const integers = list.split(",").map((item) => Number.parseInt(item, 10));
	return integers.some(Number.isNaN) ? null : integers;
}
