/*
 * Drives `WebSpeechTtsSynthesizer` against a scripted speech engine put in place of the browser's
 * globals. A test adds utterances, lets the fake clock run so that the synthesizer's timers fire,
 * and then plays the browser by reporting events on `speech.speaking`. What the synthesizer asks
 * of the browser gathers in `speech.calls`, and what it tells its owner gathers in `reports`. Both
 * logs are emptied when taken, so an expectation covers just what happened since the last look.
 */
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { BrowserDetector } from "../../../../src/core/platform/BrowserDetector.ts";
import type { ITtsSynthesizerContext } from "../../../../src/engine/syncmedia/tts/ITtsSynthesizer.ts";
import { WebSpeechTtsSynthesizer } from "../../../../src/engine/syncmedia/tts/WebSpeechTtsSynthesizer.ts";

/**
 * Being an `EventTarget`, it passes reported events to the listeners that the synthesizer has
 * added, as a browser's utterance does.
 */
class FakeUtterance extends EventTarget {
	lang = "";
	rate = 1;
	voice: { name: string } | null = null;
	volume = 1;
	readonly text: string;

	constructor(text: string) {
		super();
		this.text = text;
	}

	/**
	 * The fields, such as `charIndex` or `error`, are copied onto a plain event, since the `Event`
	 * constructor would ignore them.
	 */
	report(type: string, fields: object = {}): void {
		this.dispatchEvent(Object.assign(new Event(type), fields));
	}
}

/** Speaks nothing, and reports what a cancelled utterance reports: later, and as an error. */
class FakeSpeech extends EventTarget {
	readonly calls: string[] = [];
	paused = false;
	/**
	 * The utterance last handed to `speak`. Reporting its end doesn't clear it; `cancel` does.
	 */
	speaking: FakeUtterance | null = null;
	voices: { default: boolean; lang: string; name: string }[] = [];

	getVoices = () => [...this.voices];
	pause = () => void this.calls.push("pause");
	resume = () => void this.calls.push("resume");
	speak = (utterance: FakeUtterance) => {
		this.speaking = utterance;
		this.calls.push(`speak "${utterance.text}"`);
	};
	/**
	 * Leaves no entry in `calls`. The error arrives a timer later, when the synthesizer may
	 * already have gone on, so it has to tell a late report from one about the current utterance.
	 */
	cancel = () => {
		const cancelled = this.speaking;
		this.speaking = null;
		setTimeout(() => cancelled?.report("error", { error: "canceled" }));
	};
	takeCalls = () => this.calls.splice(0).join(", ");
}

let speech: FakeSpeech;
let reports: string[];
/**
 * The length of a word shows as "null" when the boundary event gave none, so "1 at 4, null" is one
 * report and not two.
 */
const context: ITtsSynthesizerContext = {
	onTtsSynthesizerReady: () => reports.push("ready"),
	onTtsSynthesizerWaiting: () => reports.push("waiting"),
	onUtteranceBoundary: (id, charIndex, charLength) => reports.push(`${id} at ${charIndex}, ${charLength}`),
	onUtteranceEnd: (id) => reports.push(`${id} ended`),
	onUtteranceError: (id, error) => reports.push(`${id} failed: ${error}`),
	onUtterancePaused: () => reports.push("paused"),
};
const takeReports = () => reports.splice(0).join(", ");

/**
 * The voices are set before the synthesizer starts. An empty list plays a browser that is still
 * loading them. `utterances` collects what the synthesizer makes, including those that haven't
 * been spoken yet.
 */
function open(voices: [lang: string, isDefault: boolean][] = [["en-GB", true]]) {
	speech.voices = voices.map(([lang, isDefault]) => ({ default: isDefault, lang, name: lang }));
	const utterances: FakeUtterance[] = [];
	const synthesizer = new WebSpeechTtsSynthesizer((utterance) => {
		utterances.push(utterance as unknown as FakeUtterance);
	});
	synthesizer.init(context);
	const add = (id: number, value: string, charOffset = 0, lang = "en") =>
		synthesizer.addUtterance({ charOffset, id, segmentIndex: id, text: { dir: "LTR", lang, value } });
	return { add, synthesizer, utterances };
}

// The globals must be in place before `open` makes a synthesizer, and each test gets fresh logs.
beforeEach(() => {
	vi.useFakeTimers();
	speech = new FakeSpeech();
	reports = [];
	vi.stubGlobal("speechSynthesis", speech);
	vi.stubGlobal("SpeechSynthesisUtterance", FakeUtterance);
});
afterEach(() => {
	vi.unstubAllGlobals();
	vi.restoreAllMocks();
	vi.useRealTimers();
});

it("speaks one utterance after the other and reports its words", () => {
	const { add, synthesizer } = open();
	add(1, "One two.");
	add(2, "Three.");
	synthesizer.play();
	// Speaking starts from a timer, so nothing is heard before the clock moves.
	vi.advanceTimersByTime(200);
	expect(speech.takeCalls()).toBe('speak "One two.", resume');
	speech.speaking?.report("boundary", { charIndex: 4 });
	speech.speaking?.report("end");
	vi.advanceTimersByTime(200);
	expect(speech.takeCalls()).toBe('speak "Three.", resume');
	speech.speaking?.report("error", { error: "network" });
	vi.advanceTimersByTime(1000);
	expect(speech.takeCalls()).toBe("");
	expect(takeReports()).toBe("waiting, ready, 1 at 4, null, 1 ended, 2 failed: network");
});

