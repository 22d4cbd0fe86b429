/*
 * Answers what the host asks about a loaded book: its navigation, how places relate, the text at
 * them, timelines and resource streams. Each request is first tied to the closing of its book and
 * then goes to `#answer`. That method handles what needs the channel's own state and leaves the
 * rest to the `requests` table, whose handlers work on the publication and the payload alone.
 * Timelines and streams outlast the request that made them, so unloading a book has to pass
 * through here as well.
 */
import { EpubPublication } from "../containers/epub/EpubPublication.ts";
import type { Locator } from "../core/locators/Locator.ts";
import type {
	IContentLocation,
	IContentResolver,
	NavigationItemReferenceOptions,
} from "../engine/contracts/content.ts";
import type { IReaderPublication, LocatorInput } from "../engine/contracts/publication.ts";
import type { ISyncMediaTimeline, TimelineProgressCallback } from "../engine/contracts/timelines.ts";
import type { ReaderView } from "../engine/view/ReaderView.ts";
import type { AnnotationLayerChannel } from "./AnnotationLayerChannel.ts";
import { BridgeChannel } from "./BridgeChannel.ts";
import { NativeSdkError } from "./bridgeErrors.ts";
import type { ContentPositionTimelineChannel } from "./ContentPositionTimelineChannel.ts";
import { createContentPositionTimeline } from "./createContentPositionTimeline.ts";
import { createMediaOverlayTimeline } from "./createMediaOverlayTimeline.ts";
import type { BridgePayload, ChannelId } from "./envelopes.ts";
import { updateFramePolicy } from "./framePolicy.ts";
import { OpenRequests } from "./OpenRequests.ts";
import { readList, readNumber, readOptionalRecord, readRecord, readText } from "./payloadFields.ts";
import { ResourceStreams } from "./ResourceStreams.ts";
import { createResponse, rejectUnexpectedRequest } from "./responses.ts";
import type { SyncMediaChannel } from "./SyncMediaChannel.ts";
import type { TtsSynthesizerChannel } from "./TtsSynthesizerChannel.ts";
import { TtsTimelines } from "./TtsTimelines.ts";
import { warnOfUnexpectedNotification, warnOfUnexpectedOptions } from "./unexpectedNames.ts";

/**
 * The record it resolves to becomes the fields of the response.
 */
type PublicationRequest = (
	publication: IReaderPublication,
	payload: BridgePayload,
) => Promise<Record<string, unknown>>;

/**
 * Common shape for timelines from media overlays and from speech, so that both can be created,
 * registered and answered by the same method.
 */
type SyncMediaTimelineFactory = (
	publication: IReaderPublication,
	payload: BridgePayload,
	onProgress: TimelineProgressCallback,
) => Promise<ISyncMediaTimeline>;

/** Answers questions about a loaded book and the places in it. */
export class ReaderPublicationChannel extends BridgeChannel {
	readonly #view: Pick<ReaderView, "getReaderPublications" | "refresh">;
	readonly #readerPublications: ReadonlyMap<number, IReaderPublication>;
	readonly #syncMediaChannel: SyncMediaChannel;
	readonly #contentPositionTimelineChannel: ContentPositionTimelineChannel;
	readonly #ttsTimelines: TtsTimelines;
	readonly #streams = new ResourceStreams();
	/** By publication id. */
	readonly #openRequests = new OpenRequests<number>();

	constructor(
		view: Pick<ReaderView, "getReaderPublications" | "refresh">,
		readerPublications: ReadonlyMap<number, IReaderPublication>,
		syncMediaChannel: SyncMediaChannel,
		contentPositionTimelineChannel: ContentPositionTimelineChannel,
		ttsSynthesizerChannel: TtsSynthesizerChannel,
		annotationLayerChannel: Pick<AnnotationLayerChannel, "getAnnotationLayer">,
	) {
		super();
		this.#view = view;
		this.#readerPublications = readerPublications;
		this.#syncMediaChannel = syncMediaChannel;
		this.#contentPositionTimelineChannel = contentPositionTimelineChannel;
		this.#ttsTimelines = new TtsTimelines(ttsSynthesizerChannel, annotationLayerChannel);
	}

