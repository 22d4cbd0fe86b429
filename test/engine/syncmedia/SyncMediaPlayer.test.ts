/*
 * Plays a timeline through a real engine and player, with fake renderers whose answers and
 * callbacks the tests control. openPlayer connects them and records the listed events in one
 * array; takeEvents lets all timers run out, then empties the record into a line such as "Play
 * Ready". Most tests alternate between an action and such a line, so the order of events matters
 * as much as their number. Fake timers are installed before each test, and log messages are
 * collected so that a test can also demand silence.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from "vitest";
import { Logger } from "../../../src/core/logging/Logger.ts";
import { SyncMediaPlayerErrorType } from "../../../src/core/readingsystem/syncMediaEnumerations.ts";
import type { EngineEvent, EngineEventType } from "../../../src/engine/events/EngineEvent.ts";
import { ReadingSystemEngine } from "../../../src/engine/ReadingSystemEngine.ts";
import type { SyncMediaPlayer } from "../../../src/engine/syncmedia/SyncMediaPlayer.ts";
import type { ISyncMediaPlayerOptions } from "../../../src/engine/syncmedia/syncMediaOptions.ts";
import { FakeReaderPublication } from "../../support/FakeReaderPublication.ts";
import {
	FakeSyncMediaRenderer,
	type FakeSyncMediaRendererOptions,
	type Pace,
} from "../../support/FakeSyncMediaRenderer.ts";
import { FakeSyncMediaTimeline } from "../../support/FakeSyncMediaTimeline.ts";

const eventTypes: EngineEventType[] = [
	"syncMediaEndReached",
	"syncMediaError",
	"syncMediaPaused",
	"syncMediaPlay",
	"syncMediaReady",
	"syncMediaSeeked",
	"syncMediaSeeking",
	"syncMediaSegmentActive",
	"syncMediaSegmentDurationChanged",
	"syncMediaTimelinePositionChanged",
	"syncMediaWaiting",
];

/** A player over a book of one page with four segments, or as many as the test wants. */
function openPlayer(
	renderers: readonly FakeSyncMediaRendererOptions[],
	segmentsPerPage = 4,
	options?: Partial<ISyncMediaPlayerOptions>,
) {
	const engine = new ReadingSystemEngine();
	// The fakes are returned as well, so a test can finish a segment or send a callback in the
	// name of one renderer.
	const fakes = renderers.map((renderer) => new FakeSyncMediaRenderer(renderer));
	const publication = new FakeReaderPublication([1], { engine });
	const timeline = new FakeSyncMediaTimeline(publication, { renderers: fakes, segmentsPerPage });
	const player = engine.createSyncMediaPlayer(timeline, options);
	const events: EngineEvent[] = [];
	// All types share one array, which keeps the order between events of different types.
	for (const type of eventTypes) {
		player.addEngineEventListener(type, (event) => events.push(event));
	}
	/** What happened since the last call, once all is quiet. */
	const takeEvents = async () => {
		// Promise callbacks run along with the timers, so answers of every pace have arrived
		// before the events are read.
		await vi.runAllTimersAsync();
		return events
			.splice(0)
			.map(({ type }) => type.replace("syncMedia", ""))
			.join(" ");
	};
	return { engine, fakes, player, takeEvents, timeline };
}

/**
 * Writes a position as index and offset, so "2:300" is 300 ms into the third segment.
 */
const place = (player: SyncMediaPlayer) => {
	const { offsetWithinSegmentMs, segmentIndex } = player.getTimelinePosition().toJSON();
	return `${segmentIndex}:${offsetWithinSegmentMs}`;
};

let logged: string[];

beforeEach(() => {
	vi.useFakeTimers();
	logged = [];
	// Both levels go into one list in the order of the calls, and nothing is printed.
	for (const level of ["logError", "logWarning"] as const) {
		vi.spyOn(Logger, level).mockImplementation((...values) => void logged.push(values.join(" ")));
	}
});

afterEach(() => {
	vi.useRealTimers();
	vi.restoreAllMocks();
});

