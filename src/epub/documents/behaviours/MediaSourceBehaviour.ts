/*
 * Picks the sources on construction, and on attach gives the element a waiting source while the
 * real URLs are created. A single source becomes the element's `src`; several are appended as
 * `source` children. Loading runs on while the page is shown, hidden or detached, so each step
 * after an await checks `#isDestroyed`. Showing and hiding start and end the event tracker
 * independently of loading.
 */
import {
	createHtmlElement,
	getAttribute,
	insertNode,
	removeAttribute,
	setAttribute,
} from "../../../core/dom/documentMembers.ts";
import { Logger } from "../../../core/logging/Logger.ts";
import { logFailure } from "../../../core/logging/logFailure.ts";
import { revokeObjectUrl } from "../../../core/platform/objectUrls.ts";
import type { URL } from "../../../core/url/URL.ts";
import { URLUtils } from "../../../core/url/URLUtils.ts";
import type { MediaSourceFactory } from "../../../engine/syncmedia/streaming/MediaSourceFactory.ts";
import { createWaitingSource, replaceSource } from "./awaitedMedia.ts";
import type { DocumentEngineEvents } from "./DocumentEngineEvents.ts";
import type { IElementBehaviour } from "./ElementBehaviourRegistry.ts";
import { MediaElementEventTracker } from "./MediaElementEventTracker.ts";
import { createMediaResourceForElement } from "./MediaResource.ts";
import { readMediaSources } from "./mediaSources.ts";

interface PlayableSource {
	/** A data URL as it stands, which needs no loading. */
	readonly url: URL | string;
	readonly type: string | null;
}

/** Gives an audio or video element sources that it can play, and reports on it while the page is shown. */
export class MediaSourceBehaviour implements IElementBehaviour {
	readonly #element: HTMLMediaElement;
	readonly #factory: MediaSourceFactory;
	readonly #events: DocumentEngineEvents;
	readonly #sources: readonly PlayableSource[];
	/**
	 * Every id that the factory gave out, kept so that `detach` can revoke them.
	 */
	readonly #sourceIds: number[] = [];
	/** Stands in until a source has come. */
	#waitingUrl: string | null = null;
	#isVisible = false;
	#isDestroyed = false;
	#tracker: MediaElementEventTracker | null = null;

	constructor(element: HTMLMediaElement, factory: MediaSourceFactory, events: DocumentEngineEvents) {
		this.#element = element;
		this.#factory = factory;
		this.#events = events;
		this.#sources = this.#findSources();
	}

	attach(): void {
		const [source] = this.#sources;
		if (source) {
			this.#waitingUrl = createWaitingSource(this.#element);
			if (this.#waitingUrl) {
				this.#element.src = this.#waitingUrl;
			}
			const loading = this.#sources.length === 1 ? this.#loadOnly(source) : this.#loadAll();
			// Also ends the waiting when no source could be loaded, so the element doesn't wait
			// for ever.
			loading.catch(logFailure).finally(() => this.#endWaiting());
		}
	}

	show(): void {
		this.#isVisible = true;
		this.#startTracking();
	}

	hide(): void {
		this.#isVisible = false;
		this.#tracker?.destroy();
		this.#tracker = null;
	}

	detach(): void {
		// Set first, so that a load still under way leaves the element alone when its URL comes.
		this.#isDestroyed = true;
		this.#endWaiting();
		for (const id of this.#sourceIds) {
			this.#factory.revokeUrl(id);
		}
	}

	async #loadOnly(source: PlayableSource): Promise<void> {
		const url = await this.#createUrl(source);
		if (!this.#isDestroyed) {
			replaceSource(this.#element, () => {
				// Must come before the new `src` is set, since it removes that attribute.
				this.#endWaiting();
				this.#element.src = url;
			});
			this.#startTracking();
		}
	}

	/** One after the other: most players need but the first, and a phone has little memory. */
	async #loadAll(): Promise<void> {
		for (const source of this.#sources) {
			if (this.#isDestroyed) {
				return;
			}
			try {
				const url = await this.#createUrl(source);
				if (!this.#isDestroyed) {
					replaceSource(this.#element, () => {
						// A `src` attribute takes precedence over `source` children, so the
						// waiting one has to go first. For later sources this does nothing.
						this.#endWaiting();
						this.#appendSource(url, source.type);
					});
				}
			} catch (error) {
				// One source that fails doesn't keep the next from being tried.
				logFailure(error);
			}
		}
		if (!this.#isDestroyed) {
			// No source has brought even its metadata yet, so the element is made to choose among
			// its children anew.
			if (this.#element.readyState === HTMLMediaElement.HAVE_NOTHING) {
				replaceSource(this.#element, () => this.#element.load());
			}
			this.#startTracking();
		}
	}

	#endWaiting(): void {
		// Reached from several places, but only the first call acts; a later one would otherwise
		// remove the real `src`.
		if (this.#waitingUrl) {
			revokeObjectUrl(this.#waitingUrl);
			this.#waitingUrl = null;
			removeAttribute(this.#element, "src");
			// Removing the attribute alone doesn't make the element let go of what it had loaded.
			this.#element.load();
		}
	}

	async #createUrl({ url }: PlayableSource): Promise<string> {
		if (typeof url === "string") {
			return url;
		}
		const { mediaSourceId, urlPromise } = this.#factory.createUrl(this.#element, url);
		// Noted before the URL is awaited, so that `detach` can revoke a source that is still
		// loading.
		this.#sourceIds.push(mediaSourceId);
		return urlPromise;
	}

	#appendSource(url: string, type: string | null): void {
		const element = createHtmlElement(this.#element.ownerDocument, "source");
		setAttribute(element, "src", url);
		if (type) {
			setAttribute(element, "type", type);
		}
		insertNode(this.#element, element, null);
	}

	/** Those that the browser says it can play; all when it can play none, since it may be wrong. */
	#findSources(): PlayableSource[] {
		try {
			const base = this.#events.processedDocument.getContentUrl();
			const sources = (readMediaSources((name) => getAttribute(this.#element, name)) ?? []).map(
				({ isDataUrl, src, type }) => ({
					url: isDataUrl ? src : URLUtils.resolve(src, base),
					type,
				}),
			);
			// `canPlayType` answers with an empty string for a type it can't play; a source
			// without a type stays in. Of two typed sources with one refused, one is left, and
			// `attach` takes the way of the single source.
			const playable = sources.filter(({ type }) => !type || this.#element.canPlayType(type) !== "");
			return playable.length > 0 ? playable : sources;
		} catch (error) {
			Logger.logError(error);
			// With no sources `attach` does nothing, and the element stays as the document has it.
			return [];
		}
	}

	#startTracking(): void {
		// Called on show and again after loading, whichever comes first. An existing tracker is
		// kept, and where no resource or location was found the later call tries again.
		if (this.#tracker || !this.#isVisible) {
			return;
		}
		const { context, processedDocument } = this.#events;
		const resource = createMediaResourceForElement(this.#element, processedDocument);
		const location = resource && this.#events.createLocation(this.#element);
		if (resource && location) {
			const dispatcher = context.getEngineEventDispatcher();
			const target = this.#events.createTarget(this.#element, location);
			this.#tracker = new MediaElementEventTracker(this.#element, (type, state) =>
				dispatcher.dispatchMediaElementEvent(type, state, resource, target),
			);
		}
	}
}
