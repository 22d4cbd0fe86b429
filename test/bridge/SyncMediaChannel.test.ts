/*
 * Acts as the host towards a channel that finds players and timelines by number. Each test starts
 * with one fake book, its timeline under id 5 and a player for it under id 7, run by a real
 * engine. Notifications steer a player and give nothing back, requests ask a timeline and return a
 * promise, and what the channel tells the host by itself is taken from the recording bridge.
 */
import { beforeEach, expect, it, vi } from "vitest";
import type { BridgePayload } from "../../src/bridge/envelopes.ts";
import { SyncMediaChannel } from "../../src/bridge/SyncMediaChannel.ts";
import { Logger } from "../../src/core/logging/Logger.ts";
import { ReadingSystemEngine } from "../../src/engine/ReadingSystemEngine.ts";
import { FakeContentLocation } from "../support/FakeContentLocation.ts";
import { FakeReaderPublication } from "../support/FakeReaderPublication.ts";
import { FakeSyncMediaRenderer } from "../support/FakeSyncMediaRenderer.ts";
import { FakeSyncMediaTimeline } from "../support/FakeSyncMediaTimeline.ts";
import { RecordingBridge } from "./RecordingBridge.ts";

let bridge: RecordingBridge;
let channel: SyncMediaChannel;
let engine: ReadingSystemEngine;
let timeline: FakeSyncMediaTimeline;
let publication: FakeReaderPublication;

beforeEach(() => {
	bridge = RecordingBridge.install();
	channel = new SyncMediaChannel();
	engine = new ReadingSystemEngine();
	publication = new FakeReaderPublication([2], { engine });
	timeline = new FakeSyncMediaTimeline(publication, { renderers: [new FakeSyncMediaRenderer()] });
	channel.addTimeline(timeline, 5);
	channel.addSyncMediaPlayer(engine.createSyncMediaPlayer(timeline), 7);
});

/**
 * The given fields are spread last, so a test can aim at another player by passing its own
 * `playerId`.
 */
const notify = (type: string, fields: object = {}) =>
	channel.handleIncomingNotification({ type: `ISyncMedia${type}Notification`, playerId: 7, ...fields });

/** What the host was told since the last call. */
async function takeMessages(): Promise<BridgePayload[]> {
	// A turn of the timer queue lets messages that are put off go out before the record is read
	// and emptied.
	await new Promise((resolve) => setTimeout(resolve));
	return bridge.sent.splice(0).map(({ data }) => data as BridgePayload);
}

it("names the host's last play or pause in all that follow", async () => {
	const player = channel.getSyncMediaPlayer(7);
	const counters: unknown[] = [];
	// Before the host has sent a counter it is 0. The pause with 3 is named at once and again by
	// the play that follows, which the host did not ask for. The pause for the unknown player 8 is
	// ignored, so no message comes and 4 never shows up; the last pause brings 5.
	for (const act of [
		() => player.play(),
		() => notify("Pause", { pausedStateCounter: 3 }),
		() => player.play(),
		() => notify("Pause", { pausedStateCounter: 4, playerId: 8 }),
		() => notify("Pause", { pausedStateCounter: 5 }),
	]) {
		act();
		counters.push(
			(await takeMessages()).find((message) => "pausedStateCounter" in message)?.pausedStateCounter,
		);
	}
	expect(counters).toEqual([0, 3, 3, undefined, 5]);
});

it("drives the player it is told, and no other", async () => {
	const player = channel.getSyncMediaPlayer(7);
	// Segment 2 starts at 5,000 ms in this timeline, so 300 ms into it is 5,300 ms overall.
	notify("SeekToTimelinePosition", { timelinePositionData: { segmentIndex: 2, offsetWithinSegmentMs: 300 } });
	// A rate of 9 is beyond what the player takes, and is held to 5.
	notify("SetPlaybackRate", { playbackRate: 9 });
	notify("SetMuted", { muted: true });
	expect([player.getApproximateElapsedTimeMs(), player.getPlaybackRate(), player.isMuted()]).toEqual([
		5300,
		5,
		true,
	]);
	const [moved] = await takeMessages();
	expect(moved).toMatchObject({
		event: { approximateElapsedTimeMs: 5300, syncMediaTimelinePosition: { segmentIndex: 2 } },
		playerId: 7,
		type: "ISyncMediaTimelinePositionChangedNotification",
	});
	const setOptions = vi.spyOn(player, "setManagedReaderViewSynchronizationOptions");
	// The host's null means that view and player should not follow each other, which the player
	// has to be told as `enabled: false`.
	notify("SetManagedReaderViewSynchronizationOptions", { options: null });
	expect(setOptions).toHaveBeenCalledWith({ enabled: false });

	// Unlike a pause, which is ignored for an unknown player, a change of volume throws.
	expect(() => notify("SetVolume", { playerId: 8, volume: 1 })).toThrow("No SyncMediaPlayer with id 8");
	engine.destroySyncMediaPlayer(player);
	// The engine destroys the player first and the channel then forgets its id, so later
	// notifications for 7 fail. The host is told nothing of this.
	channel.removeDestroyedSyncMediaPlayer(player, 7);
	expect(() => notify("SeekToNextSegment")).toThrow("INVALID_SYNC_MEDIA_PLAYER_ID");
	expect(await takeMessages()).toEqual([]);
});

