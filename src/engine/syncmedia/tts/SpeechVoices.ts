type Voice = Pick<SpeechSynthesisVoice, "default" | "lang">;

/** Platforms write the same language as en-US, en_US or eng-USA. */
function getLanguagePrefix(tag: string): string {
	const [language = ""] = tag.split("-", 1);
	return language.trim().toLowerCase().slice(0, 2) || tag;
}

/** Finds a voice for a language: the platform's default where it has one. */
export class SpeechVoices<AnyVoice extends Voice> {
	readonly #voices = new Map<string, AnyVoice>();

	constructor(voices: readonly AnyVoice[]) {
		for (const voice of voices) {
			const prefix = getLanguagePrefix(voice.lang);
			const known = this.#voices.get(prefix);
			if (!known || (voice.default && !known.default)) {
				this.#voices.set(prefix, voice);
			}
		}
	}

	find(language: string): AnyVoice | null {
		return this.#voices.get(getLanguagePrefix(language)) ?? null;
	}
}