describe("tells the same story however fast its runtimes answer", () => {
	const paces: Pace[] = ["at once", "microtask", "timer"];
	// Pairs each pace with each, nine tests in all, so that two renderers also answer at different
	// speeds.
	for (const [first, second] of paces.flatMap((one) => paces.map((other) => [one, other] as const))) {
		it(`${first}, ${second}`, async () => {
			const { fakes, player, takeEvents } = openPlayer([{ pace: first }, { pace: second }]);
			// Waiting is expected after a seek as soon as one of the two renderers answers later
			// than at once.
			const isNeverWaiting = first === "at once" && second === "at once";
			const waiting = isNeverWaiting ? "" : "Waiting ";
			const arePlaying = () => fakes.map((fake) => fake.playing);

			player.play();
			expect(await takeEvents()).toBe("Play Ready");
			expect(arePlaying()).toEqual([true, true]);

			player.seekToTimelinePosition({ segmentIndex: 2, offsetWithinSegmentMs: 300 });
			expect(await takeEvents()).toBe(`TimelinePositionChanged Seeking ${waiting}Ready Seeked SegmentActive`);
			expect(arePlaying()).toEqual([true, true]);

			// The segment ends only when both renderers are done, so the first finish changes
			// nothing.
			fakes[0]?.finish();
			expect(await takeEvents()).toBe("");
			fakes[1]?.finish();
			expect(await takeEvents()).toBe("TimelinePositionChanged SegmentActive");
			for (const fake of fakes) {
				fake.finish();
			}
			expect(await takeEvents()).toBe("TimelinePositionChanged EndReached SegmentActive");
			// With four segments the end is written as index 4 with offset 0, one behind the last
			// segment.
			expect([player.isAtEnd(), place(player), ...arePlaying()]).toEqual([true, "4:0", false, false]);

			// Two steps back lead from 4 to 2. If both renderers answer at once, each seek
			// completes by itself. Otherwise the second begins while the first is still waiting,
			// and both share one Seeking and one Seeked.
			player.seekToPreviousSegment();
			player.seekToPreviousSegment();
			expect(await takeEvents()).toBe(
				isNeverWaiting
					? "TimelinePositionChanged Seeking Ready Seeked SegmentActive ".repeat(2).trim()
					: "TimelinePositionChanged Seeking Waiting TimelinePositionChanged Ready Seeked SegmentActive",
			);
			expect([place(player), ...arePlaying()]).toEqual(["2:0", true, true]);
			expect(logged).toEqual([]);
		});
	}
});

it("ends a seek to the end of the timeline", async () => {
	const { player, takeEvents } = openPlayer([{}, {}]);
	player.seekToTimelinePosition({ segmentIndex: 0, offsetWithinSegmentMs: 0 });
	await takeEvents();
	// Index 9 lies beyond the four segments, yet the seek is accepted and must finish like any
	// other.
	expect(player.seekToTimelinePosition({ segmentIndex: 9, offsetWithinSegmentMs: 0 })).toBe(true);
	expect(await takeEvents()).toBe("TimelinePositionChanged Seeking Ready Seeked SegmentActive");
	expect(player.isSeeking()).toBe(false);
});

it("passes over a thousand silent segments without a pause", async () => {
	const { player, takeEvents } = openPlayer([{ silent: true }, { silent: true }], 1000);
	player.play();
	const events = await takeEvents();
	// The first segment is active without an event. The 999 that follow and the end make 1000.
	expect(events.match(/SegmentActive/g)).toHaveLength(1000);
	expect([events.endsWith("EndReached SegmentActive"), player.isAtEnd()]).toEqual([true, true]);
	expect(logged).toEqual([]);
});

it("goes on with a runtime that waited only for a moment", async () => {
	const { fakes, player, takeEvents } = openPlayer([{}]);
	player.play();
	await takeEvents();
	fakes[0]?.callbacks.onRuntimeWaiting();
	expect(await takeEvents()).toBe("Waiting");
	fakes[0]?.callbacks.onRuntimeReady();
	expect(await takeEvents()).toBe("Ready");
	const [fake] = fakes;
	// The check only satisfies the type, as an array element may be undefined.
	if (fake) {
		// Here the runtime has stopped by itself, and waiting and ready follow each other before
		// any timer runs. No events come of it, but the player must start the runtime again.
		fake.playing = false;
		fake.callbacks.onRuntimeWaiting();
		fake.callbacks.onRuntimeReady();
		expect(await takeEvents()).toBe("");
		expect(fake.playing).toBe(true);
	}
});

