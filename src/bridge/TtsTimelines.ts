import type { IReaderPublication } from "../engine/contracts/publication.ts";
import type { ISyncMediaTimeline, TimelineProgressCallback } from "../engine/contracts/timelines.ts";
import type { AnnotationLayerChannel } from "./AnnotationLayerChannel.ts";
import type { BridgePayload } from "./envelopes.ts";
import { readNumber, readOptionalNumber, readOptionalRecord } from "./payloadFields.ts";
import { readReaderDocuments } from "./readReaderDocuments.ts";
import type { TtsSynthesizerChannel } from "./TtsSynthesizerChannel.ts";
import type { TtsSynthesizerProxy } from "./TtsSynthesizerProxy.ts";

type Synthesizers = Pick<TtsSynthesizerChannel, "createTtsSynthesizerProxy" | "destroyTtsSynthesizerProxy">;
type AnnotationLayers = Pick<AnnotationLayerChannel, "getAnnotationLayer">;

interface TtsTimelineRecord {
	readonly publicationId: number;
	readonly synthesizerId: number;
	readonly synthesizer: TtsSynthesizerProxy;
}

/** The timelines by which publications are read aloud, each with a synthesizer of the host. */
export class TtsTimelines {
	readonly #synthesizers: Synthesizers;
	readonly #annotationLayers: AnnotationLayers;
	/** By timeline id. Hosts may give an id anew, also to a timeline of another publication. */
	readonly #timelines = new Map<number, TtsTimelineRecord>();
	/** Those that are being made. */
	readonly #awaited = new Set<TtsTimelineRecord>();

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
			defaultTtsSynthesizer: this.#getSynthesizer(synthesizerId),
		};
		const record = { publicationId, synthesizerId, synthesizer: options.defaultTtsSynthesizer };
		this.#awaited.add(record);
		try {
			const timeline = await publication.createTtsSyncMediaTimeline(readerDocuments, options, onProgress);
			this.handleTimelineRemoved(timelineId);
			this.#timelines.set(timelineId, record);
			return timeline;
		} finally {
			this.#awaited.delete(record);
		}
	}

	/** Ends the synthesizer of a timeline that is no longer there, unless another one speaks with it too. */
	handleTimelineRemoved(timelineId: number): void {
		const timeline = this.#timelines.get(timelineId);
		if (timeline) {
			this.#timelines.delete(timelineId);
			if (!this.#findUser(timeline.synthesizerId)) {
				this.#synthesizers.destroyTtsSynthesizerProxy(timeline.synthesizerId);
			}
		}
	}

	/** For a publication that is closed: the host gets none of those that are still being made. */
	forgetAwaited(publicationId: number): void {
		for (const record of this.#awaited) {
			if (record.publicationId === publicationId) {
				this.#awaited.delete(record);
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

	/** Timelines that name the same synthesizer share it: the host's reports don't tell for whom it speaks. */
	#getSynthesizer(id: number): TtsSynthesizerProxy {
		return this.#findUser(id)?.synthesizer ?? this.#synthesizers.createTtsSynthesizerProxy(id);
	}

	#findUser(id: number): TtsTimelineRecord | undefined {
		return [...this.#timelines.values(), ...this.#awaited].find(({ synthesizerId }) => synthesizerId === id);
	}
}
