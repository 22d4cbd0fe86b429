import { logFailure } from "../../core/logging/logFailure.ts";
import type { ReadingSystemEngine } from "../ReadingSystemEngine.ts";
import type { EngineEvent } from "./EngineEvent.ts";
import { EngineEventDefaultActions } from "./EngineEventDefaultActions.ts";
import { deliverToListeners, type IEngineEventSource } from "./EngineEventListenerRegistry.ts";

type BusEngine = Pick<ReadingSystemEngine, "getEngineEventListeners" | "getInternalEngineEventListeners">;

/** Delivers the events of one engine, level by level, and then does what each event does by default. */
export class EngineEventBus {
	readonly #engine: BusEngine;

	constructor(engine: BusEngine) {
		this.#engine = engine;
	}

	/** Every listener has been called when this returns. */
	emit(event: EngineEvent): void {
		const { type } = event;
		// The engine's own listeners come first, also for a stopped event: background work depends on them.
		deliverToListeners(event, this.#engine.getInternalEngineEventListeners().get(type));
		for (const source of [...getSources(event), this.#engine]) {
			if (isStopped(event)) {
				return;
			}
			deliverToListeners(event, source.getEngineEventListeners(type));
		}
		if (!isStopped(event) && !event.defaultPrevented) {
			EngineEventDefaultActions.handleEngineEvent(event);
		}
	}

	/** Delivers the event after the caller's current work, in the order of the calls. */
	emitAsync(event: EngineEvent): void {
		Promise.resolve()
			.then(() => this.emit(event))
			.catch(logFailure);
	}
}

/** The objects that an event concerns, from the innermost outwards. */
function getSources(event: EngineEvent): IEngineEventSource[] {
	const { syncMediaPlayer, annotationLayer, readerView } = event as {
		syncMediaPlayer?: unknown;
		annotationLayer?: unknown;
		readerView?: unknown;
	};
	return [syncMediaPlayer, annotationLayer, readerView].filter(isSource);
}

function isSource(value: unknown): value is IEngineEventSource {
	return (
		typeof (value as Partial<IEngineEventSource> | null | undefined)?.getEngineEventListeners === "function"
	);
}

function isStopped(event: EngineEvent): boolean {
	return event.propagationStopped || event.immediatePropagationStopped;
}
