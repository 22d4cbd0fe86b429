/*
 * Keeps the lists of format adapters, loaded publications, views and media players, and hands out
 * what they share: the event bus, the listener registries, the document search and the audio pool.
 * Loading picks an adapter, waits for it to build the reader publication, and lists the result
 * only if the engine still lives and has no such publication yet. An adapter must therefore be
 * added before the publications that need it. Destruction goes from the users to what they use:
 * players, views, publications, then the shared parts. Afterwards, adding, creating and loading
 * throw.
 */
import { Logger } from "../core/logging/Logger.ts";
import { copyOptions, mergeOptions, type OptionsPatch } from "../core/options/mergeOptions.ts";
import type { IPublication } from "../core/publication/IPublication.ts";
import type { IFormatAdapter, IReaderPublication } from "./contracts/publication.ts";
import type { ISyncMediaTimeline } from "./contracts/timelines.ts";
import { EngineError, EngineErrorType } from "./EngineError.ts";
import { engineStylesheet } from "./engineStylesheet.ts";
import type { EngineEventType } from "./events/EngineEvent.ts";
import { EngineEventBus } from "./events/EngineEventBus.ts";
import {
	type EngineEventListener,
	EngineEventListenerRegistry,
} from "./events/EngineEventListenerRegistry.ts";
import type { EngineEventMap } from "./events/EngineEventMap.ts";
import { ReaderDocumentSearch } from "./search/ReaderDocumentSearch.ts";
import { insertStylesheet } from "./support/insertStylesheet.ts";
import { AudioElementPool } from "./syncmedia/audio/AudioElementPool.ts";
import { SyncMediaPlayer } from "./syncmedia/SyncMediaPlayer.ts";
import type { ISyncMediaPlayerOptions } from "./syncmedia/syncMediaOptions.ts";
import { ReaderView } from "./view/ReaderView.ts";
import type { PartialReaderViewOptions } from "./view/readerViewOptions.ts";

export interface IReadingSystemEngineOptions {
	platformWorkaroundOptions: {
		/** More sources that documents may connect to, for the content security policy they get in Firefox. */
		firefoxCspConnectDomains: string[];
		/** Views take touch events instead of pointer events on iOS, and on a Mac with a touch screen. */
		useTouchEventsOnIos: boolean;
		/** Audio elements are made at the first touch, where the platform allows them sound only then. */
		prepareSyncMediaAudioElementsOnFirstUserInteraction: boolean;
	};
}

const defaultOptions: IReadingSystemEngineOptions = {
	platformWorkaroundOptions: {
		firefoxCspConnectDomains: [],
		useTouchEventsOnIos: false,
		prepareSyncMediaAudioElementsOnFirstUserInteraction: false,
	},
};

const frameworkVersion = "3.4.0";

/** The root of the reading system. It owns the publications loaded through it and the views made by it. */
export class ReadingSystemEngine {
	#destroyed = false;
	#options: IReadingSystemEngineOptions;
	readonly #eventBus = new EngineEventBus(this);
	readonly #listeners = new EngineEventListenerRegistry();
	readonly #internalListeners = new EngineEventListenerRegistry();
	#formatAdapters: IFormatAdapter[] = [];
	#readerPublications: IReaderPublication[] = [];
	#readerViews: ReaderView[] = [];
	readonly #readerDocumentSearch = new ReaderDocumentSearch();
	#syncMediaPlayers: SyncMediaPlayer[] = [];
	/**
	 * Made at the first request, or in the constructor when the option asks for it. While it is
	 * null, destroy() has no pool to release.
	 */
	#audioElementPool: AudioElementPool | null = null;

	constructor(options?: OptionsPatch<IReadingSystemEngineOptions>) {
		this.#options = mergeOptions(options, defaultOptions);
		insertStylesheet(engineStylesheet);
		if (this.#options.platformWorkaroundOptions.prepareSyncMediaAudioElementsOnFirstUserInteraction) {
			// The first touch may come long before the first sound.
			this.getAudioElementPool();
		}
	}

	/** For embedders. */
	static getFrameworkVersion(): string {
		return frameworkVersion;
	}

	/** For embedders. */
	addEngineEventListener<Type extends EngineEventType>(
		type: Type,
		listener: EngineEventListener<EngineEventMap[Type]>,
	): void {
		this.#assertNotDestroyed();
		this.#listeners.add(type, listener);
	}

	/** Adapters are asked in the order in which they were added. */
	addFormatAdapter(adapter: IFormatAdapter): void {
		this.#assertNotDestroyed();
		this.#formatAdapters.push(adapter);
	}

	createReaderView(options?: PartialReaderViewOptions): ReaderView {
		this.#assertNotDestroyed();
		const view = new ReaderView(this, options);
		this.#readerViews.push(view);
		return view;
	}

