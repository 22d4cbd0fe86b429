/*
 * Runs a player against a view of eight pages under fake timers and checks which of the two
 * follows the other: playback and seeks move the view, while the reader's own page turns move the
 * player. Each test binds them through bindPlayer, which needs the fake timers that beforeEach
 * installs. It returns a play helper that advances position and clock together, and a takeNews
 * helper that lets pending look-ups finish and hands over what happened since. Ten seconds make a
 * page and pages count from 0, so 31 s lies on page 3.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from "vitest";
import { Logger } from "../../../../src/core/logging/Logger.ts";
import { ReadingSystemEngine } from "../../../../src/engine/ReadingSystemEngine.ts";
import type { IManagedReaderViewSynchronizationOptions } from "../../../../src/engine/syncmedia/syncMediaOptions.ts";
import { FakeReaderPublication } from "../../../support/FakeReaderPublication.ts";
import { FakeSyncMediaRenderer } from "../../../support/FakeSyncMediaRenderer.ts";
import { FakeSyncMediaTimeline } from "../../../support/FakeSyncMediaTimeline.ts";
import { FakePagedView } from "./FakePagedView.ts";

/**
 * Stubbed as the global document. It is one shared object, so a test can hide the page while it
 * runs, and beforeEach has to make it visible again.
 */
const visibility = { visibilityState: "visible" };

/** Pages of ten seconds, in four segments each. Every look-up is answered a timer later. */
async function bindPlayer(
	options: Partial<IManagedReaderViewSynchronizationOptions> = {},
	{ narratedPages = 8, segmentsPerPage = 4, hasKnownLength = true } = {},
) {
	const engine = new ReadingSystemEngine();
	vi.stubGlobal("document", visibility);
	const renderer = new FakeSyncMediaRenderer({ reportsPosition: true });
	const publication = new FakeReaderPublication([8], { engine });
	// Fewer than one segment per page gives sentences longer than a page: 4 gives 2500 ms, 0.4
	// gives 25000 ms and 0.2 gives 50000 ms.
	const segmentMs = hasKnownLength ? 10000 / segmentsPerPage : 0;
	const timeline = new FakeSyncMediaTimeline(publication, {
		// Under fake timers an answer arrives only when a test advances the clock, so page turns
		// and seeks can fall between a question and its answer.
		beforeLookUp: () => new Promise((resolve) => setTimeout(resolve)),
		narratedPages,
		renderers: [renderer],
		segmentMs,
		segmentsPerPage,
	});
	const player = engine.createSyncMediaPlayer(timeline);
	player.setManagedReaderViewSynchronizationOptions(options);
	const view = new FakePagedView(publication);
	await vi.advanceTimersByTimeAsync(10);
	const news: string[] = [];
	view.model.addEngineEventListener("syncMediaReaderViewSynchronizationStateChanged", ({ state }) =>
		news.push(`${state.mediaPlayerPositionRelativeToVisibleRange} ${state.triggeredBy}`),
	);
	view.model.addEngineEventListener("syncMediaWaiting", () => news.push("held"));
	// Playback starts before the view is bound, so binding meets a player that is already going
	// and has to hold it until both agree. That is why "held" is the first news.
	player.play();
	player.bindToView(view.model);
	await vi.advanceTimersByTimeAsync(10);

	const getSeconds = () => player.getApproximateElapsedTimeMs() / 1000;
	return {
		getSeconds,
		player,
		renderer,
		view,
		/** Sounds on for so many seconds, unless the player is held. */
		async play(seconds: number) {
			// The clock moves on 100 ms per step even while the renderer is silent; only the
			// position stands still then.
			for (let step = 0; step < seconds * 10; step++) {
				if (renderer.playing) {
					const position = player.getTimelinePosition();
					const offsetMs = position.getOffsetWithinSegmentMs() + 100;
					// With segments of 2500 ms the last offset reported is 2400, and the 25th step
					// finishes the segment instead. A position without a segment counts as having
					// length 0.
					if (offsetMs < (position.getSegment()?.getApproximateDurationMs() ?? 0)) {
						renderer.callbacks.onPlaybackPositionUpdated(position.getSegmentIndex(), offsetMs);
					} else {
						renderer.finish();
					}
				}
				await vi.advanceTimersByTimeAsync(100);
			}
		},
		/** States and holds since the last call, and how the view was moved. */
		async takeNews() {
			// Twenty milliseconds let a chain of look-ups, one timer each, run out.
			await vi.advanceTimersByTimeAsync(20);
			// Both lists are emptied, so each call tells only what is new. States and holds come
			// before moves whatever their real order, so a move listed after VISIBLE did not
			// necessarily happen after it.
			return [...news.splice(0), ...view.moves.splice(0)];
		},
	};
}