	getChannelId(): ChannelId {
		return "READER_PUBLICATION";
	}

	override handleIncomingNotification(payload: BridgePayload): void {
		switch (payload.type) {
			// EPUB and PDF need no separate handling, since the options go to the publication as
			// they are.
			case "IReaderPublicationSetEpubOptionsNotification":
			case "IReaderPublicationSetPdfOptionsNotification":
				this.setReaderPublicationOptions(
					readNumber(payload, "publicationId"),
					readRecord(payload, "options"),
				);
				break;
			case "IReaderPublicationDestroySyncMediaTimelineNotification":
				this.destroySyncMediaTimeline(readNumber(payload, "syncMediaTimelineId"));
				break;
			default:
				warnOfUnexpectedNotification(payload);
		}
	}

	override async handleIncomingRequest(payload: BridgePayload): Promise<BridgePayload> {
		// The cast is not checked, and need not be: with a missing id or one of another type,
		// `has` is simply false. Such requests skip `#openRequests`, which would otherwise keep an
		// entry for an id that is never unloaded. `#answer` then rejects them if they need a
		// publication.
		const publicationId = payload.publicationId as number;
		return this.#readerPublications.has(publicationId)
			? this.#openRequests.run(publicationId, () => this.#answer(payload))
			: this.#answer(payload);
	}

	async #answer(payload: BridgePayload): Promise<BridgePayload> {
		switch (payload.type) {
			case "IReaderPublicationCreateEpubContentPositionTimelineRequest":
			case "IReaderPublicationCreatePdfContentPositionTimelineRequest":
				return createResponse(payload, await this.#createContentPositionTimeline(payload));
			case "IReaderPublicationCreateEpubSyncMediaTimelineRequest":
				return this.#createSyncMediaTimeline(payload, createMediaOverlayTimeline);
			case "IReaderPublicationCreateTtsSyncMediaTimelineRequest":
				// Wrapped in an arrow function because `create` has to be called on
				// `#ttsTimelines`. Passed on bare, it would lose its `this`.
				return this.#createSyncMediaTimeline(payload, (...parts) => this.#ttsTimelines.create(...parts));
			case "IReaderPublicationResourceStreamStartRequest":
				return createResponse(payload, await this.resourceStreamStart(payload));
			case "IReaderPublicationResourceStreamNextRequest":
				return createResponse(payload, await this.#streams.next(readNumber(payload, "streamId")));
		}
		// The publication is looked up only if there is a handler. A message of unknown type is
		// therefore rejected as unexpected, even when its publication id is wrong too.
		const request = requests.get(payload.type);
		return request
			? createResponse(payload, await request(this.getPublicationOrThrow(payload), payload))
			: rejectUnexpectedRequest(payload);
	}

	getPublicationOrThrow(payload: BridgePayload): IReaderPublication {
		// Read raw, so that a missing id gives the same error code as an unknown one. Only numbers
		// count: the text "3" does not find book 3.
		const id = payload.publicationId;
		const publication = typeof id === "number" ? this.#readerPublications.get(id) : undefined;
		if (!publication) {
			throw new NativeSdkError("READER_PUBLICATION_NOT_FOUND", `No publication with id ${id}`);
		}
		return publication;
	}

	/** Called before the publication is destroyed. */
	handleReaderPublicationUnloaded(publicationId: number): void {
		// What still waits for an answer fails first, with "ABORTED". After that the timelines and
		// streams of the book are dropped. The ids come from `#ttsTimelines`, so the sync media
		// channel loses only the timelines listed there.
		this.#openRequests.end(publicationId);
		this.#ttsTimelines.forgetAwaited(publicationId);
		for (const timelineId of this.#ttsTimelines.getTimelineIds(publicationId)) {
			this.destroySyncMediaTimeline(timelineId);
		}
		this.#contentPositionTimelineChannel.handlePublicationUnloaded(publicationId);
		this.#streams.handlePublicationUnloaded(publicationId);
	}

	/** Players that were made of it stay. */
	destroySyncMediaTimeline(timelineId: number): void {
		// Called for every kind of sync media timeline, so `#ttsTimelines` is also told of ids
		// that it did not create.
		this.#syncMediaChannel.removeTimeline(timelineId);
		this.#ttsTimelines.handleTimelineRemoved(timelineId);
	}

	/** The options of pages that the reader sees take effect at once. */
	setReaderPublicationOptions(publicationId: number, options: object): void {
		// An unknown id is passed over without an error: this comes from a notification, which has
		// no answer, and the book may have been closed in the meantime.
		const publication = this.#readerPublications.get(publicationId);
		if (!publication) {
			return;
		}
		// Has to come before `setOptions`, so that the given names are compared with the options
		// the book had until now and not with themselves.
		warnOfUnexpectedOptions(options, publication.getOptions());
		publication.setOptions(options);
		updateFramePolicy([publication]);
		// A book that is loaded but not in the view causes no refresh.
		if (this.#view.getReaderPublications().includes(publication)) {
			this.#view.refresh(true);
		}
	}

	async resourceStreamStart(payload: BridgePayload): Promise<object> {
		const publication = this.getPublicationOrThrow(payload).getSourcePublication();
		// Only an EPUB has a resource provider to stream from. For a PDF the host gets an error
		// that names the media type.
		if (!(publication instanceof EpubPublication)) {
			const message = `Not available for: ${publication.getMediaType()}`;
			throw new NativeSdkError("RESOURCE_PROVIDER_NOT_AVAILABLE", message);
		}
		// The publication id goes along so that the streams of a book can be found when it is
		// unloaded.
		return this.#streams.start(
			readNumber(payload, "publicationId"),
			publication.getEpubResourceProvider(),
			readText(payload, "resourceUrl"),
			payload.debugInvalidSizeDelta,
		);
	}