it("goes on at the word it had reached, and stays silent about what it cancelled", () => {
	const { add, synthesizer } = open();
	// The offset 11 skips "0123456789 ", so "one two three" is spoken. A boundary at 4 in it is
	// reported as 11 + 4 = 15. After the pause, speech goes on from 15 with "two three", where a
	// boundary at 4 gives 19.
	add(7, "0123456789 one two three", 11);
	synthesizer.play();
	vi.advanceTimersByTime(200);
	takeReports();
	speech.speaking?.report("boundary", { charIndex: 4 });
	synthesizer.pause();
	// Gives the cancelled utterance time to report its error, which must not reach the context.
	vi.advanceTimersByTime(1000);
	synthesizer.play();
	vi.advanceTimersByTime(200);
	speech.speaking?.report("boundary", { charIndex: 4 });
	expect(speech.takeCalls()).toBe('speak "one two three", resume, speak "two three", resume');
	expect(takeReports()).toBe("7 at 15, null, 7 at 19, null");

	synthesizer.clearAndPause();
	synthesizer.play();
	vi.advanceTimersByTime(1000);
	expect([speech.takeCalls(), takeReports()]).toEqual(["", ""]);
});

it("changes speed and volume of what is spoken, and of what waits", () => {
	const { add, synthesizer, utterances } = open();
	add(1, "One two.");
	add(2, "Three.");
	synthesizer.play();
	vi.advanceTimersByTime(200);
	// Without word reports the sentence would begin again.
	synthesizer.setPlaybackRate(2);
	vi.advanceTimersByTime(200);
	// This first word report gives a place to go on from. The changes made after it lead to one
	// restart at "two.", which also takes on the earlier rate of 2.
	speech.speaking?.report("boundary", { charIndex: 4 });
	synthesizer.setVolume(0);
	synthesizer.setVolume(9);
	synthesizer.setMuted(true);
	vi.advanceTimersByTime(200);
	expect(speech.takeCalls()).toBe('speak "One two.", resume, speak "two.", resume');
	// The first utterance was made before the changes and is left out. Muted speech has the volume
	// 0.000001 rather than 0.
	const last = utterances.slice(1).map(({ rate, text, volume }) => [text, rate, volume]);
	expect(last).toEqual(
		expect.arrayContaining([
			["Three.", 2, 0.000001],
			["two.", 2, 0.000001],
		]),
	);
	synthesizer.setMuted(false);
	// Muting kept the volume: 9 was limited to 1, and that comes back on the current utterance
	// without any timer.
	expect(speech.speaking?.volume).toBe(1);
});

it("waits for its voices, but not for ever", () => {
	const { add, synthesizer, utterances } = open([]);
	add(1, "Hallo", 0, "de");
	// Without voices no utterance is made yet; it follows once `voiceschanged` has brought them.
	expect(utterances).toEqual([]);
	speech.voices = [
		{ default: false, lang: "de-DE", name: "Anna" },
		{ default: true, lang: "de_AT", name: "Resi" },
		{ default: false, lang: "en-GB", name: "Kate" },
	];
	speech.dispatchEvent(new Event("voiceschanged"));
	add(2, "Hello", 0, "en-US");
	add(3, "Salut", 0, "fr");
	// For "de" both German voices fit and the default one wins, although its tag has an
	// underscore. "en-US" makes do with the British voice, and "fr" gets none but keeps its
	// language.
	expect(utterances.map(({ lang, voice }) => `${lang} ${voice?.name}`)).toEqual([
		"de Resi",
		"en-US Kate",
		"fr undefined",
	]);
	expect(takeReports()).toBe("waiting, ready");
	expect(() => synthesizer.init(context)).toThrow("TTS_SYNTHESIZER_ALREADY_IN_USE");
	synthesizer.destroy();
	// Here the voices don't come at all, and a second later the synthesizer reports that it is
	// ready nonetheless.
	open([]);
	vi.advanceTimersByTime(1000);
	expect(takeReports()).toBe("waiting, ready");
});

it("keeps long speech alive where it would fall silent", () => {
	vi.spyOn(BrowserDetector, "isBrowser").mockImplementation((name) => name === "Chrome");
	vi.spyOn(BrowserDetector, "isOS").mockImplementation((name) => name === "Windows");
	const { add, synthesizer } = open();
	add(1, "Long");
	synthesizer.play();
	// Two pairs of pause and resume fall into these twenty seconds. Once the utterance has ended
	// they must stop, or the timer would go on running.
	vi.advanceTimersByTime(20_200);
	expect(speech.takeCalls()).toBe('speak "Long", resume, pause, resume, pause, resume');
	speech.speaking?.report("end");
	vi.advanceTimersByTime(20_000);
	expect(speech.takeCalls()).toBe("");
});
