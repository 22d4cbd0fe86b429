import { Logger } from "../../core/logging/Logger.ts";
import type { EngineEvent, EngineEventType } from "./EngineEvent.ts";
import type { EngineEventMap } from "./EngineEventMap.ts";

/** A function, or an object with `handleEngineEvent`. */
export type EngineEventListener<Event = EngineEvent> =
	((event: Event) => void) | { handleEngineEvent(event: Event): void };

/** An object whose own listeners hear the events that name it. */
export interface IEngineEventSource {
	getEngineEventListeners(type: EngineEventType): readonly EngineEventListener[];
}

/** Listeners by event type, in the order in which they came. A listener is registered once for a type. */
export class EngineEventListenerRegistry {
	// Lists are replaced, never changed: a delivery that is under way keeps the list it began with.
	#listeners = new Map<EngineEventType, readonly EngineEventListener[]>();

	add<Type extends EngineEventType>(type: Type, listener: EngineEventListener<EngineEventMap[Type]>): void {
		const listeners = this.get(type);
		const added = listener as EngineEventListener;
		if (!listeners.includes(added)) {
			this.#listeners.set(type, [...listeners, added]);
		}
	}

	remove<Type extends EngineEventType>(
		type: Type,
		listener: EngineEventListener<EngineEventMap[Type]>,
	): void {
		const remaining = this.get(type).filter((other) => other !== listener);
		if (remaining.length > 0) {
			this.#listeners.set(type, remaining);
		} else {
			this.#listeners.delete(type);
		}
	}

	get(type: EngineEventType): readonly EngineEventListener[] {
		return this.#listeners.get(type) ?? [];
	}

	clear(): void {
		this.#listeners.clear();
	}
}

/** Calls one list of listeners until one stops the event at once. A listener that fails is logged. */
export function deliverToListeners(event: EngineEvent, listeners: readonly EngineEventListener[]): void {
	for (const listener of listeners) {
		if (event.immediatePropagationStopped) {
			return;
		}
		try {
			if (typeof listener === "function") {
				listener(event);
			} else if (typeof listener?.handleEngineEvent === "function") {
				listener.handleEngineEvent(event);
			}
		} catch (error) {
			Logger.logError(error);
		}
	}
}