beforeEach(() => {
	vi.useFakeTimers();
	visibility.visibilityState = "visible";
	// Logged errors are thrown here, so a test that expects one has to replace this mock first.
	vi.spyOn(Logger, "logError").mockImplementation((error) => {
		throw error;
	});
});

afterEach(() => {
	vi.useRealTimers();
	vi.unstubAllGlobals();
	vi.restoreAllMocks();
});

describe("keeps view and player in step", () => {
	it("when they meet", async () => {
		const { player, takeNews } = await bindPlayer();
		expect(await takeNews()).toEqual(["held", "VISIBLE SYNC_MEDIA_PLAYBACK"]);
		expect(player.isPlaying()).toBe(true);
	});

	it("when playback runs onto the next page", async () => {
		const { getSeconds, play, takeNews, view } = await bindPlayer();
		await takeNews();
		await play(10.5);
		expect(await takeNews()).toEqual(["NEXT SYNC_MEDIA_PLAYBACK", "VISIBLE SYNC_MEDIA_PLAYBACK", "next"]);
		expect([view.page, getSeconds()]).toEqual([1, 10.5]);
	});

	it("when nobody can tell where the sentence ends", async () => {
		const { play, player, takeNews, view } = await bindPlayer();
		const timeline = player.getTimeline();
		const fetchContentLocation = timeline.fetchContentLocation.bind(timeline);
		const logError = vi.spyOn(Logger, "logError").mockReturnValue();
		vi.spyOn(timeline, "fetchContentLocation").mockImplementation(async (position) => {
			// Segments last 2500 ms and playing reports offsets up to 2400, so only a look-up past
			// the end of a segment fails. The page must still turn, by what is known of the start.
			if (position.getOffsetWithinSegmentMs() > 2500) {
				throw new Error("The end is nowhere.");
			}
			return fetchContentLocation(position);
		});
		await takeNews();
		await play(10.5);
		// Pausing brings the reading position up to date; while playing it lags behind. 10.5 s of
		// ten-second pages is 1.05.
		player.pause();
		await takeNews();
		expect([view.page, view.getReadingPosition()]).toEqual([1, "0:1.05"]);
		expect(logError).toHaveBeenCalled();
	});

	it("when the reader turns the page", async () => {
		const { getSeconds, player, takeNews, view } = await bindPlayer();
		await takeNews();
		view.turnTo(1);
		// The player is still at 0 s, one page before the reader, hence PREVIOUS. It is held,
		// moved to the start of page 1 at 10 s and let go, and the view is not moved back.
		expect(await takeNews()).toEqual([
			"PREVIOUS READER_VIEW_NAVIGATION",
			"held",
			"VISIBLE SYNC_MEDIA_PLAYBACK",
		]);
		expect([player.isPlaying(), getSeconds()]).toEqual([true, 10]);
	});

	it("when the host seeks", async () => {
		const { player, takeNews, view } = await bindPlayer();
		await takeNews();
		// Each row starts from the page where the last one ended. Neighbouring pages are reached
		// by "next" or "previous", farther ones by location: 42 s seen from page 1 is three pages
		// on, so the view goes to 0:4.2.
		for (const [timeMs, relativePosition, page, move] of [
			[12000, "NEXT", 1, "next"],
			[42000, "AFTER_NEXT", 4, "go to 0:4.2"],
			[31000, "PREVIOUS", 3, "previous"],
			[1000, "BEFORE_PREVIOUS", 0, "go to 0:0.1"],
		] as const) {
			player.seekToApproximateTimeMs(timeMs);
			expect(await takeNews()).toEqual([
				`${relativePosition} SYNC_MEDIA_SEEK`,
				"held",
				"VISIBLE SYNC_MEDIA_PLAYBACK",
				move,
			]);
			expect([view.page, player.isPlaying()]).toEqual([page, true]);
		}
	});
});

