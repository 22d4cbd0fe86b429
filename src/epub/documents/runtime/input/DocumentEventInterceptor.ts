import { getOrCreate } from "../../../../core/collections/getOrCreate.ts";
import { getAttribute, isElement, parentOf, selectionOf } from "../../../../core/dom/documentMembers.ts";
import {
	copyEventTarget,
	type EventTargetXmlElementNodeData,
} from "../../../../core/dom/EngineEventTargetNodeUtils.ts";
import { Logger } from "../../../../core/logging/Logger.ts";
import type { InputWindow } from "../../../../engine/input/PointerTracking.ts";
import { overrideMethod, overrideProperty } from "../platform/memberOverride.ts";
import type { RuntimePropertyStore } from "../RuntimePropertyStore.ts";
import { callListener, DocumentListeners, type Listener } from "./DocumentListeners.ts";
import { watchedEventTypes } from "./watchedEventTypes.ts";

type Phase = "capture" | "bubble";

/** By these members of an event the book's scripts can learn the same. */
const eventMembers = {
	_processed: "isProcessed",
	_propagationStopped: "isStopped",
	_immediatePropagationStopped: "isStoppedImmediately",
} as const;

/** What became of one event. */
interface EventRecord {
	/** A listener of the book got it, or is about to. */
	isProcessed: boolean;
	isStopped: boolean;
	isStoppedImmediately: boolean;
	nodeData?: EventTargetXmlElementNodeData | null;
}

/**
 * Lets the reader see every input event before and after the book's scripts, whatever these do with it. The scripts
 * notice nothing: their listeners are called as the platform would.
 */
