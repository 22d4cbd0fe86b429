import type { TtsUtterance } from "../../src/engine/syncmedia/tts/ITtsSynthesizer.ts";
import { WebSpeechTtsSynthesizer } from "../../src/engine/syncmedia/tts/WebSpeechTtsSynthesizer.ts";
import type { DevHost } from "./DevHost.ts";

/** Speaks for the reader page with the browser's voices. */
export function connectVoice({ speech }: DevHost, ttsSynthesizerId: number): void {
	speakSilentlyWithoutVoices();
	const voice = new WebSpeechTtsSynthesizer();
	const report = (event: string, utteranceId: number, fields?: object) =>
		speech.notify(`OnUtterance${event}`, { ttsSynthesizerId, utteranceId, ...fields });
	voice.init({
		onTtsSynthesizerReady: () => {},
		onTtsSynthesizerWaiting: () => {},
		onUtteranceBoundary: (id, startOffset, length) => report("Boundary", id, { length, startOffset }),
		onUtteranceEnd: (id) => report("End", id),
		onUtteranceError: (id, error) => report("Error", id, { error }),
		onUtterancePaused: (id) => report("Paused", id),
	});
	speech.on("AddUtterance", (news: { utteranceData: TtsUtterance }) =>
		voice.addUtterance(news.utteranceData),
	);
	speech.on("Play", () => voice.play());
	speech.on("Pause", () => voice.pause());
	speech.on("SetPlaybackRate", (news: { playbackRate: number }) => voice.setPlaybackRate(news.playbackRate));
	speech.on("SetVolume", ({ volume }: { volume: number }) => voice.setVolume(volume));
	speech.on("ClearAndPause", () => voice.clearAndPause());
	// The next book has the same voice.
	speech.on("Destroy", () => voice.clearAndPause());
}

/** In a browser without voices every word is reported in the time that speaking it would take: 80 ms a letter. */
function speakSilentlyWithoutVoices(): void {
	const { cancel, speak } = SpeechSynthesis.prototype;
	let timer: ReturnType<typeof setTimeout> | undefined;
	speechSynthesis.cancel = () => {
		clearTimeout(timer);
		cancel.call(speechSynthesis);
	};
	speechSynthesis.speak = (utterance) => {
		// Some browsers tell their voices late, so each text asks anew.
		if (speechSynthesis.getVoices().length > 0) {
			speak.call(speechSynthesis, utterance);
			return;
		}
		const words = [...utterance.text.matchAll(/\S+/g)];
		const speakWord = () => {
			const word = words.shift();
			const event = { charIndex: word?.index ?? 0, utterance };
			utterance.dispatchEvent(new SpeechSynthesisEvent(word ? "boundary" : "end", event));
			if (word) {
				timer = setTimeout(speakWord, (word[0].length * 80) / utterance.rate);
			}
		};
		timer = setTimeout(speakWord);
	};
}