	createSyncMediaPlayer(
		timeline: ISyncMediaTimeline,
		options?: OptionsPatch<ISyncMediaPlayerOptions> | null,
	): SyncMediaPlayer {
		this.#assertNotDestroyed();
		const player = new SyncMediaPlayer(this, timeline, options);
		this.#syncMediaPlayers.push(player);
		return player;
	}

	destroy(): void {
		if (this.#destroyed) {
			return;
		}
		// Set before anything is torn down: a call of destroy() that comes back from a player,
		// view or publication returns at once, and a load that still waits for its adapter finds
		// the flag when it goes on.
		this.#destroyed = true;
		// Players and views leave their lists before the publications are unloaded, so #unload
		// finds no user among them and logs no READER_PUBLICATION_IN_USE.
		const players = this.#syncMediaPlayers;
		this.#syncMediaPlayers = [];
		for (const player of players) {
			player.destroy();
		}
		const views = this.#readerViews;
		this.#readerViews = [];
		for (const view of views) {
			view.destroy();
		}
		// The loop runs over a copy, as #unload replaces the list with a shorter one each time.
		for (const readerPublication of this.getReaderPublications()) {
			this.#unload(readerPublication);
		}
		this.#readerDocumentSearch.destroy();
		this.#audioElementPool?.destroy();
		this.#formatAdapters = [];
		// Cleared at the end, so that listeners are still registered while players, views and
		// publications are being destroyed.
		this.#listeners.clear();
		this.#internalListeners.clear();
	}

	destroyReaderView(view: ReaderView): void {
		// The instanceof test comes first: null or a foreign object gets this error instead of a
		// TypeError from the method call.
		if (!(view instanceof ReaderView) || view.getReadingSystemEngine() !== this) {
			throw new EngineError(
				EngineErrorType.INVALID_READER_VIEW,
				"ReaderView was not created with this ReadingSystemEngine",
			);
		}
		// The view leaves the list before it is destroyed, so getReaderViews() doesn't offer it to
		// code that runs during its destruction.
		this.#readerViews = this.#readerViews.filter((other) => other !== view);
		view.destroy();
	}