	async #createContentPositionTimeline(payload: BridgePayload): Promise<object> {
		const publication = this.getPublicationOrThrow(payload);
		const publicationId = readNumber(payload, "publicationId");
		// Chosen by the host. It needs the id before the answer is there, to tell which timeline a
		// progress notification is about.
		const timelineId = readNumber(payload, "timelineId");
		const timeline = await createContentPositionTimeline(publication, payload, (progress) =>
			this.sendNotification({
				type: "IReaderPublicationContentPositionTimelineCreateProgressNotification",
				progress,
				timelineId,
			}),
		);
		// Registered only when it is complete, so a failed creation leaves nothing behind in the
		// timeline channel.
		this.#contentPositionTimelineChannel.addTimeline({ publicationId, timeline, timelineId });
		return {
			serializedData: timeline.toSerializedData(),
			timelineLength: timeline.getLength(),
			unit: timeline.getUnit(),
		};
	}

	/** A narration's timeline stays until the host destroys it, even when its publication is unloaded. */
	async #createSyncMediaTimeline(
		payload: BridgePayload,
		create: SyncMediaTimelineFactory,
	): Promise<BridgePayload> {
		const syncMediaTimelineId = readNumber(payload, "syncMediaTimelineId");
		const timeline = await create(this.getPublicationOrThrow(payload), payload, (progress) =>
			this.sendNotification({
				type: "IReaderPublicationSyncMediaTimelineCreateProgressNotification",
				progress,
				syncMediaTimelineId,
			}),
		);
		// Added before the answer is returned, so the host can use the id as soon as it has the
		// response.
		this.#syncMediaChannel.addTimeline(timeline, syncMediaTimelineId);
		return createResponse(payload, { syncMediaTimelineData: timeline.toJSON() });
	}
}

