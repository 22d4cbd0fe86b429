import type { IReaderViewAnnotationLayer } from "../engine/contracts/annotations.ts";
import type { IReaderPublication } from "../engine/contracts/publication.ts";
import type { ISyncMediaTimeline, TimelineProgressCallback } from "../engine/contracts/timelines.ts";
import type { BridgePayload } from "./envelopes.ts";
import { readNumber, readOptionalNumber, readOptionalRecord } from "./payloadFields.ts";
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
	/** By timeline id. Hosts may give an id anew, also to a timeline of another publication. */
	readonly #timelines = new Map<number, { publicationId: number; synthesizerId: number }>();
	/** The synthesizers of timelines that are being made. */
	readonly #awaitedSynthesizerIds: number[] = [];

	constructor(synthesizers: Synthesizers, annotationLayers: AnnotationLayers) {
		this.#synthesizers = synthesizers;
		this.#annotationLayers = annotationLayers;
	}

	async create(
		publication: IReaderPublication,
		payload: BridgePayload,
		onProgress: TimelineProgressCallback,
	): Promise<ISyncMediaTimeline> {
		const annotationLayerId = readOptionalNumber(payload, "annotationLayerId");
		const publicationId = readNumber(payload, "publicationId");
		const synthesizerId = readNumber(payload, "ttsSynthesizerId");
		const timelineId = readNumber(payload, "syncMediaTimelineId");
		const readerDocuments = readReaderDocuments(publication, payload);
		const options = {
			contentTransformationOptions: readOptionalRecord(payload, "contentTransformationOptions"),
			defaultTtsHighlightLayer:
				annotationLayerId === null ? null : this.#annotationLayers.getAnnotationLayer(annotationLayerId),
			defaultTtsRendererOptions: readOptionalRecord(payload, "ttsRendererOptions"),
			defaultTtsSynthesizer: this.#synthesizers.createTtsSynthesizerProxy(synthesizerId),
		};
		this.#awaitedSynthesizerIds.push(synthesizerId);
		try {
			const timeline = await publication.createTtsSyncMediaTimeline(readerDocuments, options, onProgress);
			this.#timelines.set(timelineId, { publicationId, synthesizerId });
			return timeline;
		} finally {
			this.#awaitedSynthesizerIds.splice(this.#awaitedSynthesizerIds.indexOf(synthesizerId), 1);
		}
	}

	/** Ends the synthesizer of a timeline that is no longer there, unless another one speaks with it too. */
	handleTimelineRemoved(timelineId: number): void {
		const timeline = this.#timelines.get(timelineId);
		if (timeline) {
			this.#timelines.delete(timelineId);
			const others = Array.from(this.#timelines.values(), ({ synthesizerId }) => synthesizerId);
			if (![...others, ...this.#awaitedSynthesizerIds].includes(timeline.synthesizerId)) {
				this.#synthesizers.destroyTtsSynthesizerProxy(timeline.synthesizerId);
			}
		}
	}

	/** The ids of all that a publication has. */
	getTimelineIds(publicationId: number): readonly number[] {
		const timelineIds: number[] = [];
		for (const [timelineId, timeline] of this.#timelines) {
			if (timeline.publicationId === publicationId) {
				timelineIds.push(timelineId);
			}
		}
		return timelineIds;
	}
}