describe("does not mistake", () => {
	it("a neighbour that comes late for a scroll", async () => {
		const { getSeconds, play, takeNews, view } = await bindPlayer();
		view.knowsNext = false;
		view.turnTo(1);
		await takeNews();
		await play(10.5);
		// The player reached page 2 at 20 s, but the view does not yet know that page. It must
		// play on without a seek: 10 s from the page turn and 10.5 s played make the 20.5 s below.
		expect(await takeNews()).toEqual(["NO_MATCHING_DOCUMENT SYNC_MEDIA_PLAYBACK"]);
		view.knowsNext = true;
		view.report();
		expect(await takeNews()).toEqual(["NEXT SYNC_MEDIA_PLAYBACK", "VISIBLE SYNC_MEDIA_PLAYBACK", "next"]);
		expect([view.page, getSeconds()]).toEqual([2, 20.5]);
	});

	it.each([0, 1, 2, 3, 4, 5])(
		"the reader's page for an old one when a neighbour comes after %d ms",
		async (delayMs) => {
			const { getSeconds, takeNews, view } = await bindPlayer();
			await takeNews();
			view.knowsNext = false;
			view.turnTo(3);
			// Look-ups take a timer each, so the different delays let the neighbour's report fall
			// between different steps of following the reader to page 3.
			await vi.advanceTimersByTimeAsync(delayMs);
			view.knowsNext = true;
			view.report();
			await takeNews();
			expect([view.page, getSeconds()]).toEqual([3, 30]);
		},
	);

	it.each([
		["on the new page for one to start anew", 32500, 32.5, 0],
		["on the old page for a wish to go back", 2500, 30, 1],
	])("a sentence chosen while the page turns %s", async (_, timeMs, seconds, ownSeeks) => {
		const { getSeconds, player, takeNews, view } = await bindPlayer();
		await takeNews();
		view.turnTo(3);
		player.seekToApproximateTimeMs(timeMs);
		// Read after the host's seek, so the difference counts only what the player adds itself.
		// 32.5 s is already on page 3 and stays; 2.5 s is on the page just left, so one more seek
		// leads to 30 s.
		const seekCount = player.getSeekCount();
		await takeNews();
		expect([view.page, getSeconds(), player.getSeekCount() - seekCount]).toEqual([3, seconds, ownSeeks]);
		expect(player.isPlaying()).toBe(true);
	});

	it.each([
		["where it was", null, 1, 1],
		["at a sentence far away", 72000, 7, 2],
	])("the page before for the new one when a pause as it turns ends %s", async (_, timeMs, page, moves) => {
		const { play, player, view } = await bindPlayer();
		const timeline = player.getTimeline();
		const fetchTimelinePosition = timeline.fetchTimelinePosition.bind(timeline);
		// Slow answers allow a look-up asked before the pause to come back after playback has
		// resumed.
		vi.spyOn(timeline, "fetchTimelinePosition").mockImplementation(async (location) => {
			await new Promise((resolve) => setTimeout(resolve, 200));
			return fetchTimelinePosition(location);
		});
		await play(10.4);
		expect(view.page).toBe(1);
		player.pause();
		if (timeMs !== null) {
			player.seekToApproximateTimeMs(timeMs);
		}
		player.play();
		await play(2);
		expect([view.page, view.moves.length]).toEqual([page, moves]);
	});

	it("text that flows anew for a turned page", async () => {
		const { getSeconds, play, takeNews, view } = await bindPlayer();
		await play(8);
		await takeNews();
		// The text moves under the reader without a page turn, so the view has to return to the
		// sentence at 8 s and the player keeps its time. A real page turn would work the other way
		// round.
		view.reflow(1);
		expect(await takeNews()).toEqual([
			"PREVIOUS SYNC_MEDIA_PLAYBACK",
			"VISIBLE SYNC_MEDIA_PLAYBACK",
			"previous",
		]);
		expect([view.page, getSeconds()]).toEqual([0, 8]);
	});
});

