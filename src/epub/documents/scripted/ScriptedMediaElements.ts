/*
 * Passes news of media elements on to the engine as events and remembers the elements inside the
 * visible pages. An element is added by its inside event, updated by later news and removed by its
 * outside event. What is left at the end is reported as outside, so listeners don't keep players
 * that are gone.
 */
import { InternalError } from "../../../core/errors/InternalError.ts";
import { Logger } from "../../../core/logging/Logger.ts";
import {
	type PublicationMediaElementEngineEventType,
	publicationMediaElementEngineEventTypes,
} from "../../../engine/events/documentEvents.ts";
import type { EngineEventDispatcher } from "../../../engine/events/EngineEventDispatcher.ts";
import type { EngineEventTarget } from "../../../engine/events/EngineEventTarget.ts";
import type { IEngineEventMediaResource } from "../../../engine/events/inputEvents.ts";
import { type MessageFields, readNumber, readText } from "./messageFields.ts";

interface MediaElementNews {
	readonly message: MessageFields;
	readonly resource: IEngineEventMediaResource;
	readonly target: EngineEventTarget;
}

/** The audio and video elements of one loaded document, each with what was told of it last. */
export class ScriptedMediaElements {
	readonly #dispatcher: EngineEventDispatcher;
	readonly #latest = new Map<string, MediaElementNews>();

	constructor(dispatcher: EngineEventDispatcher) {
		this.#dispatcher = dispatcher;
	}

	handleNews(news: MediaElementNews): void {
		const { message } = news;
		// The type comes from the document, so an unknown one is dropped.
		const type = publicationMediaElementEngineEventTypes.find((known) => known === message.engineEventType);
		if (!type) {
			return;
		}
		// Instance ids count per iframe: instance 3 of iframe "a" becomes "a:3".
		const key = `${readText(message.iframeId)}:${readNumber(message.instanceId)}`;
		if (type === "mediaElementOutsideVisiblePages") {
			this.#latest.delete(key);
		} else if (type === "mediaElementInsideVisiblePages" || this.#latest.has(key)) {
			this.#latest.set(key, news);
		} else {
			// Such news is logged and not remembered, but still dispatched below.
			Logger.logError(new InternalError(`Unexpected scripted iframe media element event ${type}`));
		}
		this.#dispatch(type, news);
	}

	/** The document goes, and all its players with it. */
	destroy(): void {
		// Each goes out with the state, resource and target of its last news.
		for (const news of this.#latest.values()) {
			this.#dispatch("mediaElementOutsideVisiblePages", news);
		}
		this.#latest.clear();
	}

	#dispatch(
		type: PublicationMediaElementEngineEventType,
		{ message, resource, target }: MediaElementNews,
	): void {
		// Flags count only when exactly true, so a missing one reads as false.
		const state = {
			currentTimeMs: readNumber(message.currentTimeMs),
			durationMs: readNumber(message.durationMs),
			paused: message.paused === true,
			ready: message.ready === true,
		};
		this.#dispatcher.dispatchMediaElementEvent(type, state, resource, target);
	}
}
