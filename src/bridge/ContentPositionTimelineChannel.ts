/*
 * Answers the host's questions about content position timelines, which are added under ids that
 * the host chooses. A request is matched by its type to a function in a table, then its timeline
 * is looked up, and the function's result is wrapped into the response. Requests run under the id
 * of the timeline's publication. When that publication is unloaded, its open requests are ended
 * and its timelines forgotten, so later requests for them fail.
 */
import type { LocatorInput } from "../engine/contracts/publication.ts";
import type { IContentPositionTimeline } from "../engine/contracts/timelines.ts";
import { BridgeChannel } from "./BridgeChannel.ts";
import { NativeSdkError } from "./bridgeErrors.ts";
import type { BridgePayload, ChannelId } from "./envelopes.ts";
import { OpenRequests } from "./OpenRequests.ts";
import { readNumber, readOptionalNumber } from "./payloadFields.ts";
import { createResponse, rejectUnexpectedRequest } from "./responses.ts";
import { warnOfUnexpectedNotification } from "./unexpectedNames.ts";

type TimelineRequest = (timeline: IContentPositionTimeline, payload: BridgePayload) => Promise<object>;

export interface AddedTimeline {
	publicationId: number;
	timeline: IContentPositionTimeline;
	/** Chosen by the host. */
	timelineId: number;
}

/** Turns positions of the host's timelines into locators, and back. */
export class ContentPositionTimelineChannel extends BridgeChannel {
	readonly #contentPositionTimelines = new Map<unknown, AddedTimeline>();
	/** By publication id. */
	readonly #openRequests = new OpenRequests<number>();

	getChannelId(): ChannelId {
		return "CONTENT_POSITION_TIMELINE";
	}

	override handleIncomingNotification(payload: BridgePayload): void {
		warnOfUnexpectedNotification(payload);
	}

	override async handleIncomingRequest(payload: BridgePayload): Promise<BridgePayload> {
		const request = requests.get(payload.type);
		if (!request) {
			return rejectUnexpectedRequest(payload);
		}
		// Throws for an unknown id. As this method is async, that becomes a rejected promise,
		// which the bridge turns into an error response.
		const { publicationId, timeline } = this.#getTimeline(payload.timelineId);
		return createResponse(
			payload,
			await this.#openRequests.run(publicationId, () => request(timeline, payload)),
		);
	}

	/** Takes the place of an earlier timeline with the same id. */
	addTimeline(added: AddedTimeline): void {
		this.#contentPositionTimelines.set(added.timelineId, added);
	}

	handlePublicationUnloaded(publicationId: number): void {
		// Uses the same key that handleIncomingRequest passes to run, so requests on timelines of
		// other publications aren't addressed.
		this.#openRequests.end(publicationId);
		for (const added of Array.from(this.#contentPositionTimelines.values())) {
			if (added.publicationId === publicationId) {
				this.#contentPositionTimelines.delete(added.timelineId);
			}
		}
	}

	#getTimeline(timelineId: unknown): AddedTimeline {
		const added = this.#contentPositionTimelines.get(timelineId);
		if (!added) {
			throw new NativeSdkError("INVALID_CONTENT_POSITION_TIMELINE_ID", String(timelineId));
		}
		return added;
	}
}

/**
 * The keys are the payload types themselves, so renaming a function changes what the host must
 * send. Being a Map, it finds no inherited names such as "constructor".
 */
const requests: ReadonlyMap<string, TimelineRequest> = new Map(
	Object.entries<TimelineRequest>({
		async IContentPositionTimelineIntersectsLocatorRequest(timeline, { locator }) {
			// The locator is resolved by the publication of the timeline's first document. With no
			// documents there is no publication, location stays undefined and the result is false.
			const publication = timeline.getReaderDocuments()[0]?.getReaderPublication();
			const location = await publication?.fetchUnresolvedContentLocation(locator as LocatorInput);
			return { result: location !== undefined && timeline.intersectsContentLocation(location) };
		},
		async IContentPositionTimelineFetchLocatorRequest(timeline, payload) {
			const location = await timeline.fetchContentLocation(readNumber(payload, "contentPosition"));
			return { locator: location.toJSON() };
		},
		async IContentPositionTimelineFetchLocatorAsRangeRequest(timeline, payload) {
			const start = readNumber(payload, "startPosition");
			// A null end is turned into undefined, so the timeline sees it as an argument left
			// out.
			const end = readOptionalNumber(payload, "endPosition") ?? undefined;
			return { locator: (await timeline.fetchContentLocationAsRange(start, end)).toJSON() };
		},
		IContentPositionTimelineFetchTimelinePositionRequest: async (timeline, { locator }) => ({
			timelinePosition: await timeline.fetchTimelinePosition(locator as LocatorInput),
		}),
		IContentPositionTimelineFetchTimelineRangeRequest: async (timeline, { locator }) => ({
			timelineRange: await timeline.fetchTimelineRange(locator as LocatorInput),
		}),
	}),
);
