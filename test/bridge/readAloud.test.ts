/*
 * Checks how reading aloud is shared with the host, with a recording bridge in the app's place.
 * The first part drives a synthesizer proxy: calls on it become notifications to the host, and the
 * host's notifications become callbacks on the context given to init. The second part asks the
 * publication channel for timelines of two small books and follows who owns what: a timeline
 * belongs to a book, and a synthesizer must last exactly as long as some timeline, finished or
 * still being made, speaks with it.
 */
import { describe, expect, it, vi } from "vitest";
import { ContentPositionTimelineChannel } from "../../src/bridge/ContentPositionTimelineChannel.ts";
import type { BridgePayload } from "../../src/bridge/envelopes.ts";
import { ReaderPublicationChannel } from "../../src/bridge/ReaderPublicationChannel.ts";
import { SyncMediaChannel } from "../../src/bridge/SyncMediaChannel.ts";
import { TtsSynthesizerChannel } from "../../src/bridge/TtsSynthesizerChannel.ts";
import type { IReaderViewAnnotationLayer } from "../../src/engine/contracts/annotations.ts";
import type { IReaderPublication } from "../../src/engine/contracts/publication.ts";
import type { ITtsSynthesizerContext } from "../../src/engine/syncmedia/tts/ITtsSynthesizer.ts";
import { TtsSyncMediaTimelineBuilder } from "../../src/engine/syncmedia/tts/TtsSyncMediaTimelineBuilder.ts";
import type { ReaderView } from "../../src/engine/view/ReaderView.ts";
import { createSpokenBook } from "../engine/syncmedia/tts/spokenBook.ts";
import { RecordingBridge } from "./RecordingBridge.ts";

describe("The host's synthesizer", () => {
	const text = { dir: "LTR", lang: "en", value: "One two." };

	function open() {
		const bridge = RecordingBridge.install();
		const channel = new TtsSynthesizerChannel();
		const reports: unknown[][] = [];
		const report =
			(name: string) =>
			(...values: unknown[]) =>
				void reports.push([name, ...values]);
		const context = {
			onUtteranceBoundary: report("boundary"),
			onUtteranceEnd: report("end"),
			onUtteranceError: report("error"),
			onUtterancePaused: report("paused"),
		} as unknown as ITtsSynthesizerContext;
		const hear = (event: string, fields: object = {}, ttsSynthesizerId = 3) =>
			channel.handleIncomingNotification({
				type: `ITtsOnUtterance${event}Notification`,
				ttsSynthesizerId,
				utteranceId: 7,
				...fields,
			});
		return { channel, context, hear, reports, takeSent: () => bridge.sent.splice(0).map(({ data }) => data) };
	}

	it("is told everything in order", () => {
		const { channel, takeSent } = open();
		const synthesizer = channel.createTtsSynthesizerProxy(3);
		const utterance = { charOffset: 4, id: 7, segmentIndex: 1, text };
		synthesizer.addUtterance(utterance);
		synthesizer.setPlaybackRate(2);
		synthesizer.setVolume(0.5);
		synthesizer.setMuted(true);
		synthesizer.play();
		synthesizer.destroy();
		// The synthesizer has been destroyed by now, and its proxy is dropped twice more. The host
		// must still hear of a single end, so repeated calls have to be harmless.
		channel.destroyTtsSynthesizerProxy(3);
		channel.destroyTtsSynthesizerProxy(3);
		const ttsSynthesizerId = 3;
		expect(takeSent()).toEqual([
			{ type: "ITtsAddUtteranceNotification", ttsSynthesizerId, utteranceData: utterance },
			{ type: "ITtsSetPlaybackRateNotification", ttsSynthesizerId, playbackRate: 2 },
			{ type: "ITtsSetVolumeNotification", ttsSynthesizerId, volume: 0.5 },
			{ type: "ITtsSetMutedNotification", ttsSynthesizerId, muted: true },
			{ type: "ITtsPlayNotification", ttsSynthesizerId },
			{ type: "ITtsDestroyNotification", ttsSynthesizerId },
		]);
	});

	it("is heard while somebody reads aloud", async () => {
		const { channel, context, hear, reports, takeSent } = open();
		const synthesizer = channel.createTtsSynthesizerProxy(3);
		// Nobody has called init yet, so this event has no listener and must vanish without an
		// error. It is missing from the reports below.
		hear("End");
		synthesizer.init(context);
		hear("Boundary", { length: null, startOffset: 4 });
		hear("Boundary", { length: 3, startOffset: 0 });
		hear("End");
		hear("Error", { error: "no voice" });
		// The player before, which ends late.
		const former = { ...context };
		// A copy has the same callbacks but is another object, and the proxy tells its users apart
		// by identity. When context takes over, the host is told to clear and pause; from then on
		// pause and destroy calls made in the name of former must send nothing.
		synthesizer.init(former);
		takeSent();
		synthesizer.init(context);
		expect(takeSent()).toEqual([{ type: "ITtsClearAndPauseNotification", ttsSynthesizerId: 3 }]);
		synthesizer.pause(former);
		synthesizer.destroy(former);
		expect(takeSent()).toEqual([]);
		hear("Paused");
		// No proxy has the id 4, so the event is dropped and doesn't reach the listener of 3.
		hear("End", {}, 4);
		synthesizer.destroy();
		hear("End");
		expect(reports).toEqual([
			["boundary", 7, 4, null],
			["boundary", 7, 0, 3],
			["end", 7],
			["error", 7, "no voice"],
			["paused", 7],
		]);
		await expect(channel.handleIncomingRequest()).rejects.toBe(
			"Unexpected call to TtsSynthesizerChannel.handleIncomingRequest",
		);
	});
});