it("shows where a dragged slider came to rest, also while paused", async () => {
	const { player, takeNews, view } = await bindPlayer();
	await takeNews();
	player.pause();
	for (const timeMs of [12000, 33000, 52000]) {
		player.seekToApproximateTimeMs(timeMs);
		// Only microtasks run between the seeks, never a timer, so no look-up for an earlier
		// resting place is answered before the last seek is made.
		await Promise.resolve();
	}
	await takeNews();
	expect([view.page, player.isPaused(), player.isReady()]).toEqual([5, true, true]);
});

it("reads a sentence from its start when it began on the page before", async () => {
	const { getSeconds, play, player, takeNews, view } = await bindPlayer(
		{ alwaysSeekToSegmentStart: true },
		{ segmentsPerPage: 0.4 },
	);
	// Sentences last 25 s, so the second runs from 25 to 50 s and begins on page 2. Turning to
	// page 3 seeks back to 25 s, and the view must not follow the player back to page 2.
	player.seekToApproximateTimeMs(28000);
	await takeNews();
	view.turnTo(3);
	await takeNews();
	expect([view.page, getSeconds(), player.isPlaying()]).toEqual([3, 25, true]);
	await play(6);
	expect([view.page, getSeconds()]).toEqual([3, 31]);
});

it.each(["WAIT_OUTSIDE_ADJACENT", "WAIT_OUTSIDE_VISIBLE"] as const)(
	"reads on in a sentence of five pages, wherever in it the reader goes: %s",
	async (behavior) => {
		const { getSeconds, play, player, takeNews, view } = await bindPlayer(
			{ alwaysSeekToSegmentStart: true },
			{ segmentsPerPage: 0.2 },
		);
		player.setReaderViewSynchronizationWaitBehavior(behavior);
		await takeNews();
		await play(21);
		expect([view.page, getSeconds()]).toEqual([2, 21]);
		// The page changes without a turn, so the player just reads on from 21 s. The later turnTo
		// does seek, to the start of the sentence at 0 s, and yet page 3 stays because the same
		// sentence covers it.
		view.page = 4;
		view.report();
		await play(20);
		expect([view.page, getSeconds()]).toEqual([4, 41]);
		view.turnTo(3);
		await takeNews();
		await play(1);
		expect([view.page, getSeconds()]).toEqual([3, 1]);
	},
);

it.each([
	["the start", 0],
	["where the reader went", 3],
])("reads a chapter whose length only its sound knows from %s", async (_, page) => {
	const { getSeconds, play, renderer, takeNews, view } = await bindPlayer(
		{},
		{ segmentsPerPage: 1 / 8, hasKnownLength: false },
	);
	if (page > 0) {
		view.turnTo(page);
	}
	await takeNews();
	// The segment still has length 0, so time can't be matched to pages. The view must stay where
	// it is until the sound reports 80000 ms.
	renderer.callbacks.onRuntimeWaiting();
	await play(9);
	expect(view.page).toBe(page);
	renderer.callbacks.onSegmentDurationChanged(0, 80000);
	renderer.callbacks.onRuntimeReady();
	await takeNews();
	await play(1);
	// Once the length is known, the wish made before it is fulfilled: from page 3 playback begins
	// at 30 s and has reached 31 s.
	expect([view.page, getSeconds()]).toEqual([page, page * 10 + 1]);
	await play(9.5);
	expect([view.page, getSeconds()]).toEqual([page + 1, page * 10 + 10.5]);
});

it("holds the player as its behaviour says", async () => {
	// Switching synchronization off stops the view from following, but not the holding of the
	// player: one page ahead it plays on, two pages ahead it is held.
	const { play, player, takeNews } = await bindPlayer({ enabled: false });
	await takeNews();
	await play(10.5);
	expect([await takeNews(), player.isPlaying()]).toEqual([["NEXT SYNC_MEDIA_PLAYBACK"], true]);
	await play(10);
	expect([await takeNews(), player.isPlaying()]).toEqual([["AFTER_NEXT SYNC_MEDIA_PLAYBACK", "held"], false]);
	// No timer runs between this call and the check, so the release has to happen at once.
	player.setReaderViewSynchronizationWaitBehavior("DONT_WAIT");
	expect(player.isPlaying()).toBe(true);
	player.setReaderViewSynchronizationWaitBehavior("WAIT_OUTSIDE_VISIBLE");
	player.seekToApproximateTimeMs(15000);
	expect([await takeNews(), player.isPlaying()]).toEqual([["NEXT SYNC_MEDIA_SEEK", "held"], false]);
	player.bindToView(null);
	expect(player.isPlaying()).toBe(true);
});

