import { getOrCreate } from "../../../../core/collections/getOrCreate.ts";
import { Logger } from "../../../../core/logging/Logger.ts";
import { overrideMethod } from "../platform/memberOverride.ts";

export type Listener = EventListenerOrEventListenerObject;

interface WindowListener {
	readonly listener: Listener;
	readonly isCapture: boolean;
	readonly isOnce: boolean;
}

interface ListenerOptions {
	/** Whether events of the type pass through here; the others are the platform's business. */
	isWatched(type: string): boolean;
	/** A listener of the book is about to get the event. */
	onHandled(event: Event): void;
	isStoppedImmediately(event: Event): boolean;
}

/**
 * The event listeners that the book's scripts add. Those on the window are kept here, so that the reader can call
 * them at the right moment; each of the others goes to the platform in a wrapper.
 */
export class DocumentListeners {
	readonly #options: ListenerOptions;
	readonly #windowListeners = new Map<string, WindowListener[]>();
	/** By target, then by type and phase. */
	readonly #wrappers = new WeakMap<EventTarget, Map<string, Map<Listener, EventListener>>>();
	#isPaused = false;

	constructor(options: ListenerOptions) {
		this.#options = options;
		overrideMethod(EventTarget.prototype, "addEventListener", (target, args, platform) => {
			const [type, listener, listenerOptions] = args;
			if (this.#isPaused || !options.isWatched(type)) {
				platform(...args);
			} else if (typeof listener === "function" || (typeof listener === "object" && listener)) {
				this.#add(target, type, listener, toOptions(listenerOptions), platform);
			}
		});
		overrideMethod(EventTarget.prototype, "removeEventListener", (target, args, platform) => {
			const [type, listener, listenerOptions] = args;
			if (this.#isPaused || !options.isWatched(type)) {
				platform(...args);
			} else if (listener) {
				this.#remove(target, type, listener, toOptions(listenerOptions).capture === true, platform);
			}
		});
	}

	/** What is added meanwhile are listeners of the reader. */
	runUnobserved(action: () => void): void {
		this.#isPaused = true;
		try {
			action();
		} finally {
			this.#isPaused = false;
		}
	}

	/** Calls the listeners on the window for one of its phases. */
	callWindowListeners(event: Event, isCapture: boolean): void {
		for (const entry of [...(this.#windowListeners.get(event.type) ?? [])]) {
			if (this.#options.isStoppedImmediately(event)) {
				return;
			}
			if (entry.isCapture !== isCapture) {
				continue;
			}
			if (entry.isOnce) {
				this.#removeFromWindow(event.type, entry.listener, isCapture);
			}
			this.#options.onHandled(event);
			try {
				callListener(entry.listener, event, window);
			} catch (error) {
				Logger.logWarning(error);
			}
		}
	}

	#add(
		target: EventTarget,
		type: string,
		listener: Listener,
		options: AddEventListenerOptions,
		addToPlatform: (type: string, listener: Listener, options: object) => unknown,
	): void {
		const isCapture = options.capture === true;
		const isOnce = options.once === true;
		if (options.signal?.aborted) {
			return;
		}
		if (target === window) {
			const listeners = getOrCreate(this.#windowListeners, type, () => []);
			if (!listeners.some((entry) => entry.listener === listener && entry.isCapture === isCapture)) {
				listeners.push({ listener, isCapture, isOnce });
			}
		} else {
			const wrappers = this.#wrappersOf(target, type, isCapture);
			if (wrappers.has(listener)) {
				return;
			}
			const wrapper = (event: Event): void => {
				this.#options.onHandled(event);
				if (isOnce) {
					target.removeEventListener(type, listener, isCapture);
				}
				callListener(listener, event, target);
			};
			wrappers.set(listener, wrapper);
			// Told otherwise, the browser would not let the book keep a touch from scrolling.
			addToPlatform(type, wrapper, { capture: isCapture, passive: false });
		}
		options.signal?.addEventListener("abort", () => target.removeEventListener(type, listener, isCapture));
	}

	#remove(
		target: EventTarget,
		type: string,
		listener: Listener,
		isCapture: boolean,
		removeFromPlatform: (type: string, listener: Listener, isCapture: boolean) => unknown,
	): void {
		if (target === window) {
			this.#removeFromWindow(type, listener, isCapture);
			return;
		}
		const wrappers = this.#wrappersOf(target, type, isCapture);
		const wrapper = wrappers.get(listener);
		if (wrapper) {
			wrappers.delete(listener);
			removeFromPlatform(type, wrapper, isCapture);
		}
	}

	#removeFromWindow(type: string, listener: Listener, isCapture: boolean): void {
		const listeners = this.#windowListeners.get(type) ?? [];
		const index = listeners.findIndex(
			(entry) => entry.listener === listener && entry.isCapture === isCapture,
		);
		if (index >= 0) {
			listeners.splice(index, 1);
		}
	}

	#wrappersOf(target: EventTarget, type: string, isCapture: boolean): Map<Listener, EventListener> {
		const byType = getOrCreate(this.#wrappers, target, () => new Map());
		return getOrCreate(byType, `${type} ${isCapture}`, () => new Map());
	}
}

function toOptions(options: boolean | AddEventListenerOptions | null | undefined): AddEventListenerOptions {
	return typeof options === "boolean" ? { capture: options } : (options ?? {});
}

export function callListener(listener: Listener, event: Event, target: EventTarget): void {
	if (typeof listener === "function") {
		listener.call(target, event);
	} else {
		listener.handleEvent(event);
	}
}
