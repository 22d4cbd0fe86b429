/*
 * Stands between media elements and the platform: a source without a URL scheme is loaded through
 * the host, and until its URL arrives a request per element keeps what scripts asked for. The
 * overridden members consult that request first and fall back to the platform once it is loaded or
 * absent. Tracking runs beside this in a map of its own, where connected elements that were given
 * a source wait as null entries until `show` gives them trackers.
 */
import {
	getAttribute,
	isConnected,
	removeAttribute,
	setAttribute,
} from "../../../../core/dom/documentMembers.ts";
import { copyEventTarget } from "../../../../core/dom/EngineEventTargetNodeUtils.ts";
import { Logger } from "../../../../core/logging/Logger.ts";
import { logFailure } from "../../../../core/logging/logFailure.ts";
import { urlScheme } from "../../../../core/url/urlScheme.ts";
import type {
	PublicationMediaElementEngineEventType,
	PublicationMediaElementState,
} from "../../../../engine/events/documentEvents.ts";
import { createWaitingSource, replaceSource } from "../../behaviours/awaitedMedia.ts";
import { MediaElementEventTracker } from "../../behaviours/MediaElementEventTracker.ts";
import { IFrameMessageType } from "../../scripted/iframeMessages.ts";
import type { HostChannel } from "../HostChannel.ts";
import { getNodePosition } from "../input/eventFields.ts";
import { overrideMethod, overrideProperty } from "../platform/memberOverride.ts";
import { loadMedia } from "./loadMedia.ts";
import { chooseMediaSource } from "./mediaChoice.ts";
import { overrideSource } from "./overrideSource.ts";
import { SharedUrls, type UrlUse } from "./SharedUrls.ts";

/** A file of the book that an element is to play, and how, as soon as it is there. */
interface MediaRequest {
	readonly use: UrlUse;
	currentTime: number;
	/**
	 * Read when loading ends: a `pause` that came after `play` cancels the playback still to
	 * start.
	 */
	isPaused: boolean;
	isLoaded: boolean;
}

/** Plays the book's sounds and films in its audio and video elements, and tells how they are doing. */
export class MediaElementProxy {
	readonly #host: HostChannel;
	readonly #urls: SharedUrls;
	/**
	 * The platform's `load`, taken before the override below. The overridden one does nothing to
	 * an element whose request is pending, which is just when a reset is needed.
	 */
	readonly #reset: (element: HTMLMediaElement) => void;
	/**
	 * An entry stays after loading, so `src` still reads as the book's own path. Late results
	 * compare their request with the entry here to learn whether another source has replaced it.
	 */
	readonly #requests = new WeakMap<Element, MediaRequest>();
	/** Null until the document is shown. */
	readonly #trackers = new Map<HTMLMediaElement, MediaElementEventTracker | null>();
	#isShown = false;
	#lastInstanceId = 0;

