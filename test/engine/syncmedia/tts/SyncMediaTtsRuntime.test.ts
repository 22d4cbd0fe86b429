/*
 * Drives a real sync media player over a small spoken book with a synthesizer that the tests
 * control. Calls from the player are recorded as text and taken with takeCalls(), while reports on
 * speech go back through the context, as finish() does. Between an action and its check, settle()
 * lets asynchronous work run. Places read as "segment:offset", and the highlight tests list the
 * annotations of a fake layer instead.
 */
import { afterAll, beforeAll, describe, expect, it, vi } from "vitest";
import { ConsoleLogger, Logger } from "../../../../src/core/logging/Logger.ts";
import type {
	IReaderViewAnnotation,
	IReaderViewAnnotationLayer,
} from "../../../../src/engine/contracts/annotations.ts";
import type { IReaderDocument } from "../../../../src/engine/contracts/publication.ts";
import type {
	ITtsSynthesizer,
	ITtsSynthesizerContext,
	TtsUtterance,
} from "../../../../src/engine/syncmedia/tts/ITtsSynthesizer.ts";
import type { SyncMediaTtsContentBlockRenderer } from "../../../../src/engine/syncmedia/tts/SyncMediaTtsContentBlockRenderer.ts";
import type { ITtsSyncMediaTimelineOptions } from "../../../../src/engine/syncmedia/tts/TtsSyncMediaTimeline.ts";
import { TtsSyncMediaTimelineBuilder } from "../../../../src/engine/syncmedia/tts/TtsSyncMediaTimelineBuilder.ts";
import { type BlockParts, createSpokenBook } from "./spokenBook.ts";

/**
 * A timer fires after the promise callbacks that are already queued, and after those that they
 * queue in turn.
 */
const settle = () => new Promise((resolve) => setTimeout(resolve));

beforeAll(() => Logger.setLogger({ logError() {}, logInfo() {}, logWarning() {} }));
afterAll(() => Logger.setLogger(new ConsoleLogger()));

/** Speaks when the test says so. */
class FakeSynthesizer implements ITtsSynthesizer {
	readonly calls: string[] = [];
	/**
	 * The first entry counts as the one being spoken, and the others wait in order.
	 */
	queue: TtsUtterance[] = [];
	context!: ITtsSynthesizerContext;

	init = (context: ITtsSynthesizerContext) => {
		this.context = context;
	};
	addUtterance = (utterance: TtsUtterance) => {
		this.queue.push(utterance);
		// Records the text from charOffset on, so "hello world" begun at 6 appears as "world".
		this.calls.push(`"${utterance.text.value.slice(utterance.charOffset)}"`);
	};
	clearAndPause = () => {
		// Dropped utterances get no report of their end.
		this.queue = [];
		this.calls.push("clear");
	};
	destroy = () => void this.calls.push("destroy");
	pause = () => void this.calls.push("pause");
	play = () => void this.calls.push("play");
	setMuted = () => {};
	setPlaybackRate = () => {};
	setVolume = () => {};

	/**
	 * Taking the calls also empties the list, so each check sees what happened since the one
	 * before.
	 */
	takeCalls = () => this.calls.splice(0).join(" ");
	next = () => this.queue[0]?.id ?? -1;
	/**
	 * The utterance leaves the queue before the player hears of its end, so next() already names
	 * its successor during the report. With an empty queue the id is -1.
	 */
	finish = () => this.context.onUtteranceEnd(this.queue.shift()?.id ?? -1);
}

/** Lists its annotations as "place" or "place: colour". */
function createLayer() {
	// A Map keeps the order of creation, even when setOptions replaces the text of an entry, so
	// lists can be compared as they are.
	const annotations = new Map<IReaderViewAnnotation, string>();
	const layer = {
		createAnnotation: (location: unknown) => {
			const annotation = {
				setOptions: ({ containerClassName }: { containerClassName: string }) =>
					annotations.set(annotation, `${location} ${containerClassName}`),
			} as unknown as IReaderViewAnnotation;
			annotations.set(annotation, String(location));
			return annotation;
		},
		destroyAnnotation: (annotation: IReaderViewAnnotation) => annotations.delete(annotation),
		isDestroyed: () => false,
	} as unknown as IReaderViewAnnotationLayer;
	return { layer, list: () => [...annotations.values()] };
}