it("finds places for the host, and brings player and view there", async () => {
	const ask = (type: string, fields: object, timelineId = 5) =>
		channel.handleIncomingRequest({ type: `ISyncMedia${type}Request`, timelineId, ...fields });
	const [document] = publication.documents;
	const location = document && FakeContentLocation.create(document, 0.5, 1.25);
	const position = (segmentIndex: number) => ({ offsetWithinSegmentMs: 0, segmentIndex });
	// The location from 0.5 to 1.25 covers the segments from 2 up to the start of 5, and its
	// single position is the start of that range. Segment 99 still gives a locator, the one at 2,
	// instead of a failure.
	expect([
		await ask("FetchTimelineRange", { locator: location }),
		await ask("FetchTimelinePosition", { locator: location }),
		await ask("FetchLocator", { timelinePositionData: { offsetWithinSegmentMs: 7, segmentIndex: 99 } }),
	]).toEqual([
		{
			type: "ISyncMediaFetchTimelineRangeResponse",
			timelineRangeData: { end: position(5), start: position(2) },
		},
		{ type: "ISyncMediaFetchTimelinePositionResponse", timelinePositionData: position(2) },
		{
			type: "ISyncMediaFetchLocatorResponse",
			locator: document && FakeContentLocation.create(document, 2).toJSON(),
		},
	]);
	await expect(ask("FetchLocator", {}, 6)).rejects.toThrow("No SyncMediaTimeline with id 6");

	const attempt = vi.spyOn(channel.getSyncMediaPlayer(7), "attemptReaderViewSynchronization");
	const logError = vi.spyOn(Logger, "logError").mockImplementation(() => {});
	// This locator is not in the book, so the attempt ends in one logged error and never reaches
	// the player; the next one, by timeline position, does.
	notify("AttemptReaderViewSynchronization", {
		method: "READER_VIEW_GOTO",
		locator: "https://elsewhere.test/",
	});
	notify("AttemptReaderViewSynchronization", { method: "SYNC_MEDIA_SEEK", timelinePosition: position(1) });
	// Both attempts finish later than the notifying call, so they are given a turn before the
	// calls are counted.
	await takeMessages();
	// `String` joins the arguments of a call by commas; the comma at the end stands for a third
	// argument that was left empty.
	expect(attempt.mock.calls.map(String)).toEqual([`SYNC_MEDIA_SEEK,${timeline.at(1)},`]);
	expect(logError).toHaveBeenCalledOnce();
	logError.mockRestore();
});

it("ends the players and the requests of a book that is closed, and no others", async () => {
	const former = channel.getSyncMediaPlayer(7);
	former.play();
	const player = engine.createSyncMediaPlayer(timeline);
	// Takes over id 7 while the former player is still playing. The former one can no longer be
	// reached by id, yet closing the book must pause it as well.
	channel.addSyncMediaPlayer(player, 7);
	// This lookup never settles, so only the closing of the book can end the request.
	vi.spyOn(timeline, "fetchTimelinePosition").mockReturnValue(new Promise(() => {}));
	const answer = channel.handleIncomingRequest({
		type: "ISyncMediaFetchTimelinePositionRequest",
		timelineId: 5,
	});
	// The expectation is attached before the book is closed, so that the rejection already has a
	// handler when it comes.
	const failure = expect(answer).rejects.toMatchObject({ errorType: "ABORTED" });
	notify("Play", { pausedStateCounter: 2 });
	// Another book of the same engine is closed, and both players must play on.
	channel.handlePublicationUnloaded(new FakeReaderPublication([2], { engine }));
	expect([player.isPaused(), former.isPaused()]).toEqual([false, false]);
	await takeMessages();
	channel.handlePublicationUnloaded(publication);
	await failure;
	// The host may not have heard of it yet.
	notify("Play", { pausedStateCounter: 3 });
	// Late notifications for the closed book must neither throw nor start the player again, and
	// closing it a second time must change nothing.
	notify("SeekToNextSegment");
	channel.handlePublicationUnloaded(publication);
	expect([player.isPaused(), former.isPaused()]).toEqual([true, true]);
	// One message only, from the player that now holds id 7. It names counter 2, the host's last
	// play before the closing; the late 3 is not taken up.
	expect(await takeMessages()).toEqual([
		{ type: "ISyncMediaPausedEventNotification", pausedStateCounter: 2, playerId: 7 },
	]);
});