	constructor(host: HostChannel) {
		this.#host = host;
		this.#urls = new SharedUrls((source, isWanted) => loadMedia(host, source, isWanted));
		const { prototype } = HTMLMediaElement;
		const { load } = prototype;
		this.#reset = (element) => load.call(element);
		overrideSource(prototype, "src", {
			get: (element) => this.#requests.get(element)?.use.source ?? null,
			set: (element, source) => this.#setSource(element as HTMLMediaElement, source),
		});
		overrideProperty(prototype, "currentTime", {
			// A script that sets 12.5 before the file is there reads 12.5 back, and `#apply` hands
			// it to the platform later. A pending 0 is also answered from here, as only null falls
			// through.
			get: (element, platform) => this.#getPendingRequest(element)?.currentTime ?? platform.get(element),
			set: (element, value, platform) => {
				const request = this.#getPendingRequest(element);
				if (request) {
					request.currentTime = Number(value);
				} else {
					platform.set(element, value);
				}
			},
		});
		overrideMethod(prototype, "play", (element, _args, platform) => this.#play(element, platform));
		overrideMethod(prototype, "pause", (element, _args, platform) => {
			const request = this.#requests.get(element);
			if (request) {
				request.isPaused = true;
			}
			platform();
		});
		overrideMethod(prototype, "load", (element, _args, platform) => {
			// Comes first because it may create the request that the next check looks for.
			this.adopt(element);
			if (!this.#getPendingRequest(element)) {
				platform();
			}
		});
		window.Audio = new Proxy(window.Audio, {
			construct(platform, [source], newTarget) {
				// With the source the platform would look for it at once, and tell that it found nothing.
				const audio: HTMLAudioElement = Reflect.construct(platform, [], newTarget);
				if (source !== undefined) {
					audio.src = source;
				}
				return audio;
			},
		});
	}

	/** Begins to tell of the elements. */
	show(): void {
		// Must be set before the loop, or `#track` would only store null again.
		this.#isShown = true;
		for (const element of [...this.#trackers.keys()]) {
			this.#track(element);
		}
	}

	/** Gives an element that names its sources by itself the one it can play. */
	adopt(element: HTMLMediaElement): void {
		if (this.#requests.has(element)) {
			// The source may have been set while the element was outside the document, when
			// tracking was skipped.
			this.#track(element);
			return;
		}
		const source = chooseMediaSource(element);
		if (source && !this.#setSource(element, source) && getAttribute(element, "src") === null) {
			setAttribute(element, "src", source);
		}
	}

	/** An element that left the document for good has no place that could be told. */
	abandon(element: HTMLMediaElement): void {
		// An element that was merely moved is connected again and keeps its tracker. The request
		// is left alone in either case.
		if (!isConnected(element)) {
			this.#trackers.get(element)?.destroy();
			this.#trackers.delete(element);
		}
	}

	#getPendingRequest(element: Element): MediaRequest | null {
		const request = this.#requests.get(element);
		return request && !request.isLoaded ? request : null;
	}

	/** False when the platform is to play the source by itself. */
	#setSource(element: HTMLMediaElement, source: string | null): boolean {
		const former = this.#requests.get(element);
		if (former) {
			if (source === former.use.source) {
				return true;
			}
			// If this was the last use of a file still loading, its entry is dropped and
			// `loadMedia` stops before the next piece.
			former.use.release();
			this.#requests.delete(element);
		}
		if (source) {
			this.#track(element);
		}
		// A path such as "audio/a.mp3" goes on to the host, while "https:" and "data:" sources are
		// left to the platform, though tracked like the others.
		if (!source || urlScheme(source) !== null) {
			return false;
		}
		const request: MediaRequest = {
			use: this.#urls.use(source),
			currentTime: 0,
			isPaused: element.paused,
			isLoaded: false,
		};
		this.#requests.set(element, request);
		const waitingUrl = createWaitingSource(element);
		if (waitingUrl) {
			setAttribute(element, "src", waitingUrl);
		}
		request.use.loading
			.then((url) => this.#apply(element, request, url))
			.catch((error) => {
				logFailure(error);
				// Only the current request may clear the attribute, which otherwise could hold the
				// URL of a newer source.
				if (waitingUrl && this.#requests.get(element) === request) {
					removeAttribute(element, "src");
					this.#reset(element);
				}
			});
		return true;
	}

	#apply(element: HTMLMediaElement, request: MediaRequest, url: string): void {
		if (this.#requests.get(element) === request) {
			// Precedes setting the time: while the request is pending, the overridden
			// `currentTime` would write the value back into the request instead of the element.
			request.isLoaded = true;
			replaceSource(element, () => setAttribute(element, "src", url));
			if (request.currentTime > 0) {
				element.currentTime = request.currentTime;
			}
		}
	}

	#play(element: HTMLMediaElement, platformPlay: () => unknown): unknown {
		this.adopt(element);
		const request = this.#requests.get(element);
		if (!request || request.isLoaded) {
			return platformPlay();
		}
		request.isPaused = false;
		// Loading within a tap, if only nothing, is what lets the element play after it.
		removeAttribute(element, "src");
		this.#reset(element);
		// `#setSource` attached its `#apply` to this same promise earlier, so the real URL is in
		// place before the platform is told to play. After a pause the promise resolves without
		// playback.
		return request.use.loading.then(() => {
			if (request.isPaused) {
				Logger.logWarning("Paused before playback started");
				return undefined;
			}
			return platformPlay();
		});
	}

	#track(element: HTMLMediaElement): void {
		// Both a missing entry and null pass this check, so only an existing tracker prevents a
		// second one.
		if (this.#trackers.get(element) || !isConnected(element)) {
			return;
		}
		if (!this.#isShown) {
			this.#trackers.set(element, null);
			return;
		}
		// An element that is abandoned and later tracked again gets a new number.
		const instanceId = ++this.#lastInstanceId;
		const tracker = new MediaElementEventTracker(element, (type, state) =>
			this.#report(element, instanceId, type, state),
		);
		this.#trackers.set(element, tracker);
	}

	#report(
		element: HTMLMediaElement,
		instanceId: number,
		engineEventType: PublicationMediaElementEngineEventType,
		state: PublicationMediaElementState,
	): void {
		const position = getNodePosition(element);
		// Without a path the event names no place in the document and is dropped, except the one
		// telling that the element is outside the visible pages.
		if (position.containerPath || engineEventType === "mediaElementOutsideVisiblePages") {
			this.#host.notify({
				type: IFrameMessageType.MEDIA_ELEMENT_EVENT,
				engineEventType,
				instanceId,
				nodeData: copyEventTarget(element),
				...position,
				...state,
			});
		}
	}
}
