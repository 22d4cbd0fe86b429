import { BrowserDetector } from "../../../core/platform/BrowserDetector.ts";
import { clamp } from "../../../core/util/clamp.ts";
import { EngineError, EngineErrorType } from "../../EngineError.ts";
import type { ITtsSynthesizer, ITtsSynthesizerContext, TtsUtterance } from "./ITtsSynthesizer.ts";
import { SpeechVoices } from "./SpeechVoices.ts";

/** Some platforms take 0 for "not given" and speak at full volume. */
const lowestVolume = 0.000001;
/** Some platforms never tell when their voices are there. */
const longestVoiceWaitMs = 1000;
/** Speech that follows a cancellation at once is cancelled with it. */
const restartDelayMs = 200;
/** Chrome on Windows falls silent after some 15 seconds, unless it is paused and resumed before. */
const keepAliveIntervalMs = 10_000;

const utteranceEvents = ["boundary", "end", "error"] as const;

/** Speaks with the voices of the web view. */
export class WebSpeechTtsSynthesizer implements ITtsSynthesizer {
	readonly #onUtteranceCreated: ((utterance: SpeechSynthesisUtterance) => void) | null;
	/** Of all utterances that are not finished. Utterances that nobody holds are never reported as ended. */
	readonly #records = new Map<SpeechSynthesisUtterance, TtsUtterance>();
	#context: ITtsSynthesizerContext | null = null;
	#ready = true;
	#paused = true;
	#muted = false;
	#rate = 1;
	#volume = 1;
	/** What was added before the voices were known. */
	#waitingRecords: TtsUtterance[] = [];
	#queue: SpeechSynthesisUtterance[] = [];
	#current: SpeechSynthesisUtterance | null = null;
	/** In the text of the current utterance's record. Null until a word was reported. */
	#lastBoundary: number | null = null;
	#numberOfVoices = 0;
	#voices = new SpeechVoices<SpeechSynthesisVoice>([]);
	#voiceTimer: ReturnType<typeof setTimeout> | undefined;
	#speakTimer: ReturnType<typeof setTimeout> | undefined;
	#keepAliveTimer: ReturnType<typeof setInterval> | undefined;

	/** The function is called with every utterance before it is spoken. */
	constructor(onUtteranceCreated?: (utterance: SpeechSynthesisUtterance) => void) {
		this.#onUtteranceCreated = onUtteranceCreated ?? null;
	}

	addUtterance(record: TtsUtterance): void {
		if (this.#ready) {
			this.#queue.push(this.#createUtterance(record));
			this.#startNext();
		} else {
			this.#waitingRecords.push(record);
		}
	}

	clearAndPause(): void {
		for (const utterance of this.#records.keys()) {
			this.#forget(utterance);
		}
		this.#waitingRecords = [];
		this.#queue = [];
		this.#current = null;
		this.#lastBoundary = null;
		this.#paused = true;
		this.#restart();
	}

	destroy(): void {
		this.#context = null;
		clearTimeout(this.#voiceTimer);
		removeEventListener("unload", this);
		speechSynthesis.removeEventListener?.("voiceschanged", this);
		this.clearAndPause();
	}

	handleEvent(event: Event): void {
		switch (event.type) {
			case "unload":
				speechSynthesis.cancel();
				break;
			case "voiceschanged":
				this.#becomeReady();
				break;
			case "boundary":
				this.onUtteranceBoundary(event as SpeechSynthesisEvent);
				break;
			case "end":
				this.onUtteranceEnd(event as SpeechSynthesisEvent);
				break;
			case "error":
				this.onUtteranceError(event as SpeechSynthesisErrorEvent);
				break;
		}
	}

	init(context: ITtsSynthesizerContext): void {
		if (this.#context) {
			throw new EngineError(EngineErrorType.TTS_SYNTHESIZER_ALREADY_IN_USE);
		}
		this.#context = context;
		addEventListener("unload", this);
		this.#ready = false;
		context.onTtsSynthesizerWaiting();
		// Older Safaris have no events here.
		speechSynthesis.addEventListener?.("voiceschanged", this);
		this.#loadVoices();
		if (this.#numberOfVoices > 0) {
			this.#becomeReady();
		} else {
			this.#voiceTimer = setTimeout(() => this.#becomeReady(), longestVoiceWaitMs);
		}
	}

	/** The word that was reached is spoken again when it goes on. */
	pause(): void {
		if (!this.#paused) {
			this.#paused = true;
			this.#requeueCurrent();
			this.#restart();
		}
	}

	play(): void {
		if (this.#paused) {
			this.#paused = false;
			this.#startNext();
		}
	}

	setMuted(muted: boolean): void {
		this.#muted = muted;
		this.#applySound();
	}

	setPlaybackRate(rate: number): void {
		this.#rate = rate;
		this.#applySound();
	}

	setVolume(volume: number): void {
		this.#volume = clamp(volume, lowestVolume, 1);
		this.#applySound();
	}

	onUtteranceBoundary(event: SpeechSynthesisEvent): void {
		const utterance = getUtterance(event);
		const record = utterance && this.#records.get(utterance);
		if (record && utterance === this.#current) {
			this.#lastBoundary = record.charOffset + event.charIndex;
			this.#context?.onUtteranceBoundary(record.id, this.#lastBoundary, null);
		}
	}

	onUtteranceEnd(event: SpeechSynthesisEvent): void {
		const record = this.#finish(getUtterance(event));
		if (record) {
			this.#context?.onUtteranceEnd(record.id);
			this.#startNext();
		}
	}

	/** What follows stays silent until the runtime has decided. */
	onUtteranceError(event: SpeechSynthesisErrorEvent): void {
		const record = this.#finish(getUtterance(event));
		if (record) {
			this.#context?.onUtteranceError(record.id, event.error);
		}
	}

	#finish(utterance: SpeechSynthesisUtterance | null): TtsUtterance | null {
		const record = utterance && this.#records.get(utterance);
		if (!record || utterance !== this.#current) {
			return null;
		}
		this.#forget(utterance);
		clearInterval(this.#keepAliveTimer);
		this.#current = null;
		this.#lastBoundary = null;
		return record;
	}

	#forget(utterance: SpeechSynthesisUtterance): void {
		for (const type of utteranceEvents) {
			utterance.removeEventListener(type, this);
		}
		this.#records.delete(utterance);
	}