	/** All that sounds in this engine takes its elements from here. */
	getAudioElementPool(): AudioElementPool {
		// The option is read only when the pool is made. A later setOptions() doesn't reach a pool
		// that exists.
		this.#audioElementPool ??= new AudioElementPool(
			this.#options.platformWorkaroundOptions.prepareSyncMediaAudioElementsOnFirstUserInteraction,
		);
		return this.#audioElementPool;
	}

	destroySyncMediaPlayer(player: SyncMediaPlayer): void {
		if (!(player instanceof SyncMediaPlayer) || player.getReadingSystemEngine() !== this) {
			throw new EngineError(
				EngineErrorType.INVALID_SYNC_MEDIA_PLAYER,
				"SyncMediaPlayer was not created with this ReadingSystemEngine",
			);
		}
		this.#syncMediaPlayers = this.#syncMediaPlayers.filter((other) => other !== player);
		player.destroy();
	}

	getEngineEventListeners(type: EngineEventType): readonly EngineEventListener[] {
		return this.#listeners.get(type);
	}

	getEventBus(): EngineEventBus {
		return this.#eventBus;
	}

	/** For embedders. */
	getFrameworkVersion(): string {
		return frameworkVersion;
	}

	/** For parts of the engine that must hear every event, even a stopped one. */
	getInternalEngineEventListeners(): EngineEventListenerRegistry {
		return this.#internalListeners;
	}

	getOptions(): IReadingSystemEngineOptions {
		return copyOptions(this.#options);
	}

	getReaderDocumentSearch(): ReaderDocumentSearch {
		return this.#readerDocumentSearch;
	}

	getReaderPublications(): IReaderPublication[] {
		// A copy, so that callers can unload publications while they go through it, and can't
		// change the engine's own list.
		return [...this.#readerPublications];
	}

	/** For embedders. */
	getReaderViewByName(name: string): ReaderView | null {
		// Nothing here keeps names unique: of two views with the same name, the one created first
		// is found.
		return this.#readerViews.find((view) => view.getName() === name) ?? null;
	}

	getReaderViews(): ReaderView[] {
		return [...this.#readerViews];
	}

	/** For embedders. */
	getSyncMediaPlayerByName(name: string): SyncMediaPlayer | null {
		return this.#syncMediaPlayers.find((player) => player.getName() === name) ?? null;
	}

	getSyncMediaPlayers(): SyncMediaPlayer[] {
		return [...this.#syncMediaPlayers];
	}

	/** For embedders. */
	isDestroyed(): boolean {
		return this.#destroyed;
	}

	/** Throws when the engine or the publication is destroyed already; whatever fails later rejects. */
	loadPublication(
		publication: IPublication,
		readerPublicationOptions?: object | null,
	): Promise<IReaderPublication> {
		// These checks throw at once only because the method isn't async. Marked as async, it
		// would turn them into rejections.
		this.#assertNotDestroyed();
		if (publication.isDestroyed()) {
			throw new EngineError(EngineErrorType.PUBLICATION_IN_DESTROYED_STATE);
		}
		return this.#load(publication, readerPublicationOptions);
	}

	/** For embedders. */
	removeEngineEventListener<Type extends EngineEventType>(
		type: Type,
		listener: EngineEventListener<EngineEventMap[Type]>,
	): void {
		this.#listeners.remove(type, listener);
	}

	/** Keys that are given without a value fall back to their defaults. For embedders. */
	setOptions(options: OptionsPatch<IReadingSystemEngineOptions>): void {
		// The inner merge lays the new values over the current ones, the outer one fills what was
		// left without a value. If useTouchEventsOnIos is true and is now given as undefined, it
		// ends as false, the default, while options that aren't mentioned keep their current
		// values.
		this.#options = mergeOptions(mergeOptions(options, this.#options, true), defaultOptions);
	}

	/** Reader publications call this when they are destroyed, so it does nothing for one that is gone already. */
	unloadPublication(readerPublication: IReaderPublication): void {
		if (readerPublication.getReadingSystemEngine() !== this) {
			throw new EngineError(
				EngineErrorType.INVALID_READER_PUBLICATION,
				"ReaderPublication was not created with this ReadingSystemEngine",
			);
		}
		this.#unload(readerPublication);
	}

	async #load(publication: IPublication, options: object | null | undefined): Promise<IReaderPublication> {
		// The first adapter that accepts the publication gets it, and later ones aren't asked. A
		// special adapter must therefore be added before a more general one.
		const adapter = this.#formatAdapters.find((candidate) =>
			candidate.isPublicationSupported(publication, this),
		);
		if (!adapter) {
			throw new EngineError(EngineErrorType.FORMAT_ADAPTER_MISSING, `format="${publication.getType()}"`);
		}
		const readerPublication = await adapter.createReaderPublication(publication, this, options);
		// Both conditions are tested after the wait, because the engine may have been destroyed or
		// the same publication loaded in the meantime. Nothing waits between this test and the
		// push below, so of two parallel loads of one publication the first to arrive here is kept
		// and the second is refused.
		const refusal = this.#destroyed
			? EngineErrorType.READING_SYSTEM_ENGINE_IN_DESTROYED_STATE
			: this.#isLoaded(publication, readerPublication)
				? EngineErrorType.PUBLICATION_ALREADY_LOADED
				: null;
		if (refusal) {
			// The refused one was never listed, so destroy() of the engine wouldn't reach it. It
			// has to be released here.
			readerPublication.destroy();
			throw new EngineError(refusal);
		}
		this.#readerPublications.push(readerPublication);
		return readerPublication;
	}

	/** Also true for another copy of a loaded publication. */
	#isLoaded(publication: IPublication, readerPublication: IReaderPublication): boolean {
		// One of three signs is enough: the same object, an equal hash signature or an equal
		// default URL. The last one ensures that no two loaded publications share a default
		// locator URL.
		return this.#readerPublications.some((loaded) => {
			const source = loaded.getSourcePublication();
			return (
				source === publication ||
				source.getHashSignature() === publication.getHashSignature() ||
				loaded.getDefaultLocatorUrl() === readerPublication.getDefaultLocatorUrl()
			);
		});
	}

	#unload(readerPublication: IReaderPublication): void {
		// Ends the circle of calls: destroying a publication leads back here through
		// unloadPublication(), and by then it is off the list.
		if (!this.#readerPublications.includes(readerPublication)) {
			return;
		}
		// Use by a view or a player is logged but doesn't stop the unloading. Whoever unloads a
		// publication has to destroy its views and players first, or they are left with a
		// destroyed one.
		if (this.#readerViews.some((view) => view.getReaderPublications().includes(readerPublication))) {
			Logger.logError(
				new EngineError(
					EngineErrorType.READER_PUBLICATION_IN_USE,
					"ReaderPublication is still in use by a ReaderView",
				),
			);
		}
		if (
			this.#syncMediaPlayers.some(
				(player) => player.getTimeline().getReaderPublication() === readerPublication,
			)
		) {
			Logger.logError(
				new EngineError(
					EngineErrorType.READER_PUBLICATION_IN_USE,
					"ReaderPublication is still in use by a SyncMediaPlayer",
				),
			);
		}
		// This must come before destroy(). Otherwise the call back from the publication would find
		// it still listed and run through all of this again.
		this.#readerPublications = this.#readerPublications.filter((other) => other !== readerPublication);
		// When the publication's own destroy() led here, it may count as destroyed already and
		// isn't destroyed a second time.
		if (!readerPublication.isDestroyed()) {
			readerPublication.destroy();
		}
	}

	/**
	 * Guards the methods that would give the engine something new to own or to call. Removing and
	 * reading stay possible after destruction.
	 */
	#assertNotDestroyed(): void {
		if (this.#destroyed) {
			throw new EngineError(EngineErrorType.READING_SYSTEM_ENGINE_IN_DESTROYED_STATE);
		}
	}
}