/** Requests that a publication answers by itself, by message type. */
const requests: ReadonlyMap<string, PublicationRequest> = new Map(
	Object.entries<PublicationRequest>({
		IReaderPublicationNavigationRequest: async (publication) => ({
			publicationNavigation: await publication.fetchPublicationNavigation(),
		}),
		async IReaderPublicationFetchNavigationItemReferencesRequest(publication, payload) {
			const options: NavigationItemReferenceOptions = readOptionalRecord(payload, "options") ?? {};
			// The list that `readList` returns is not used; the call is there for its check of the
			// field. Without `collectionTypes` there is nothing to check.
			if (options.collectionTypes) {
				readList(options, "collectionTypes");
			}
			const location = await publication.fetchUnresolvedContentLocation(readLocator(payload));
			return { result: await location.fetchNavigationItemReferences(options) };
		},
		async IReaderPublicationLocationFetchReaderDocumentsRequest(publication, payload) {
			const location = await publication.fetchUnresolvedContentLocation(readLocator(payload));
			// A list, because a range can reach over several documents. Each is named by its index
			// in the spine.
			return {
				readerDocumentIndexes: location.getReaderDocuments().map((document) => document.getIndexInSpine()),
			};
		},

		IReaderPublicationLocationCollapseToEndRequest: collapse((publication, locator) =>
			publication.getLocatorFactory().collapseRangeLocatorToEnd(locator),
		),
		IReaderPublicationLocationCollapseToStartRequest: collapse((publication, locator) =>
			publication.getLocatorFactory().collapseRangeLocatorToStart(locator),
		),

		IReaderPublicationLocationContainsRequest: compare((one, other) => one.contains(other)),
		IReaderPublicationLocationCreateRangeRequest: compare((one, other) => one.createRangeTo(other)),
		IReaderPublicationLocationEqualsRequest: compare((one, other) => one.equals(other)),
		IReaderPublicationLocationIntersectsRequest: compare((one, other) => one.intersects(other)),
		IReaderPublicationLocationIsAfterRequest: compare((one, other) => one.isAfter(other)),
		IReaderPublicationLocationIsBeforeRequest: compare((one, other) => one.isBefore(other)),

		IReaderPublicationLocationTextContentRequest: readContent((content) => content.getTextContent()),
		IReaderPublicationLocationTextContentAfterRequest: readContent((content, payload) =>
			content.getTextContentAfter(readNumber(payload, "textLength")),
		),
		IReaderPublicationLocationTextContentBeforeRequest: readContent((content, payload) =>
			content.getTextContentBefore(readNumber(payload, "textLength")),
		),
	}),
);

/** The publication checks what it is given. */
function readLocator(payload: BridgePayload): LocatorInput {
	return payload.locator as LocatorInput;
}

/** Done on the selectors alone, so that it works for places that the book no longer has. */
function collapse(
	getEdge: (publication: IReaderPublication, locator: Locator) => Locator,
): PublicationRequest {
	// The location serves only to turn the host's input into a `Locator`. The answer is again a
	// locator and not a location, and the entries that use this differ only in the edge they take.
	return async (publication, payload) => {
		const location = await publication.fetchUnresolvedContentLocation(readLocator(payload));
		return { result: getEdge(publication, location.getLocator()) };
	};
}

/**
 * The order of the two places counts: `one` comes from `locator` and `other` from `otherLocator`.
 * With `locator` in chapter 3 and `otherLocator` in chapter 2, "IsAfter" gives true and "IsBefore"
 * false. The result is a boolean, or a location when a range is created.
 */
function compare(
	operation: (one: IContentLocation, other: IContentLocation) => boolean | IContentLocation,
): PublicationRequest {
	return async (publication, payload) => {
		// Both places are looked up at the same time. If either lookup fails, the whole request
		// fails.
		const [one, other] = await Promise.all([
			publication.fetchContentLocation(readLocator(payload)),
			publication.fetchContentLocation(payload.otherLocator as LocatorInput),
		]);
		return { result: operation(one, other) };
	};
}

function readContent(
	read: (content: IContentResolver, payload: BridgePayload) => string,
): PublicationRequest {
	// Here the place is looked up with `fetchContentLocation`, unlike in `collapse`, since its
	// text is wanted and not just its selectors. `read` also gets the payload because some
	// requests carry a `textLength`. That field is read last, so an error from the lookup comes
	// before one about the length.
	return async (publication, payload) => {
		const location = await publication.fetchContentLocation(readLocator(payload));
		return { result: read(await location.fetchContentResolver(), payload) };
	};
}