it("seeks a runtime anew that an error threw off, but not one that was only forbidden to play", async () => {
	const { fakes, player, takeEvents } = openPlayer([{ pace: "timer", reportsPosition: true }, {}]);
	const [fake, other] = fakes;
	player.play();
	await takeEvents();
	// Moves the position away from 0, so that a seek to the current place can be told from one to
	// the segment's start.
	fake?.callbacks.onPlaybackPositionUpdated(0, 700);
	await takeEvents();
	// Each row names the error, the seeks expected when play is called again and the events that
	// go with it. A runtime that was forbidden to play is still in place and needs no seek; after
	// a load error it is sent to 0:700 and the player waits for it.
	for (const [errorType, seeks, events] of [
		[SyncMediaPlayerErrorType.PLAYBACK_NOT_ALLOWED, [], "Play"],
		[SyncMediaPlayerErrorType.MEDIA_LOAD_ERROR, ["seek 0:700"], "Play Waiting Ready"],
	] as const) {
		fake?.callbacks.onSegmentError(0, errorType, "no sound", true);
		expect(await takeEvents()).toBe("Error Paused");
		// Forgets the calls made so far, so that only those caused by the next play are compared.
		fake?.calls.splice(0);
		player.play();
		expect(await takeEvents()).toBe(events);
		expect(fake?.calls.filter((call) => call.startsWith("seek"))).toEqual(seeks);
		expect([fake?.playing, other?.playing]).toEqual([true, true]);
	}
	expect(logged).toEqual(["no sound", "no sound"]);
});

it("takes the position from one runtime, and only forwards", async () => {
	const { fakes, player, takeEvents } = openPlayer([
		{},
		{ reportsPosition: true },
		{ reportsPosition: true },
	]);
	const [silent, clock, other] = fakes;
	player.play();
	await takeEvents();
	// The first renderer that reports positions sets the clock. Its step back from 500 to 400 is
	// ignored, and so are the 900 from the second reporter and from the renderer that does not
	// report.
	for (const [fake, offset, expected] of [
		[clock, 500, "0:500"],
		[clock, 400, "0:500"],
		[other, 900, "0:500"],
		[silent, 900, "0:500"],
	] as const) {
		fake?.callbacks.onPlaybackPositionUpdated(0, offset);
		await takeEvents();
		expect(place(player)).toBe(expected);
	}
	if (silent && clock) {
		// Removing the same renderer twice is harmless; the second call answers false.
		expect([player.removeMediaObjectRenderer(silent), player.removeMediaObjectRenderer(silent)]).toEqual([
			true,
			false,
		]);
		expect(player.getMediaObjectRenderers()).toEqual([clock, other]);
		// What a runtime says before a seek no longer counts after it.
		clock.callbacks.onPlaybackPositionUpdated(0, 600);
		player.seekToNextSegment();
		await takeEvents();
		expect(place(player)).toBe("1:0");
		// A report for the new segment counts again, so the clock still works after the seek.
		clock.callbacks.onPlaybackPositionUpdated(1, 600);
		await takeEvents();
		expect(place(player)).toBe("1:600");
	}
});

it("gives a renderer that comes late all that was set before, and the place where the others are", async () => {
	const { fakes, player, takeEvents } = openPlayer([{ reportsPosition: true }]);
	player.setPlaybackRate(9);
	player.setVolume(-1);
	player.setMuted(true);
	// Values out of range are moved to the nearest limit: a rate of 9 becomes 5 and a volume of -1
	// becomes 0.
	expect([player.getPlaybackRate(), player.getVolume(), player.isMuted()]).toEqual([5, 0, true]);
	player.play();
	await takeEvents();
	const late = new FakeSyncMediaRenderer();
	// Sound that runs on into the next clip is ahead of the segment.
	fakes[0]?.callbacks.onPlaybackPositionUpdated(1, 200);
	await takeEvents();
	player.addMediaObjectRenderer(late);
	// Settings come before the seek. The place is the end of segment 0, which lasts 2500 ms, not
	// 200 ms into segment 1, because the player itself has not moved on.
	expect(late.calls).toEqual(["volume 0", "muted true", "rate 5", "player paused false", "seek 0:2500"]);
	// Joining causes no events, although the new renderer plays along.
	expect(await takeEvents()).toBe("");
	expect(late.playing).toBe(true);
});