async function open(
	documents: (readonly (string | BlockParts)[] | null)[],
	options: ITtsSyncMediaTimelineOptions = {},
) {
	const { engine, publication } = createSpokenBook(documents);
	const synthesizer = new FakeSynthesizer();
	const timeline = await TtsSyncMediaTimelineBuilder.createTimeline(publication.getSpine(), {
		defaultTtsSynthesizer: synthesizer,
		...options,
	});
	const player = engine.createSyncMediaPlayer(timeline);
	const renderer = player.getMediaObjectRenderers()[0] as SyncMediaTtsContentBlockRenderer;
	// Reversing the values puts the segment index in front of the offset, as in "0:330".
	const getPlace = () => Object.values(player.getTimelinePosition().toJSON()).reverse().join(":");
	return { engine, getPlace, player, publication, renderer, synthesizer, timeline };
}

/**
 * Four sentences in two blocks make the segments 0 to 3.
 */
const story = ["One two. Three four. Five.", "Six seven."];

it("speaks sentence after sentence, without waiting for the player", async () => {
	const { getPlace, player, synthesizer } = await open([story]);
	player.play();
	await settle();
	// The whole story is queued before play, so the voice can go from sentence to sentence without
	// a gap.
	expect(synthesizer.takeCalls()).toBe('clear "One two." "Three four." "Five." "Six seven." play');
	synthesizer.context.onUtteranceBoundary(synthesizer.next(), 4, 3);
	await settle();
	expect(getPlace()).toBe("0:330");
	// This ends segment 0; the two calls further down end 1 and 2 without a pause between them,
	// and the player has to catch up with both.
	synthesizer.finish();
	await settle();
	expect(getPlace()).toBe("1:0");
	// The synthesizer may be ahead.
	synthesizer.finish();
	synthesizer.finish();
	await settle();
	expect(getPlace()).toBe("3:0");
	// Moving on sends nothing to the synthesizer, since it already has the sentences. Sending them
	// again would interrupt the speech.
	expect(synthesizer.takeCalls()).toBe("");
	synthesizer.finish();
	await settle();
	expect(player.isAtEnd()).toBe(true);
	player.destroy();
	expect(synthesizer.takeCalls()).toBe("pause clear destroy");
});

it("goes on behind a sentence whose end the voice never told", async () => {
	const { getPlace, player, synthesizer } = await open([story]);
	player.play();
	await settle();
	// The first sentence vanishes without a report, so the next report is about segment 1. The
	// player trusts the id it is given and moves to 2.
	synthesizer.queue.shift();
	synthesizer.finish();
	await settle();
	expect(getPlace()).toBe("2:0");
});

it("pauses and goes on, whoever paused it", async () => {
	const { player, synthesizer } = await open([story]);
	player.play();
	await settle();
	player.pause();
	player.play();
	// Pausing keeps the queue: there is no "clear" between the calls, so speech resumes within the
	// sentence.
	expect(synthesizer.takeCalls()).toMatch(/ play pause play$/);
	synthesizer.context.onUtterancePaused(synthesizer.next());
	await settle();
	expect(player.isPaused()).toBe(true);
	player.play();
	await settle();
	// A pause that the voice reported isn't sent back to it as "pause"; the one call left is the
	// "play" that resumes.
	expect(synthesizer.takeCalls()).toBe("play");
});

it("stays at a sentence that a voice speaks to its end after a pause", async () => {
	const warn = vi.spyOn(Logger, "logWarning");
	const { getPlace, player, synthesizer } = await open([story]);
	player.play();
	await settle();
	player.pause();
	synthesizer.finish();
	await settle();
	// The end is remembered while paused but the place stays, and no warning is logged. The next
	// play moves on to segment 1.
	expect([getPlace(), warn.mock.calls]).toEqual(["0:0", []]);
	player.play();
	await settle();
	expect(getPlace()).toBe("1:0");
	warn.mockRestore();
});

// Speech begins at the start of a word: 450 and 500 ms both give "world", and an offset far behind
// the end gives the last word. The player isn't playing, so no "play" follows.
it("begins at the word that a position lies in", async () => {
	const { player, synthesizer } = await open([["hello world"]]);
	for (const [offsetWithinSegmentMs, expected] of [
		[150, "hello world"],
		[450, "world"],
		[500, "world"],
		[9999, "world"],
	] as const) {
		player.seekToTimelinePosition({ segmentIndex: 0, offsetWithinSegmentMs });
		await settle();
		expect(synthesizer.takeCalls()).toBe(`clear "${expected}"`);
	}
});

