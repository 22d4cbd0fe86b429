/** What is spoken for one segment. It goes to native synthesizers as it is. */
export interface TtsUtterance {
	/** Index in `text.value` at which speaking starts. */
	charOffset: number;
	/** All reports name it. */
	id: number;
	segmentIndex: number;
	text: {
		dir: string;
		/** Empty when unknown. */
		lang: string;
		value: string;
	};
}

/** Speaks queued utterances for one runtime. */
export interface ITtsSynthesizer {
	addUtterance(utterance: TtsUtterance): void;
	/** Drops every utterance, the one being spoken too, unless it speaks for another context by now. */
	clearAndPause(context: ITtsSynthesizerContext): void;
	/** Called by a context that is done with it. By then it may speak for another one. */
	destroy(context: ITtsSynthesizerContext): void;
	/** Throws when another context uses the synthesizer. */
	init(context: ITtsSynthesizerContext): void;
	/** Nothing happens when it speaks for another context by now. */
	pause(context: ITtsSynthesizerContext): void;
	/** Goes on where it paused. */
	play(): void;
	setMuted(muted: boolean): void;
	setPlaybackRate(rate: number): void;
	setVolume(volume: number): void;
}

/** Whom a synthesizer tells of its work. */
export interface ITtsSynthesizerContext {
	onTtsSynthesizerReady(): void;
	onTtsSynthesizerWaiting(): void;
	/** `charIndex` counts from the start of `text.value`; the length is null when unknown. */
	onUtteranceBoundary(id: number, charIndex: number, charLength: number | null): void;
	onUtteranceEnd(id: number): void;
	onUtteranceError(id: number, error: unknown): void;
	/** The synthesizer's side paused, without being asked. */
	onUtterancePaused(id: number): void;
}
