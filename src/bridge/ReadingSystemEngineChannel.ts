/*
 * Builds the reading engine, its main view and the channels around them when the host's
 * configuration notification comes in, and from then on hands load requests to the publication
 * loader. One map of publications is created here and given to the view, search and publication
 * channels and to the loader, so that they all look up the same books. One sync media channel is
 * shared likewise: it holds timelines and players by id, while the engine makes and destroys the
 * players. Configuration has to come first: before it, load requests are rejected and player
 * notifications only log an error.
 */
import { Logger } from "../core/logging/Logger.ts";
import type { IReaderPublication } from "../engine/contracts/publication.ts";
import { ReadingSystemEngine } from "../engine/ReadingSystemEngine.ts";
import { AnnotationLayerChannel } from "./AnnotationLayerChannel.ts";
import { BridgeChannel } from "./BridgeChannel.ts";
import { NativeSdkError } from "./bridgeErrors.ts";
import { ContentPositionTimelineChannel } from "./ContentPositionTimelineChannel.ts";
import type { BridgePayload, ChannelId } from "./envelopes.ts";
import { NativeBridgeHolder } from "./nativeHosts.ts";
import { PublicationLoader } from "./PublicationLoader.ts";
import { readFlag, readNumber, readOptionalRecord, readRecord } from "./payloadFields.ts";
import { RandomAccessDataSourceChannel } from "./RandomAccessDataSourceChannel.ts";
import { ReaderDocumentSearchChannel } from "./ReaderDocumentSearchChannel.ts";
import { ReaderPublicationChannel } from "./ReaderPublicationChannel.ts";
import { ResourceProviderChannel } from "./ResourceProviderChannel.ts";
import { rejectUnexpectedRequest } from "./responses.ts";
import { SyncMediaChannel } from "./SyncMediaChannel.ts";
import { TtsSynthesizerChannel } from "./TtsSynthesizerChannel.ts";
import { warnOfUnexpectedNotification } from "./unexpectedNames.ts";
import { ViewChannel } from "./view/ViewChannel.ts";
import { WarmUp } from "./warmup/WarmUp.ts";

/** The host's first channel. Its configuration makes the engine, the view and all other channels. */
export class ReadingSystemEngineChannel extends BridgeChannel {
	/** By publication id. The other channels read it too. */
	readonly #readerPublications = new Map<number, IReaderPublication>();
	/** Null until the host has sent the configuration. */
	#loader: PublicationLoader | null = null;
	/**
	 * Channel and engine are kept as one value, so that a single null check covers both. Once set
	 * by the configuration it is not reset.
	 */
	#syncMedia: { channel: SyncMediaChannel; engine: ReadingSystemEngine } | null = null;
	#searchChannel: ReaderDocumentSearchChannel | null = null;
	readonly #warmUp: WarmUp;

	constructor(warmUp = new WarmUp()) {
		super();
		this.#warmUp = warmUp;
	}

	getChannelId(): ChannelId {
		return "READING_SYSTEM_ENGINE";
	}

	override handleIncomingNotification(payload: BridgePayload): void {
		switch (payload.type) {
			case "IReadingSystemEngineConfigurationNotification":
				this.configureReadingSystemEngine(payload);
				break;
			case "IReadingSystemEngineUnloadPublicationNotification":
				this.unloadPublication(readNumber(payload, "publicationId"));
				break;
			case "IReadingSystemEngineCreateSyncMediaPlayerNotification":
				this.createSyncMediaPlayer(payload);
				break;
			case "IReadingSystemEngineDestroySyncMediaPlayerNotification":
				this.destroySyncMediaPlayer(readNumber(payload, "playerId"));
				break;
			default:
				warnOfUnexpectedNotification(payload);
		}
	}

	/**
	 * Being async, it turns the error that #getLoader throws before the configuration into a
	 * rejected promise, so the caller meets it in the same way as a failed load.
	 */
	override async handleIncomingRequest(payload: BridgePayload): Promise<BridgePayload> {
		switch (payload.type) {
			case "IReadingSystemEngineLoadEpubRequest":
				return this.#getLoader().loadEpubPublication(payload);
			case "IReadingSystemEngineLoadEpubWithResourceProviderRequest":
				return this.#getLoader().loadEpubPublicationWithResourceProvider(payload);
			case "IReadingSystemEngineLoadPdfRequest":
				return this.#getLoader().loadPdfPublication(payload);
			default:
				return rejectUnexpectedRequest(payload);
		}
	}

