import type { IReaderViewAnnotationLayer } from "../engine/contracts/annotations.ts";
import type { IReaderPublication } from "../engine/contracts/publication.ts";
import type { ISyncMediaTimeline, TimelineProgressCallback } from "../engine/contracts/timelines.ts";
import type { BridgePayload } from "./envelopes.ts";
import { readNumber, readOptionalRecord } from "./payloadFields.ts";
import { readReaderDocuments } from "./readReaderDocuments.ts";
import type { TtsSynthesizerChannel } from "./TtsChannel.ts";

type Synthesizers = Pick<TtsSynthesizerChannel, "createTtsSynthesizerProxy" | "destroyTtsSynthesizerProxy">;

interface AnnotationLayers {
	/** Throws for an id that the host has given to no layer. */
	getAnnotationLayer(layerId: number): IReaderViewAnnotationLayer;
}

/** The timelines by which publications are read aloud, each with a synthesizer of the host. */
export class TtsTimelines {
	readonly #synthesizers: Synthesizers;
	readonly #annotationLayers: AnnotationLayers;
	readonly #synthesizerIds = new Map<number, number>();
	/** By publication id. */
	readonly #timelineIds = new Map<number, number[]>();

	constructor(synthesizers: Synthesizers, annotationLayers: AnnotationLayers) {
		this.#synthesizers = synthesizers;
		this.#annotationLayers = annotationLayers;
	}

	async create(
		publication: IReaderPublication,
		payload: BridgePayload,
		onProgress: TimelineProgressCallback,
	): Promise<ISyncMediaTimeline> {
		const { annotationLayerId } = payload;
		const publicationId = readNumber(payload, "publicationId");
		const synthesizerId = readNumber(payload, "ttsSynthesizerId");
		const timelineId = readNumber(payload, "syncMediaTimelineId");
		const timeline = await publication.createTtsSyncMediaTimeline(
			readReaderDocuments(publication, payload),
			{
				contentTransformationOptions: readOptionalRecord(payload, "contentTransformationOptions"),
				defaultTtsHighlightLayer:
					typeof annotationLayerId === "number"
						? this.#annotationLayers.getAnnotationLayer(annotationLayerId)
						: null,
				defaultTtsRendererOptions: readOptionalRecord(payload, "ttsRendererOptions"),
				defaultTtsSynthesizer: this.#synthesizers.createTtsSynthesizerProxy(synthesizerId),
			},
			onProgress,
		);
		this.#synthesizerIds.set(timelineId, synthesizerId);
		this.#timelineIds.set(publicationId, [...(this.#timelineIds.get(publicationId) ?? []), timelineId]);
		return timeline;
	}

	/** Ends the synthesizer of a timeline that is no longer there. */
	handleTimelineRemoved(timelineId: number): void {
		const synthesizerId = this.#synthesizerIds.get(timelineId);
		if (synthesizerId !== undefined) {
			this.#synthesizerIds.delete(timelineId);
			this.#synthesizers.destroyTtsSynthesizerProxy(synthesizerId);
		}
	}

	/** The ids of all that were made for a publication. */
	takeTimelineIds(publicationId: number): readonly number[] {
		const timelineIds = this.#timelineIds.get(publicationId) ?? [];
		this.#timelineIds.delete(publicationId);
		return timelineIds;
	}
}
