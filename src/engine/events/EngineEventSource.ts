/*
 * Gives a subclass listener lists of its own, held in one private registry, and a one-way switch
 * that empties them and refuses new ones. The event bus asks such an object for its list when an
 * event names it.
 */
import type { EngineEventType } from "./EngineEvent.ts";
import {
	type EngineEventListener,
	EngineEventListenerRegistry,
	type IEngineEventSource,
} from "./EngineEventListenerRegistry.ts";
import type { EngineEventMap } from "./EngineEventMap.ts";

/** What has listeners of its own, until it is destroyed. */
export abstract class EngineEventSource implements IEngineEventSource {
	readonly #listeners = new EngineEventListenerRegistry();
	#isSilent = false;

	addEngineEventListener<Type extends EngineEventType>(
		type: Type,
		listener: EngineEventListener<EngineEventMap[Type]>,
	): void {
		// A late call after destruction is ignored without an error, so it can't fill the emptied
		// registry again.
		if (!this.#isSilent) {
			this.#listeners.add(type, listener);
		}
	}

	removeEngineEventListener<Type extends EngineEventType>(
		type: Type,
		listener: EngineEventListener<EngineEventMap[Type]>,
	): void {
		this.#listeners.remove(type, listener);
	}

	/**
	 * Gives an empty list, not null, when nobody listens or after the lists were cleared.
	 */
	getEngineEventListeners(type: EngineEventType): readonly EngineEventListener[] {
		return this.#listeners.get(type);
	}

	protected forgetEngineEventListeners(): void {
		// Nothing sets this back: silence is final.
		this.#isSilent = true;
		this.#listeners.clear();
	}
}