it("goes on when the renderer that it waited for is taken away", async () => {
	const { fakes, player, takeEvents } = openPlayer([{}, {}]);
	player.play();
	// Only the second renderer still holds the segment open, so taking it away must complete the
	// segment.
	fakes[0]?.finish();
	await takeEvents();
	player.removeMediaObjectRenderer(fakes[1] as FakeSyncMediaRenderer);
	expect(await takeEvents()).toBe("TimelinePositionChanged SegmentActive");
});

it("writes a clip's real length into the timeline", async () => {
	const { fakes, player, takeEvents, timeline } = openPlayer([{}]);
	fakes[0]?.callbacks.onSegmentDurationChanged(0, 4000);
	// There is no segment 4, so this report is ignored and only one event follows.
	fakes[0]?.callbacks.onSegmentDurationChanged(4, 4000);
	expect(await takeEvents()).toBe("SegmentDurationChanged");
	// Segment 0 now takes 4000 ms, so 4100 is 100 ms into segment 1. The whole is 4000 plus three
	// times 2500, which makes 11500.
	player.seekToApproximateTimeMs(4100);
	expect([place(player), player.getApproximateElapsedTimeMs(), timeline.getApproximateDurationMs()]).toEqual([
		"1:100",
		4100,
		11500,
	]);
});

it("answers whether a seek went anywhere", async () => {
	const { player, takeEvents, timeline } = openPlayer([{}]);
	const foreign = openPlayer([]).timeline;
	expect([player.seekToPreviousSegment(), player.isAtStart()]).toEqual([false, true]);
	// The array is filled from left to right: first the seek into the last segment, then the step
	// from there to the end. Each call answers true because it moves.
	expect([player.seekToTimelinePosition(timeline.at(3, 100)), player.seekToNextSegment()]).toEqual([
		true,
		true,
	]);
	expect([player.isAtEnd(), player.seekToNextSegment()]).toEqual([true, false]);
	await takeEvents();
	const invalid = { segmentIndex: 0.5, offsetWithinSegmentMs: 0 };
	// A position from another timeline and an index that is no integer are both refused. They
	// cause no events and leave the place as it was.
	expect([player.seekToTimelinePosition(foreign.at(1)), player.seekToTimelinePosition(invalid)]).toEqual([
		false,
		false,
	]);
	expect([await takeEvents(), place(player)]).toEqual(["", "4:0"]);
});

it("is never ready without a renderer", async () => {
	// Without the default renderers the player accepts play but stays at 0:0 and is not ready. The
	// first renderer added makes it ready, and playback starts without another call.
	const { player, takeEvents } = openPlayer([{}], 4, { addDefaultMediaObjectRenderers: false });
	player.play();
	expect([await takeEvents(), player.isReady(), place(player)]).toEqual(["Play", false, "0:0"]);
	player.addMediaObjectRenderer(new FakeSyncMediaRenderer());
	expect([await takeEvents(), player.isPlaying()]).toEqual(["Ready", true]);
});

it("belongs to its engine and says nothing once it is destroyed", async () => {
	const { engine, fakes, player, takeEvents, timeline } = openPlayer([{}]);
	// The second player uses the same timeline and therefore the same fake renderer.
	const named = engine.createSyncMediaPlayer(timeline, { name: "second" });
	expect([player.getName(), engine.getSyncMediaPlayerByName("second")]).toEqual([
		expect.stringMatching(/^syncMediaPlayer_\d+$/),
		named,
	]);
	// An engine refuses to destroy a player that it did not create.
	expect(() => openPlayer([]).engine.destroySyncMediaPlayer(player)).toThrow("INVALID_SYNC_MEDIA_PLAYER");
	player.play();
	engine.destroySyncMediaPlayer(player);
	// Callbacks and calls that come after the player's end must not throw, and a seek answers
	// false.
	fakes[0]?.callbacks.onRuntimeReady();
	player.pause();
	expect([player.seekToNextSegment(), engine.getSyncMediaPlayers()]).toEqual([false, [named]]);
	await takeEvents();
	engine.destroy();
	// The renderer was destroyed twice, once for each player: first directly, then when the engine
	// destroyed the remaining one.
	expect([named.isDestroyed(), fakes[0]?.calls.filter((call) => call === "destroyed")]).toEqual([
		true,
		["destroyed", "destroyed"],
	]);
	expect(() => engine.createSyncMediaPlayer(timeline)).toThrow("READING_SYSTEM_ENGINE_IN_DESTROYED_STATE");
});