	configureReadingSystemEngine(payload: BridgePayload): void {
		// A second configuration is logged and dropped before anything is built, so the first
		// engine stays in place with the players and books that the host's ids refer to.
		if (this.#loader) {
			Logger.logError(new NativeSdkError("READING_SYSTEM_ENGINE_ALREADY_CONFIGURED"));
			return;
		}
		const webClientOptions = readRecord(payload, "webClientOptions");
		// Read once and passed to both the data source channel and the loader, which therefore
		// can't disagree about it.
		const useCustomProtocols = readFlag(webClientOptions, "useCustomProtocolsForRequestInterception");
		const engine = new ReadingSystemEngine({
			platformWorkaroundOptions: { useTouchEventsOnIos: readFlag(payload, "useTouchEventsOnIos") },
		});
		const mainView = engine.createReaderView({
			constrainEngineEventsToReaderView: false,
			name: "MainView",
		});
		const syncMediaChannel = new SyncMediaChannel();
		// The same channel instance goes to the view and publication channels below:
		// createSyncMediaPlayer finds only timelines that were added to this one.
		this.#syncMedia = { channel: syncMediaChannel, engine };
		const annotationLayerChannel = new AnnotationLayerChannel(mainView);
		new ViewChannel(mainView, this.#readerPublications, syncMediaChannel, annotationLayerChannel);
		this.#searchChannel = new ReaderDocumentSearchChannel(
			engine.getReaderDocumentSearch(),
			mainView,
			this.#readerPublications,
		);
		const randomAccessDataSourceChannel = new RandomAccessDataSourceChannel(
			readFlag(webClientOptions, "enableNativeDataSourceRequests"),
			useCustomProtocols,
		);
		new ResourceProviderChannel(randomAccessDataSourceChannel);
		const ttsSynthesizerChannel = new TtsSynthesizerChannel();
		const contentPositionTimelineChannel = new ContentPositionTimelineChannel();
		// The last field to be set, and the one that marks the engine as configured. If a step
		// above throws, it stays null and load requests are still rejected.
		this.#loader = new PublicationLoader({
			engine,
			randomAccessDataSourceChannel,
			readerPublicationChannel: new ReaderPublicationChannel(
				mainView,
				this.#readerPublications,
				syncMediaChannel,
				contentPositionTimelineChannel,
				ttsSynthesizerChannel,
				annotationLayerChannel,
			),
			readerPublications: this.#readerPublications,
			useCustomProtocols,
			warmUp: this.#warmUp,
		});
		// Comes after all the channels above have been constructed, so that none of them is looked
		// for too early.
		NativeBridgeHolder.getInstance().warnOfMissingChannels();
	}

	unloadPublication(publicationId: number): void {
		const publication = this.#readerPublications.get(publicationId);
		// With a loader present the two channels are there too, because the configuration sets
		// them first. They get the publication object before the loader unloads it by id. An
		// unknown id, or an unload before the configuration, ends in the warning.
		if (this.#loader && publication) {
			this.#syncMedia?.channel.handlePublicationUnloaded(publication);
			this.#searchChannel?.handlePublicationUnloaded(publication);
			this.#loader.unload(publicationId);
		} else {
			Logger.logWarning(new NativeSdkError("INVALID_PUBLICATION_ID", `publicationId: ${publicationId}`));
		}
	}

	createSyncMediaPlayer(payload: BridgePayload): void {
		if (!this.#syncMedia) {
			Logger.logError(new NativeSdkError("READING_SYSTEM_ENGINE_NOT_CONFIGURED"));
			return;
		}
		const { channel, engine } = this.#syncMedia;
		// Throws for an unknown timeline id before the engine has made a player, so no player is
		// left without an id.
		const timeline = channel.getTimeline(readNumber(payload, "syncMediaTimelineId"));
		const playerId = readNumber(payload, "playerId");
		const player = engine.createSyncMediaPlayer(timeline, readOptionalRecord(payload, "options"));
		channel.addSyncMediaPlayer(player, playerId);
	}

	destroySyncMediaPlayer(playerId: number): void {
		if (!this.#syncMedia) {
			Logger.logError(new NativeSdkError("READING_SYSTEM_ENGINE_NOT_CONFIGURED"));
			return;
		}
		const { channel, engine } = this.#syncMedia;
		const player = channel.getSyncMediaPlayer(playerId);
		// The engine destroys first and the channel forgets afterwards, so what the player tells
		// while it is being destroyed is not yet held back from the host. The lookup above throws
		// for an unknown id, which includes a second destroy of the same id.
		engine.destroySyncMediaPlayer(player);
		channel.removeDestroyedSyncMediaPlayer(player, playerId);
	}

	#getLoader(): PublicationLoader {
		if (!this.#loader) {
			throw new NativeSdkError("READING_SYSTEM_ENGINE_NOT_CONFIGURED");
		}
		return this.#loader;
	}
}
