import type { Locator } from "../../core/locators/Locator.ts";
import { EngineEventDataObjectType } from "../../core/readingsystem/engineEventEnumerations.ts";
import type { IReaderDocument } from "../contracts/publication.ts";
import type { IEngineEventSource } from "./EngineEventListenerRegistry.ts";
import type { EngineEventMap } from "./EngineEventMap.ts";

export type EngineEventType = keyof EngineEventMap;

/** What an event and its delivery ask of the reader view it concerns. */
export interface IEngineEventReaderView extends IEngineEventSource {
	getName(): string;
	getReaderDocuments(): readonly IReaderDocument[];
	goTo(locator: Locator): Promise<unknown>;
}

export interface EngineEventRecord {
	readonly cancelable?: boolean;
	readonly isTrusted?: boolean;
	readonly readerView?: IEngineEventReaderView | null;
}

/** The record that an event sends to the host: plain values only. */
export interface EngineEventData {
	readonly objectType: EngineEventDataObjectType;
	readonly type: EngineEventType;
	readonly [key: string]: unknown;
}

/** Something that happened in the reading system. An event may stand for a DOM event of the reader page. */
export class EngineEvent {
	readonly type: EngineEventType;
	readonly cancelable: boolean;
	readonly isTrusted: boolean;
	readonly readerView: IEngineEventReaderView | null;
	readonly #domEvent: Event | null;
	#defaultPrevented = false;
	#propagationStopped = false;
	#immediatePropagationStopped = false;

	constructor(type: EngineEventType, record: EngineEventRecord, domEvent: Event | null = null) {
		this.type = type;
		this.cancelable = record.cancelable ?? false;
		this.isTrusted = record.isTrusted ?? false;
		this.readerView = record.readerView ?? null;
		this.#domEvent = domEvent;
	}

	get defaultPrevented(): boolean {
		return this.#defaultPrevented || (this.#domEvent?.defaultPrevented ?? false);
	}

	get propagationStopped(): boolean {
		return this.#propagationStopped;
	}

	get immediatePropagationStopped(): boolean {
		return this.#immediatePropagationStopped;
	}

	/** Whether a DOM event of the reader page stands behind this event, so that its default can be prevented. */
	get willEmitDomEvent(): boolean {
		return this.#domEvent !== null;
	}

	preventDefault(): void {
		if (this.cancelable) {
			this.#defaultPrevented = true;
		}
		if (this.#domEvent?.cancelable) {
			this.#domEvent.preventDefault();
		}
	}

	/** The other listeners of the same list still hear the event. For embedders. */
	stopPropagation(): void {
		this.#propagationStopped = true;
	}

	/** For embedders. */
	stopImmediatePropagation(): void {
		this.#immediatePropagationStopped = true;
	}

	// Hosts read these records in their order. A subclass spreads its parent's record and writes its own keys
	// over it, so `objectType` keeps its place.
	toJSON(): EngineEventData {
		return {
			cancelable: this.cancelable,
			defaultPrevented: this.defaultPrevented,
			immediatePropagationStopped: this.immediatePropagationStopped,
			isTrusted: this.isTrusted,
			objectType: EngineEventDataObjectType.ENGINE_EVENT,
			propagationStopped: this.propagationStopped,
			readerViewName: this.readerView?.getName() ?? null,
			type: this.type,
		};
	}
}

export interface ReaderViewEngineEventRecord extends EngineEventRecord {
	readonly readerView: IEngineEventReaderView;
}

/** The types that carry nothing but the view. */
export type PlainReaderViewEngineEventType =
	| "canPerformGoToChanged"
	| "canPerformNextChanged"
	| "canPerformPreviousChanged"
	| "offscreenContentRendered"
	| "offscreenContentRendering"
	| "readerViewStateDataChanged"
	| "readingPositionChanged"
	| "rendererScrollCanceled"
	| "rendererScrollHeightChanged"
	| "rendererScrollStarted"
	| "rendererTransitionEnded"
	| "rendererTransitionStarted"
	| "visibleContentRendered"
	| "visibleContentRendering"
	| "visiblePagesChanged"
	| "visibleRangeChanged";

/** An event of one reader view. */
export class ReaderViewEngineEvent extends EngineEvent {
	declare readonly readerView: IEngineEventReaderView;

	constructor(type: EngineEventType, record: ReaderViewEngineEventRecord, domEvent: Event | null = null) {
		super(type, record, domEvent);
	}

	override toJSON(): EngineEventData {
		return {
			cancelable: this.cancelable,
			defaultPrevented: this.defaultPrevented,
			immediatePropagationStopped: this.immediatePropagationStopped,
			isTrusted: this.isTrusted,
			objectType: EngineEventDataObjectType.READER_VIEW_ENGINE_EVENT,
			propagationStopped: this.propagationStopped,
			type: this.type,
			readerViewName: this.readerView.getName(),
		};
	}
}