export class DocumentEventInterceptor {
	readonly #handlers: Readonly<Record<Phase, Map<string, Listener[]>>> = {
		capture: new Map(),
		bubble: new Map(),
	};
	readonly #records = new WeakMap<Event, EventRecord>();
	readonly #listeners: DocumentListeners;
	readonly #properties: RuntimePropertyStore;
	readonly #stopImmediately: (event: Event) => void;
	/** Above 0 while the listeners on the window run, which end by calling the reader's handlers. */
	#depth = 0;

	constructor(properties: RuntimePropertyStore) {
		this.#properties = properties;
		const { stopImmediatePropagation } = Event.prototype;
		this.#stopImmediately = (event) => stopImmediatePropagation.call(event);
		for (const type of watchedEventTypes) {
			window.addEventListener(type, (event) => this.#capture(event), { capture: true, passive: false });
			window.addEventListener(type, (event) => this.#bubble(event), { passive: false });
		}
		this.#listeners = new DocumentListeners({
			isWatched: (type) => watchedEventTypes.has(type),
			isStoppedImmediately: (event) => this.#recordOf(event).isStoppedImmediately,
			onHandled: (event) => {
				this.#recordOf(event).isProcessed = true;
			},
		});
		this.#watchStops();
		const recordOf = (event: Event) => this.#recordOf(event);
		for (const [member, name] of Object.entries(eventMembers)) {
			Object.defineProperty(Event.prototype, member, {
				get(this: Event) {
					return recordOf(this)[name];
				},
			});
		}
	}

	/** Handlers for "capture" come before the book's listeners, the others after them. */
	addHandler(type: string, handler: Listener, phase: Phase = "bubble"): void {
		if (!watchedEventTypes.has(type)) {
			throw new Error(`Unsupported lumestra event type: ${type}`);
		}
		const handlers = this.#handlers[phase].get(type) ?? [];
		if (!handlers.includes(handler)) {
			this.#handlers[phase].set(type, [...handlers, handler]);
		}
	}

	removeHandler(type: string, handler: Listener, phase: Phase = "bubble"): void {
		const handlers = this.#handlers[phase].get(type) ?? [];
		this.#handlers[phase].set(
			type,
			handlers.filter((other) => other !== handler),
		);
	}

	/** The window as trackers of input listen to it: after the book's scripts, unless they ask to come first. */
	createInputWindow(): InputWindow {
		const toPhase = (options: unknown): Phase => (options === true ? "capture" : "bubble");
		return {
			addEventListener: (type: string, handler: Listener, options?: unknown) =>
				this.addHandler(type, handler, toPhase(options)),
			removeEventListener: (type: string, handler: Listener, options?: unknown) =>
				this.removeHandler(type, handler, toPhase(options)),
			document,
			getSelection: () => selectionOf(document),
			// Trackers ask for the member to learn whether there are touches.
			...("ontouchstart" in window && { ontouchstart: null }),
		};
	}

	/** What is added to elements meanwhile are listeners of the reader, not of the book. */
	runUnobserved(action: () => void): void {
		this.#listeners.runUnobserved(action);
	}

	/** Whether a script of the book handles the event. */
	isProcessed(event: Event): boolean {
		return this.#recordOf(event).isProcessed;
	}

	/** Of the element that the event was aimed at, with its ancestors. */
	getNodeData(event: Event): EventTargetXmlElementNodeData | null {
		const record = this.#recordOf(event);
		if (record.nodeData === undefined) {
			record.nodeData = copyEventTarget(event.target instanceof Node ? event.target : null);
		}
		return record.nodeData;
	}

	#capture(event: Event): void {
		this.#depth++;
		// Scripts may send the same event again.
		this.#records.delete(event);
		this.#callHandlers("capture", event);
		if (this.#recordOf(event).isStoppedImmediately) {
			// By the reader: nobody else is to hear of it.
			this.#depth--;
			return;
		}
		if (!this.#properties.get("contentDocumentEventHandlersEnabled")) {
			if (event.type === "click") {
				event.preventDefault();
			}
			this.#stopImmediately(event);
			this.#recordOf(event).isStopped = true;
		} else {
			if (this.#handlers.bubble.get(event.type)?.length) {
				if (!/move$/.test(event.type)) {
					// Now, since a script may take the element out of the document.
					this.getNodeData(event);
				}
				this.#recordOf(event).isProcessed ||= hasHandlerProperty(event);
			}
			this.#listeners.callWindowListeners(event, true);
		}
		if (this.#recordOf(event).isStopped) {
			this.#callHandlers("bubble", event);
		}
		this.#depth--;
	}

	#bubble(event: Event): void {
		this.#depth++;
		this.#listeners.callWindowListeners(event, false);
		this.#callHandlerProperty(event);
		this.#callHandlers("bubble", event);
		this.#depth--;
	}

	/** Such as `window.onclick`, which the platform would call after the reader's handlers. */
	#callHandlerProperty(event: Event): void {
		const handler = Reflect.get(window, `on${event.type}`);
		if (typeof handler !== "function" || this.#recordOf(event).isStoppedImmediately) {
			return;
		}
		this.#recordOf(event).isProcessed = true;
		try {
			if (handler.call(window, event) === false) {
				event.preventDefault();
			}
		} catch (error) {
			Logger.logWarning(error);
		}
		this.#stopImmediately(event);
	}

	#callHandlers(phase: Phase, event: Event): void {
		for (const handler of this.#handlers[phase].get(event.type) ?? []) {
			try {
				callListener(handler, event, window);
			} catch (error) {
				Logger.logError(error);
			}
		}
	}

	#watchStops(): void {
		overrideMethod(Event.prototype, "stopPropagation", (event, _args, platform) => {
			platform();
			this.#onStopped(event, false);
		});
		overrideMethod(Event.prototype, "stopImmediatePropagation", (event, _args, platform) => {
			platform();
			this.#onStopped(event, true);
		});
		overrideProperty(Event.prototype, "cancelBubble", {
			set: (event, value, platform) => {
				platform.set(event, value);
				if (value) {
					this.#onStopped(event, false);
				}
			},
		});
	}

	#onStopped(event: Event, isImmediate: boolean): void {
		const record = this.#recordOf(event);
		const wasStopped = record.isStopped;
		record.isStopped = true;
		record.isStoppedImmediately ||= isImmediate;
		if (!wasStopped && this.#depth === 0 && this.#handlers.bubble.get(event.type)?.length) {
			this.getNodeData(event);
			// The event will not come back to the window. The listener may still prevent its default.
			queueMicrotask(() => this.#callHandlers("bubble", event));
		}
	}

	#recordOf(event: Event): EventRecord {
		return getOrCreate(this.#records, event, () => ({
			isProcessed: false,
			isStopped: false,
			isStoppedImmediately: false,
		}));
	}
}

/** Whether the target or something around it has a handler in an attribute or a property. */
function hasHandlerProperty({ type, target }: Event): boolean {
	const name = `on${type}`;
	for (let node = target instanceof Node ? target : null; node; node = parentOf(node)) {
		if (isElement(node) && (Reflect.get(node, name) || getAttribute(node, name) !== null)) {
			return true;
		}
	}
	return false;
}
