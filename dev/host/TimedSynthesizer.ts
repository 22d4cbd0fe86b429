import type {
	ITtsSynthesizer,
	ITtsSynthesizerContext,
	TtsUtterance,
} from "../../src/engine/syncmedia/tts/ITtsSynthesizer.ts";

const msPerCharacter = 80;

/** Says nothing, but reports every word in the time that speaking it would take. */
export class TimedSynthesizer implements ITtsSynthesizer {
	#context: ITtsSynthesizerContext | null = null;
	#queue: TtsUtterance[] = [];
	/** Where the current word begins in the first utterance. */
	#charIndex = 0;
	#rate = 1;
	#timer: ReturnType<typeof setTimeout> | undefined;
	#playing = false;

	init(context: ITtsSynthesizerContext): void {
		this.#context = context;
	}

	destroy(): void {
		this.clearAndPause();
		this.#context = null;
	}

	addUtterance(utterance: TtsUtterance): void {
		this.#queue.push(utterance);
		if (this.#queue.length === 1) {
			this.#charIndex = utterance.charOffset;
			this.#speakWord();
		}
	}

	clearAndPause(): void {
		this.pause();
		this.#queue = [];
	}

	pause(): void {
		this.#playing = false;
		clearTimeout(this.#timer);
	}

	play(): void {
		if (!this.#playing) {
			this.#playing = true;
			this.#speakWord();
		}
	}

	setMuted(): void {}

	/** For the next word. */
	setPlaybackRate(rate: number): void {
		this.#rate = rate;
	}

	setVolume(): void {}

	/** Reports the word, waits as long as speaking it takes, and goes on behind it. */
	#speakWord(): void {
		const [utterance] = this.#queue;
		if (!utterance || !this.#playing) {
			return;
		}
		const { id, text } = utterance;
		const [spaces = "", word = ""] = /^\s*(\S*)/.exec(text.value.slice(this.#charIndex)) ?? [];
		this.#charIndex += spaces.length - word.length;
		this.#context?.onUtteranceBoundary(id, this.#charIndex, word.length);
		this.#timer = setTimeout(
			() => {
				this.#charIndex += word.length;
				if (this.#charIndex >= text.value.length) {
					this.#queue.shift();
					this.#charIndex = this.#queue[0]?.charOffset ?? 0;
					this.#context?.onUtteranceEnd(id);
				}
				this.#speakWord();
			},
			(word.length * msPerCharacter) / this.#rate,
		);
	}
}