describe("A read-aloud timeline of the host", () => {
	const layer = {} as IReaderViewAnnotationLayer;

	function open() {
		const bridge = RecordingBridge.install();
		const { publication } = createSpokenBook([["One."], ["Two."]]);
		const { publication: nextBook } = createSpokenBook([["One."], ["Two."]]);
		// Wraps the real builder, so timelines are truly made while the options of each call can
		// be inspected. Both books share the spy, and its calls therefore stand in the order of
		// the requests, whichever book they were for.
		const create = vi.fn(TtsSyncMediaTimelineBuilder.createTimeline);
		publication.createTtsSyncMediaTimeline = create as never;
		nextBook.createTtsSyncMediaTimeline = create as never;
		const syncMediaChannel = new SyncMediaChannel();
		const channel = new ReaderPublicationChannel(
			{} as ReaderView,
			new Map<number, IReaderPublication>([
				[5, publication],
				[6, nextBook],
			]),
			syncMediaChannel,
			new ContentPositionTimelineChannel(),
			new TtsSynthesizerChannel(),
			{ getAnnotationLayer: () => layer },
		);
		const request = (fields: object = {}) =>
			channel.handleIncomingRequest({
				type: "IReaderPublicationCreateTtsSyncMediaTimelineRequest",
				annotationLayerId: null,
				contentTransformationOptions: {},
				publicationId: 5,
				readerDocumentIndexes: [1],
				syncMediaTimelineId: 9,
				ttsRendererOptions: null,
				ttsSynthesizerId: 3,
				...fields,
			});
		// Empties the record as it reads it: each call returns just what was sent since the call
		// before. Several tests call it merely to discard the messages of their preparation.
		const takeSent = () => bridge.sent.splice(0).map(({ data }) => data as BridgePayload);
		return { channel, create, request, syncMediaChannel, takeSent };
	}

	it("is made with progress reports, and with the layer that the host names", async () => {
		const { create, request, syncMediaChannel, takeSent } = open();
		expect(await request()).toMatchObject({
			type: "IReaderPublicationCreateTtsSyncMediaTimelineResponse",
			syncMediaTimelineData: { segments: [{ readerDocumentIndexInSpine: 1 }] },
		});
		// One document was asked for, so there are two reports, 0 at the start and 1 when it is
		// done.
		expect(takeSent()).toEqual(
			[0, 1].map((progress) => ({
				type: "IReaderPublicationSyncMediaTimelineCreateProgressNotification",
				progress,
				syncMediaTimelineId: 9,
			})),
		);
		expect(syncMediaChannel.getTimeline(9).getSegments()).toHaveLength(1);
		await request({ annotationLayerId: 2 });
		expect(create.mock.calls.map(([, options]) => options?.defaultTtsHighlightLayer)).toEqual([null, layer]);
		// The upper bound is exclusive: with two documents 0 and 1 are valid, and 2 is refused.
		// One bad index fails the whole request, although the 0 before it is fine.
		await expect(request({ readerDocumentIndexes: [0, 2] })).rejects.toThrow(
			"Expected index between 0 and 2. Got: 2",
		);
	});

	it("ends with its synthesizer, when the host says so or closes the book", async () => {
		const { channel, request, syncMediaChannel, takeSent } = open();
		await request();
		await request({ syncMediaTimelineId: 10, ttsSynthesizerId: 4 });
		takeSent();
		const destroy = () =>
			channel.handleIncomingNotification({
				type: "IReaderPublicationDestroySyncMediaTimelineNotification",
				syncMediaTimelineId: 9,
			});
		// The second call finds no timeline 9 any more. It must neither throw nor end the
		// synthesizer again.
		destroy();
		destroy();
		expect(takeSent()).toEqual([{ type: "ITtsDestroyNotification", ttsSynthesizerId: 3 }]);
		channel.handleReaderPublicationUnloaded(5);
		expect(takeSent()).toEqual([{ type: "ITtsDestroyNotification", ttsSynthesizerId: 4 }]);
		for (const timelineId of [9, 10]) {
			expect(() => syncMediaChannel.getTimeline(timelineId)).toThrow("INVALID_SYNC_MEDIA_TIMELINE_ID");
		}
	});

	it("leaves its synthesizer to others that speak with it", async () => {
		const { channel, create, request, takeSent } = open();
		await request();
		// Not awaited on purpose: the first book closes while the second one's timeline is still
		// being made. That pending request must already count as a user of synthesizer 3, or
		// closing book 5 would end the voice that the new timeline is about to use.
		const next = request({ publicationId: 6, syncMediaTimelineId: 10 });
		channel.handleReaderPublicationUnloaded(5);
		await next;
		const [first, second] = create.mock.calls.map(([, options]) => options?.defaultTtsSynthesizer);
		expect(second).toBe(first);
		expect(takeSent()).not.toContainEqual({ type: "ITtsDestroyNotification", ttsSynthesizerId: 3 });
		channel.handleReaderPublicationUnloaded(6);
		expect(takeSent()).toEqual([{ type: "ITtsDestroyNotification", ttsSynthesizerId: 3 }]);
	});

	it("keeps no synthesizer for a timeline of its book that nobody will get", async () => {
		const { channel, request, takeSent } = open();
		await request();
		// Here the pending request is for the very book that closes. It is aborted, so it must
		// give up its hold on synthesizer 3 too; otherwise no timeline would be left to end it.
		const next = request({ syncMediaTimelineId: 10 });
		channel.handleReaderPublicationUnloaded(5);
		await expect(next).rejects.toMatchObject({ errorType: "ABORTED" });
		expect(takeSent()).toContainEqual({ type: "ITtsDestroyNotification", ttsSynthesizerId: 3 });
	});

	it("ends the synthesizer of the one that had its id before", async () => {
		const { request, takeSent } = open();
		// Takes the messages as it looks, so the second check sees only what the third request
		// caused. Replacing timeline 9 by one with the same synthesizer must keep that alive; only
		// the change from 3 to 4 ends it.
		const wasEnded = () =>
			takeSent().some(
				({ type, ttsSynthesizerId }) => type === "ITtsDestroyNotification" && ttsSynthesizerId === 3,
			);
		await request();
		await request();
		expect(wasEnded()).toBe(false);
		await request({ ttsSynthesizerId: 4 });
		expect(wasEnded()).toBe(true);
	});

	it("outlives the book that had its id before", async () => {
		const { channel, request, syncMediaChannel, takeSent } = open();
		await request();
		// Timeline 9 now belongs to book 6 and speaks with synthesizer 4. Closing book 5 must go
		// by the present owner, not by who first used the id, and so leaves both alone.
		await request({ publicationId: 6, ttsSynthesizerId: 4 });
		takeSent();
		channel.handleReaderPublicationUnloaded(5);
		expect(takeSent()).toEqual([]);
		expect(syncMediaChannel.getTimeline(9)).toBeDefined();
	});
});
