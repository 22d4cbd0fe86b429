import type { EventTargetXmlElementNodeData } from "../../core/dom/EngineEventTargetNodeUtils.ts";
import {
	type EngineEventTargetFrameworkComponent,
	EngineEventTargetObjectType,
} from "../../core/readingsystem/engineEventEnumerations.ts";
import type { IContentLocation } from "../contracts/content.ts";

/** What an input event was aimed at. */
export interface EngineEventTarget {
	readonly contentLocation: IContentLocation | null;
	readonly frameworkComponent: EngineEventTargetFrameworkComponent;
	/** Empty when unknown. */
	readonly mediaType: string;
	readonly nodeData: EventTargetXmlElementNodeData | null;
}

/** What a segment of synchronized media points at. */
export type SyncMediaSegmentTarget = EngineEventTarget;

/** The record of a target as hosts receive it. */
export function toEngineEventTargetData(
	target: EngineEventTarget,
	objectType: EngineEventTargetObjectType = EngineEventTargetObjectType.ENGINE_EVENT_TARGET,
) {
	const { contentLocation } = target;
	return {
		frameworkComponent: target.frameworkComponent,
		locator: contentLocation?.getLocator().toJSON() ?? null,
		mediaType: target.mediaType,
		nodeData: target.nodeData,
		objectType,
		readerDocumentIndexInSpine: firstIndexInSpine(contentLocation),
	};
}

export function firstIndexInSpine(
	location: Pick<IContentLocation, "getReaderDocuments"> | null,
): number | null {
	return location?.getReaderDocuments()[0]?.getIndexInSpine() ?? null;
}
