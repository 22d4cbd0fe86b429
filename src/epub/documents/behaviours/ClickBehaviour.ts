import { bodyOf, ownerDocumentOf, windowOf } from "../../../core/dom/documentMembers.ts";
import { BrowserDetector } from "../../../core/platform/BrowserDetector.ts";
import { MouseEngineEvent } from "../../../engine/events/inputEvents.ts";
import { createFrameMouseEventRecord, getFramePlacement } from "../../../engine/input/frameEventRecord.ts";
import { addIosClickListeners } from "../../../engine/input/iosClickWorkaround.ts";
import { type DocumentEngineEvents, toElement } from "./documentEngineEvents.ts";
import type { IElementBehaviour } from "./ElementBehaviourRegistry.ts";
import { findLinkHref, findPlatformLink } from "./linkTargets.ts";
import { createMediaResourceForElement } from "./MediaResource.ts";
import { emitNavigationIntent } from "./navigationIntent.ts";

const navigatingTypes = ["click", "auxclick"] as const;

/** Reports clicks, and turns those on links into wishes of the reader. */
export class ClickBehaviour implements IElementBehaviour {
	readonly #root: Element;
	readonly #events: DocumentEngineEvents;
	#removeIosListeners: (() => void) | null = null;

	constructor(root: Element, events: DocumentEngineEvents) {
		this.#root = root;
		this.#events = events;
	}

	/** Not only when the page has come to rest: the reader taps on while it is coming in. */
	attach(): void {
		for (const type of navigatingTypes) {
			this.#root.addEventListener(type, preventNavigation, true);
		}
		const document = ownerDocumentOf(this.#root);
		const body = document && bodyOf(document);
		if (body && BrowserDetector.isIosDevice()) {
			this.#removeIosListeners = addIosClickListeners(body, BrowserDetector.getIosMajorVersion());
		}
		this.#root.addEventListener("click", this);
		this.#root.addEventListener("dblclick", this);
	}

	detach(): void {
		for (const type of navigatingTypes) {
			this.#root.removeEventListener(type, preventNavigation, true);
		}
		this.#root.removeEventListener("click", this);
		this.#root.removeEventListener("dblclick", this);
		this.#removeIosListeners?.();
		this.#removeIosListeners = null;
	}

	handleEvent(event: Event): void {
		const { type } = event;
		const document = ownerDocumentOf(this.#root);
		const frameWindow = document && windowOf(document);
		if ((type !== "click" && type !== "dblclick") || !frameWindow) {
			return;
		}
		const element = toElement(event.target);
		const { processedDocument, context } = this.#events;
		const engineEvent = new MouseEngineEvent(
			type,
			createFrameMouseEventRecord(event as MouseEvent, {
				placement: getFramePlacement(frameWindow),
				readerView: context.getReaderView(),
				target: this.#events.createTarget(element, this.#events.createLocation(element)),
				mediaResource: element && createMediaResourceForElement(element, processedDocument),
			}),
		);
		this.#events.emit(engineEvent);
		const href = element && findLinkHref(element);
		if (href && context.getReaderViewProperty("contentDocumentEventHandlersEnabled")) {
			emitNavigationIntent(href, engineEvent, this.#events);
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
