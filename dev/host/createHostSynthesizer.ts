import type { TtsUtterance } from "../../src/engine/syncmedia/tts/ITtsSynthesizer.ts";
import { WebSpeechTtsSynthesizer } from "../../src/engine/syncmedia/tts/WebSpeechTtsSynthesizer.ts";
import type { DevHost } from "./DevHost.ts";
import { TimedSynthesizer } from "./TimedSynthesizer.ts";

/**
 * Speaks for the reader page until the page destroys the synthesizer: with the browser's voices, or in their
 * absence without sound.
 */
export function createHostSynthesizer(host: DevHost, ttsSynthesizerId: number): void {
	const hasVoices = speechSynthesis.getVoices().length > 0;
	const synthesizer = hasVoices ? new WebSpeechTtsSynthesizer() : new TimedSynthesizer();
	const report = (event: string, utteranceId: number, fields?: object) =>
		host.notify("TTS", `ITtsOnUtterance${event}Notification`, { ttsSynthesizerId, utteranceId, ...fields });
	synthesizer.init({
		onTtsSynthesizerReady: () => {},
		onTtsSynthesizerWaiting: () => {},
		onUtteranceBoundary: (id, startOffset, length) => report("Boundary", id, { length, startOffset }),
		onUtteranceEnd: (id) => report("End", id),
		onUtteranceError: (id, error) => report("Error", id, { error }),
		onUtterancePaused: (id) => report("Paused", id),
	});
	const stopListening = host.listen(({ type, ...fields }) => {
		if (fields.ttsSynthesizerId !== ttsSynthesizerId) {
			return;
		}
		switch (type) {
			case "ITtsAddUtteranceNotification":
				synthesizer.addUtterance(fields.utteranceData as TtsUtterance);
				break;
			case "ITtsPlayNotification":
				synthesizer.play();
				break;
			case "ITtsPauseNotification":
				synthesizer.pause();
				break;
			case "ITtsClearAndPauseNotification":
				synthesizer.clearAndPause();
				break;
			case "ITtsSetMutedNotification":
				synthesizer.setMuted(fields.muted as boolean);
				break;
			case "ITtsSetPlaybackRateNotification":
				synthesizer.setPlaybackRate(fields.playbackRate as number);
				break;
			case "ITtsSetVolumeNotification":
				synthesizer.setVolume(fields.volume as number);
				break;
			case "ITtsDestroyNotification":
				synthesizer.destroy();
				stopListening();
				break;
		}
	});
}
