import type { IResourceMetadata, IResourceProvider } from "../../core/io/resource.ts";
import type {
	SyncMediaFormat,
	SyncMediaObjectRefType,
	SyncMediaPlayerErrorType,
	SyncMediaSegmentDurationType,
} from "../../core/readingsystem/syncMediaEnumerations.ts";
import type { ContentPositionTimelineUnit } from "../../core/readingsystem/viewEnumerations.ts";
import type { SyncMediaSegmentTarget } from "../events/EngineEventTarget.ts";
import type { SyncMediaTimelinePosition } from "../timelines/SyncMediaTimelinePosition.ts";
import type { IRenderableDocumentPage } from "../view/renderableTypes.ts";
import type { AnyLocation, IContentLocation, IUnresolvedContentLocation } from "./content.ts";
import type { IReaderDocument, IReaderPublication, LocatorInput } from "./publication.ts";

/** Receives a number from 0 to 1. */
export type TimelineProgressCallback = (progress: number) => void;

/** `end` is exclusive. */
export interface ContentPositionTimelineRange {
	start: number;
	end: number;
}

/** Numbers the positions of a list of reader documents in one unit. */
export interface IContentPositionTimeline {
	fetchContentLocation(position: number): Promise<IContentLocation>;
	fetchContentLocationAsRange(start: number, end?: number): Promise<IContentLocation>;
	fetchTimelinePosition(location: AnyLocation | LocatorInput): Promise<number>;
	fetchTimelineRange(location: AnyLocation | LocatorInput): Promise<ContentPositionTimelineRange>;
	getLength(): number;
	getReaderDocuments(): IReaderDocument[];
	getUnit(): ContentPositionTimelineUnit;
	intersectsContentLocation(location: IContentLocation | IUnresolvedContentLocation): boolean;
	/** What the host stores and gives back, to build the timeline faster; empty when nothing is costly. */
	toSerializedData(): string;
}

export interface ISyncMediaTimelineRange {
	start: SyncMediaTimelinePosition;
	end: SyncMediaTimelinePosition;
}

/** Media segments in playing order, mapped to content locations. */
export interface ISyncMediaTimeline {
	createDefaultMediaObjectRenderers(): ISyncMediaObjectRenderer[];
	/** The collapsed location of a position. */
	fetchContentLocation(position: SyncMediaTimelinePosition): Promise<IContentLocation>;
	fetchTimelinePosition(location: AnyLocation | LocatorInput): Promise<SyncMediaTimelinePosition>;
	fetchTimelineRange(location: AnyLocation | LocatorInput): Promise<ISyncMediaTimelineRange>;
	/** For embedders. */
	getApproximateDurationMs(): number;
	getApproximateOffsetMs(position: SyncMediaTimelinePosition): number;
	getMediaObjectRefTypes(): SyncMediaObjectRefType[];
	getMediaObjects(): readonly ISyncMediaObject[];
	getReaderPublication(): IReaderPublication;
	getResourceProvider(): IResourceProvider | null;
	getSegments(): readonly ISyncMediaSegment[];
	getSyncMediaFormat(): SyncMediaFormat;
	getTimelinePositionFromApproximateOffsetMs(offsetMs: number): SyncMediaTimelinePosition;
	toJSON(): unknown;
	/** A runtime learned a segment's real duration. */
	updateSegmentDuration(segmentIndex: number, durationMs: number): void;
}

/** A plain record; its further fields depend on the type. */
export interface ISyncMediaObjectRef {
	type: SyncMediaObjectRefType;
	/** In the timeline's media objects. */
	objectIndex?: number | undefined;
}

/** A clip of an audio file. */
export interface ISyncMediaAudioObjectRef extends ISyncMediaObjectRef {
	type: typeof SyncMediaObjectRefType.AUDIO;
	objectIndex: number;
	startMs: number;
	/** Null for a clip that runs to the end of its file. */
	endMs: number | null;
}

export interface ISyncMediaSegment {
	getApproximateDurationMs(): number;
	getDurationType(): SyncMediaSegmentDurationType;
	getMediaObjectRefs(): readonly ISyncMediaObjectRef[];
	getReaderDocumentIndexInSpine(): number;
	toJSON(): unknown;
}

export interface ISyncMediaObject {
	/** For embedders. */
	getDuration(): number | null;
	getResourceMetadata(): IResourceMetadata;
	toJSON(): unknown;
}

export interface SyncMediaObjectRendererOptions {
	preloadAheadMs: number;
	preloadBehindMs: number;
}

/** Renders the references of one type, in one runtime for each player. */
export interface ISyncMediaObjectRenderer {
	createRuntime(
		timeline: ISyncMediaTimeline,
		callbacks: ISyncMediaObjectRendererRuntimeCallbacks,
		options: SyncMediaObjectRendererOptions,
	): ISyncMediaObjectRendererRuntime;
	destroyRuntime(runtime: ISyncMediaObjectRendererRuntime): void;
	/** For embedders. */
	getSupportedMediaObjectRefType(): SyncMediaObjectRefType;
}

export interface ISyncMediaObjectRendererRuntime {
	bindRenderableDocumentPage?(page: IRenderableDocumentPage): void;
	destroy(): void;
	/** For embedders. */
	getSegmentTargets(): SyncMediaSegmentTarget[];
	onSyncMediaPlayerPauseStateChanged?(paused: boolean): void;
	pause(): void;
	play(): void;
	/** Paused and not ready until the next `onRuntimeReady`. */
	seekToTimelinePosition(position: SyncMediaTimelinePosition): void;
	/** Answered by `onActiveSegmentFinished` once nothing of the segment remains to render. */
	setActiveSegmentIndex(segmentIndex: number): void;
	setMuted(muted: boolean): void;
	setPlaybackRate(rate: number): void;
	setVolume(volume: number): void;
	unbindRenderableDocumentPage?(page: IRenderableDocumentPage): void;
	willCallPlaybackPositionUpdated(segmentIndex: number): boolean;
}

export interface ISyncMediaObjectRendererRuntimeCallbacks {
	onActiveSegmentFinished(segmentIndex: number): void;
	/** For embedders. */
	onPlayRequest(): void;
	onPlaybackPositionUpdated(segmentIndex: number, offsetWithinSegmentMs: number): void;
	onRuntimePaused(): void;
	onRuntimeReady(): void;
	onRuntimeWaiting(): void;
	onSegmentDurationChanged(segmentIndex: number, durationMs: number): void;
	onSegmentError(
		segmentIndex: number,
		errorType: SyncMediaPlayerErrorType,
		error: unknown,
		fatal: boolean,
	): void;
}