	#createUtterance(record: TtsUtterance): SpeechSynthesisUtterance {
		const { lang, value } = record.text;
		const utterance = new SpeechSynthesisUtterance(value.slice(record.charOffset));
		if (lang) {
			this.#loadVoices();
			utterance.lang = lang;
			utterance.voice = this.#voices.find(lang);
		}
		utterance.rate = this.#rate;
		utterance.volume = this.#getAudibleVolume();
		for (const type of utteranceEvents) {
			utterance.addEventListener(type, this);
		}
		this.#onUtteranceCreated?.(utterance);
		this.#records.set(utterance, record);
		return utterance;
	}

	#getAudibleVolume(): number {
		return this.#muted ? lowestVolume : this.#volume;
	}

	/** Platforms don't change what they speak already, so that is spoken again from the word it has reached. */
	#applySound(): void {
		const rate = this.#rate;
		const volume = this.#getAudibleVolume();
		const current = this.#current;
		const isCurrentOutdated = current !== null && (current.rate !== rate || current.volume !== volume);
		for (const utterance of this.#records.keys()) {
			utterance.rate = rate;
			utterance.volume = volume;
		}
		// Voices that don't report their words would begin the whole sentence again.
		if (isCurrentOutdated && !this.#paused && this.#lastBoundary !== null) {
			this.#requeueCurrent();
			this.#startNext();
		}
	}

	#requeueCurrent(): void {
		const utterance = this.#current;
		const record = utterance && this.#records.get(utterance);
		if (record) {
			this.#forget(utterance);
			this.#current = null;
			const charOffset = this.#lastBoundary ?? record.charOffset;
			this.#queue.unshift(this.#createUtterance({ ...record, charOffset }));
			this.#lastBoundary = null;
		}
	}

	#startNext(): void {
		if (this.#paused || this.#current) {
			return;
		}
		this.#current = this.#queue.shift() ?? null;
		if (this.#current && this.#speakTimer === undefined) {
			this.#restart();
		}
	}

	#restart(): void {
		speechSynthesis.cancel();
		clearInterval(this.#keepAliveTimer);
		clearTimeout(this.#speakTimer);
		this.#speakTimer = this.#context ? setTimeout(() => this.#speakCurrent(), restartDelayMs) : undefined;
	}

	#speakCurrent(): void {
		this.#speakTimer = undefined;
		if (this.#paused || !this.#current) {
			return;
		}
		speechSynthesis.speak(this.#current);
		if (BrowserDetector.isBrowser("Chrome") && BrowserDetector.isOS("Windows")) {
			this.#keepAliveTimer = setInterval(() => {
				speechSynthesis.pause();
				speechSynthesis.resume();
			}, keepAliveIntervalMs);
		}
		// A page may find the speech paused by another one.
		if (speechSynthesis.paused || !(BrowserDetector.isOS("iOS") || BrowserDetector.isBrowser("Safari"))) {
			speechSynthesis.resume();
		}
	}

	#becomeReady(): void {
		clearTimeout(this.#voiceTimer);
		this.#loadVoices();
		const records = this.#waitingRecords;
		this.#waitingRecords = [];
		this.#queue.push(...records.map((record) => this.#createUtterance(record)));
		this.#startNext();
		if (!this.#ready) {
			this.#ready = true;
			this.#context?.onTtsSynthesizerReady();
		}
	}

	/** The platform makes a new list at every call. */
	#loadVoices(): void {
		const voices = speechSynthesis.getVoices();
		if (voices.length !== this.#numberOfVoices) {
			this.#numberOfVoices = voices.length;
			this.#voices = new SpeechVoices(voices);
		}
	}
}

/** Not all platforms name the utterance in the event. */
function getUtterance({ target, utterance }: SpeechSynthesisEvent): SpeechSynthesisUtterance | null {
	return utterance ?? (target instanceof SpeechSynthesisUtterance ? target : null);
}
