/*
 * Stamps each event with the player and the reader view bound at that moment, then sends it along
 * one of two routes: the view model's own emit, or emitAsync on the engine's event bus while no
 * view is bound. The view is looked up anew for every event, so a call to setViewModel counts from
 * the next raise on. Nothing is kept back here for a view that is bound later.
 */
import type { EngineEvent } from "../events/EngineEvent.ts";
import {
	SyncMediaEngineEvent,
	type SyncMediaEngineEventRecord,
	type SyncMediaEngineEventType,
	SyncMediaErrorEngineEvent,
	type SyncMediaErrorEngineEventRecord,
	SyncMediaSegmentActiveEngineEvent,
	type SyncMediaSegmentDurationChange,
	SyncMediaSegmentDurationChangedEngineEvent,
	SyncMediaWaitingEngineEvent,
	type SyncMediaWaitingEngineEventRecord,
} from "../events/syncMediaEvents.ts";
import type { IReaderViewModel } from "../view/readerViewModelTypes.ts";
import type { SyncMediaPlayer } from "./SyncMediaPlayer.ts";

/** What an event tells beside its player and view. */
type News<EventRecord extends SyncMediaEngineEventRecord> = Omit<
	EventRecord,
	keyof SyncMediaEngineEventRecord
>;

/** Raises a player's events inside the view it is bound to, which passes them on, or else on the engine's bus. */
export class SyncMediaPlayerEvents {
	readonly #player: SyncMediaPlayer;
	#viewModel: IReaderViewModel | null = null;

	constructor(player: SyncMediaPlayer) {
		this.#player = player;
	}

	setViewModel(viewModel: IReaderViewModel | null): void {
		this.#viewModel = viewModel;
	}

	raise(type: SyncMediaEngineEventType): void {
		this.#emit(new SyncMediaEngineEvent(type, this.#getSources()));
	}

	raiseDurationChanged(change: SyncMediaSegmentDurationChange): void {
		this.#emit(new SyncMediaSegmentDurationChangedEngineEvent({ ...this.#getSources(), ...change }));
	}

	/**
	 * The parameter type leaves out the source keys, so callers pass only the details, and the
	 * second spread has no declared key that would replace the player or view.
	 */
	raiseError(failure: News<SyncMediaErrorEngineEventRecord>): void {
		this.#emit(new SyncMediaErrorEngineEvent({ ...this.#getSources(), ...failure }));
	}

	/**
	 * The index can equal the number of segments, because the core raises this after leaving the
	 * last one, too.
	 */
	raiseSegmentActive(segmentIndex: number): void {
		this.#emit(new SyncMediaSegmentActiveEngineEvent({ ...this.#getSources(), segmentIndex, targets: [] }));
	}

	raiseWaiting(reasons: News<SyncMediaWaitingEngineEventRecord>): void {
		this.#emit(new SyncMediaWaitingEngineEvent({ ...this.#getSources(), ...reasons }));
	}

	#getSources(): SyncMediaEngineEventRecord {
		return { readerView: this.#viewModel?.getReaderView() ?? null, syncMediaPlayer: this.#player };
	}

	#emit(event: EngineEvent): void {
		if (this.#viewModel) {
			this.#viewModel.emit(event);
		} else {
			this.#player.getReadingSystemEngine().getEventBus().emitAsync(event);
		}
	}
}