it("leaves a page no sooner than wished, and not at all while paused", async () => {
	const { play, player, takeNews, view } = await bindPlayer({
		minimumTimeToDisplayPagesWithSyncMedia: 13000,
	});
	await takeNews();
	await play(11);
	expect(view.page).toBe(0);
	// The page has been shown for 11 of its 13 seconds. The pause lasts beyond the 13, but the
	// page may only turn after playback resumes.
	player.pause();
	await play(5);
	expect(view.page).toBe(0);
	player.play();
	await takeNews();
	expect(view.page).toBe(1);
	// Page 1 has now been shown for 12 s and narration is at 23 s, on page 2. Only the next three
	// seconds pass the minimum.
	await play(12);
	expect(view.page).toBe(1);
	await play(3);
	expect(view.page).toBe(2);
});

it("goes straight to what plays while nobody sees the page", async () => {
	const { play, takeNews, view } = await bindPlayer({ minimumTimeToDisplayPagesWithSyncMedia: 60000 });
	await takeNews();
	// A hidden page has no reader to wait for, so the minimum of 60 s no longer counts and each
	// page is gone to by its location.
	visibility.visibilityState = "hidden";
	await play(30.5);
	expect((await takeNews()).filter((item) => item.startsWith("go"))).toEqual([
		"go to 0:1",
		"go to 0:2",
		"go to 0:3",
	]);
	expect(view.page).toBe(3);
});

it("shows what comes after the narration, but only to somebody who is there", async () => {
	const { play, takeNews, view } = await bindPlayer({}, { narratedPages: 2 });
	await takeNews();
	await play(21);
	expect(view.page).toBe(1);
	await play(4);
	expect(view.page).toBe(3);
	visibility.visibilityState = "hidden";
	// One more page turns after hiding, then none for the rest of the twenty seconds.
	await play(20);
	expect(view.page).toBe(4);
});

it("leaves a reader where he goes just before a silent page would have been turned", async () => {
	const { play, view } = await bindPlayer({}, { narratedPages: 2 });
	await play(21);
	// Counts the milliseconds until a page is reached; the limit of 5000 ends the loop if it never
	// is.
	const waitForPage = async (page: number) => {
		let time = 0;
		for (; view.page < page && time < 5000; time++) {
			await vi.advanceTimersByTimeAsync(1);
		}
		return time;
	};
	// The first wait ends exactly at a page turn, so the second one measures a full stay on a
	// silent page.
	await waitForPage(2);
	const timePerPage = await waitForPage(3);
	await vi.advanceTimersByTimeAsync(timePerPage - 2);
	// Two milliseconds before the turn to page 4 is due, the reader goes back. The turn that was
	// due must lapse, and page 2 gets a stay of its own before page 3 follows.
	view.turnTo(2);
	await vi.advanceTimersByTimeAsync(1000);
	expect(view.page).toBe(2);
	await vi.advanceTimersByTimeAsync(1500);
	expect(view.page).toBe(3);
});

it("moves the reading position along, now and then", async () => {
	const { play, player, view } = await bindPlayer();
	const positions = new Set<string>();
	const setReadingPosition = vi.spyOn(view.model, "setReadingPosition");
	for (let step = 0; step < 20; step++) {
		await play(0.1);
		positions.add(view.getReadingPosition());
	}
	// Twenty steps may cause ten updates at most, yet more than five different positions must be
	// seen on the way.
	expect(setReadingPosition.mock.calls.length).toBeLessThanOrEqual(10);
	expect(positions.size).toBeGreaterThan(5);
	player.pause();
	await vi.advanceTimersByTimeAsync(10);
	expect(view.getReadingPosition()).toBe("0:0.2");
});
