import type { MouseEngineEvent } from "../../../engine/events/inputEvents.ts";
import { FrameClicks } from "../../../engine/input/FrameClicks.ts";
import type { FrameContent } from "../../../engine/input/frameContent.ts";
import { type DocumentEngineEvents, toElement } from "./DocumentEngineEvents.ts";
import type { IElementBehaviour } from "./ElementBehaviourRegistry.ts";
import { findLinkHref, findPlatformLink } from "./linkTargets.ts";
import { emitNavigationIntent } from "./navigationIntent.ts";

const navigatingTypes = ["click", "auxclick"] as const;

/** Reports clicks, and turns those on links into wishes of the reader. */
export class ClickBehaviour implements IElementBehaviour {
	readonly #root: Element;
	readonly #content: FrameContent;
	readonly #events: DocumentEngineEvents;
	#clicks: FrameClicks | null = null;

	constructor(root: Element, content: FrameContent, events: DocumentEngineEvents) {
		this.#root = root;
		this.#content = content;
		this.#events = events;
	}

	/** Not only when the page has come to rest: the reader taps on while it is coming in. */
	attach(): void {
		for (const type of navigatingTypes) {
			this.#root.addEventListener(type, preventNavigation, true);
		}
		this.#clicks = new FrameClicks(this.#content, (event, target) => this.#followLink(event, target));
	}

	detach(): void {
		for (const type of navigatingTypes) {
			this.#root.removeEventListener(type, preventNavigation, true);
		}
		this.#clicks?.destroy();
		this.#clicks = null;
	}

	#followLink(event: MouseEngineEvent, target: EventTarget | null): void {
		const element = toElement(target);
		const href = element && findLinkHref(element);
		if (href && this.#events.context.getReaderViewProperty("contentDocumentEventHandlersEnabled")) {
			emitNavigationIntent(href, event, this.#events);
		}
	}
}

/** A frame that followed a link would lose its page, or show a web page inside the book. */
function preventNavigation(event: Event): void {
	const element = toElement(event.target);
	if (event.cancelable && element && findPlatformLink(element) !== null) {
		event.preventDefault();
	}
}