it("speaks only what was sought last, and ignores reports on what came before", async () => {
	const { getPlace, player, synthesizer } = await open([story]);
	player.play();
	await settle();
	// The id is taken before the seeks, which empty the queue.
	const outdated = synthesizer.next();
	synthesizer.takeCalls();
	player.seekToTimelinePosition({ segmentIndex: 1, offsetWithinSegmentMs: 0 });
	player.seekToTimelinePosition({ segmentIndex: 3, offsetWithinSegmentMs: 0 });
	synthesizer.context.onUtteranceEnd(outdated);
	synthesizer.context.onUtteranceError(outdated, "canceled");
	await settle();
	// Both seeks silence the voice at once, but text is queued later, so the first target is
	// dropped unspoken. The late error for the old id doesn't pause the player either.
	expect(synthesizer.takeCalls()).toBe('clear clear "Six seven." play');
	expect(getPlace()).toBe("3:0");
});

it("speaks a sentence again that failed", async () => {
	const { getPlace, player, synthesizer } = await open([story]);
	const errors: string[] = [];
	player.addEngineEventListener("syncMediaError", (event) => {
		errors.push(`${event.segmentIndex} ${event.errorType} ${event.error}`);
	});
	player.play();
	await settle();
	synthesizer.finish();
	await settle();
	synthesizer.context.onUtteranceError(synthesizer.next(), "no voice");
	await settle();
	expect([player.isPaused(), errors]).toEqual([true, ["1 UNKNOWN_ERROR no voice"]]);
	synthesizer.takeCalls();
	player.play();
	await settle();
	// After an error the queue is built anew from the failed sentence on, not from the start of
	// the story and not from the one behind it.
	expect(synthesizer.takeCalls()).toBe('clear "Three four." "Five." "Six seven." play');
	expect(getPlace()).toBe("1:0");
});

it("tries again when the text could not be read", async () => {
	const { player, publication, synthesizer } = await open([["a"]]);
	const [readerDocument] = publication.documents;
	// The first read of the text fails and later ones work. The failure pauses the player before
	// anything is queued, and a second play() has to read again instead of keeping the failed
	// result.
	vi.spyOn(readerDocument as IReaderDocument, "fetchContentBlockTree").mockRejectedValueOnce("offline");
	player.play();
	await settle();
	expect([player.isPaused(), synthesizer.takeCalls()]).toEqual([true, "clear"]);
	player.play();
	await settle();
	expect(synthesizer.takeCalls()).toBe('clear "a" play');
});

describe("Highlights", () => {
	const wordOptions = {
		wordHighlightAnnotationOptions: { containerClassName: "word" },
		wordHighlightEnabled: true,
	};

	it("follow the sentence and the word", async () => {
		const { layer, list } = createLayer();
		const { player, synthesizer } = await open([[" One  two. Three."]], {
			defaultTtsHighlightLayer: layer,
			defaultTtsRendererOptions: wordOptions,
		});
		player.play();
		await settle();
		// The range includes the spaces around the sentence: 0 to 11 is " One  two. ", and
		// "Three." follows from 11 to 17.
		expect(list()).toEqual(["0/0:0-11"]);
		// Word positions count in the spoken text, where runs of spaces are reduced to "One two.",
		// and are mapped back to the source. Index 4 there is 6 here. Without a length the word
		// reaches to the next space, so "two." with its full stop ends at 10.
		for (const [charIndex, length, expected] of [
			[0, 3, "0/0:1-4 word"],
			[4, null, "0/0:6-10 word"],
		] as const) {
			synthesizer.context.onUtteranceBoundary(synthesizer.next(), charIndex, length);
			// The word changes at once, without settle(), and the new highlight takes the place of
			// the old one.
			expect(list()).toEqual(["0/0:0-11", expected]);
		}
		synthesizer.finish();
		await settle();
		expect(list()).toEqual(["0/0:11-17"]);
		synthesizer.finish();
		await settle();
		expect(list()).toEqual([]);
	});

	it("can be changed, moved to another layer and taken away", async () => {
		const [first, second] = [createLayer(), createLayer()];
		const { player, renderer, synthesizer } = await open([["One two."]], {
			defaultTtsHighlightLayer: first.layer,
		});
		player.play();
		await settle();
		// The options apply to the highlight already shown, and go along when it moves to another
		// layer.
		renderer.setOptions({ segmentHighlightAnnotationOptions: { containerClassName: "sentence" } });
		expect(first.list()).toEqual(["0/0:0-8 sentence"]);
		renderer.setTtsHighlightLayer(second.layer);
		expect([first.list(), second.list()]).toEqual([[], ["0/0:0-8 sentence"]]);
		synthesizer.context.onUtteranceBoundary(synthesizer.next(), 0, 3);
		// Words aren't highlighted unless that is enabled, so the report adds nothing to the
		// sentence.
		expect(second.list()).toHaveLength(1);
		player.destroy();
		expect(second.list()).toEqual([]);
	});
});
