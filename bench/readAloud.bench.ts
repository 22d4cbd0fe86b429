/*
 * Times how long a book's timeline for reading aloud takes to build and how soon the first
 * sentence follows a play command, and watches the heap while 2000 sentences go by. The measuring
 * functions run inside the reader's page and exchange requests and notifications with it through
 * window.devHost, in the part of the host and of its speech. openPlayer has to come first: the
 * play commands name the player with id 1, which it creates on the timeline with id 1.
 */
import { createBook, createBookOfChapters } from "./books.ts";
import type { Benchmark, Figure } from "./measure.ts";
import { closeReaders, type OpenReader, withReader } from "./openReader.ts";
import { createChapter, createNovel } from "./texts.ts";

export const close = closeReaders;

/** Opens the book with a timeline of all its text, and a player that isn't bound to the view. */
function openPlayer({ page }: OpenReader): Promise<{ longestTask: number; time: number }> {
	// The function runs in the browser, not in Node, so it reaches nothing of this module. What it
	// returns has to be serializable.
	return page.evaluate(async () => {
		const { bookHost, devHost } = window;
		const { publicationId, readerPublication } = await bookHost.open(window.book);
		// Without this wait, the work of opening the book would run into the measured time and its
		// long tasks into longestTask.
		await window.untilSettled();
		let longestTask = 0;
		new PerformanceObserver((list) => {
			longestTask = Math.max(longestTask, ...list.getEntries().map(({ duration }) => duration));
		}).observe({ type: "longtask" });
		const start = performance.now();
		await devHost.request("READER_PUBLICATION", "IReaderPublicationCreateTtsSyncMediaTimelineRequest", {
			annotationLayerId: null,
			publicationId,
			readerDocumentIndexes: readerPublication.spine.map((_, index) => index),
			syncMediaTimelineId: 1,
			ttsSynthesizerId: 1,
		});
		// The clock stops when the timeline is answered, so creating the player is not a part of
		// the time.
		const time = performance.now() - start;
		devHost.notify("READING_SYSTEM_ENGINE", "IReadingSystemEngineCreateSyncMediaPlayerNotification", {
			options: {},
			playerId: 1,
			syncMediaTimelineId: 1,
		});
		return { longestTask, time };
	});
}

/** From the host's command to the first sentence that it is to speak. */
function measureFirstSentence({ page }: OpenReader): Promise<number> {
	return page.evaluate(async () => {
		const { devHost } = window;
		const start = performance.now();
		// Listens before the command goes out, so that even an immediate utterance is caught.
		// Further utterances call resolve again, which has no effect on a settled promise.
		const isSent = new Promise<void>((resolve) => {
			devHost.listen(({ type }) => type === "ITtsAddUtteranceNotification" && resolve());
		});
		devHost.notify("SYNC_MEDIA_TIMELINE", "ISyncMediaPlayNotification", {
			pausedStateCounter: 1,
			playerId: 1,
		});
		await isSent;
		return performance.now() - start;
	});
}

/** Plays until the host has spoken so many sentences, each one in no time. */
function playSentences({ page }: OpenReader, count: number): Promise<void> {
	return page.evaluate(
		(sentences) =>
			new Promise((resolve) => {
				const { devHost } = window;
				let spoken = 0;
				devHost.listen(({ type, utteranceData }) => {
					if (type === "ITtsAddUtteranceNotification") {
						const utteranceId = (utteranceData as { id: number }).id;
						// Reporting the end at once, under the id of the utterance just received,
						// stands in for speech that takes no time.
						devHost.notify("TTS", "ITtsOnUtteranceEndNotification", { ttsSynthesizerId: 1, utteranceId });
						spoken++;
						// The count has to be at least 1: spoken is raised before it is compared,
						// so 0 would never be met and the promise would stay open.
						if (spoken === sentences) {
							resolve();
						}
					}
				});
				devHost.notify("SYNC_MEDIA_TIMELINE", "ISyncMediaPlayNotification", {
					pausedStateCounter: 1,
					playerId: 1,
				});
			}),
		count,
	);
}

async function measureHeap(reader: OpenReader): Promise<Figure[]> {
	await openPlayer(reader);
	// The metric is in bytes, so 5,000,000 gives 5 MB. A missing one counts as 0.
	const readHeap = async () => ((await reader.readMetrics()).JSHeapUsedSize ?? 0) / 1e6;
	// Read after the timeline exists, so that the growth below holds what playing adds and not the
	// timeline itself.
	const heap = await readHeap();
	await playSentences(reader, 2000);
	return [
		{ of: "heap with its timeline", value: heap, unit: "MB" },
		{ of: "growth in 2000 sentences", value: (await readHeap()) - heap, unit: "MB", limit: 5 },
	];
}

export const benchmarks: Benchmark[] = [
	{
		name: "Reading aloud: a chapter of 1 MB",
		run: () =>
			withReader(
				createBook({ chapters: [createNovel(1_000_000).text, createChapter(5000)] }),
				async (reader) => {
					// Awaited before the figures are put together, since measureFirstSentence
					// plays the player that this creates.
					const { longestTask, time } = await openPlayer(reader);
					return [
						{ of: "its timeline", value: time, unit: "ms" },
						{ of: "its timeline, longest task", value: longestTask, unit: "ms" },
						{
							of: "from play to the first sentence",
							value: await measureFirstSentence(reader),
							unit: "ms",
							limit: 100,
						},
					];
				},
			),
	},
	{
		name: "Reading aloud: a novel of 40 chapters",
		run: () => withReader(createBookOfChapters(40, 30_000), measureHeap),
	},
];
