/*
 * Checks that scripted documents can't swamp the reader with resource requests, errors, reports or
 * rectangles. Time is faked throughout, so the tests move the clock themselves to let promises and
 * timers proceed. Logging is silenced by one shared spy, whose calls are counted afresh in each
 * test.
 */
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { IoError } from "../../../../src/core/io/IoError.ts";
import { Logger } from "../../../../src/core/logging/Logger.ts";
import { URL } from "../../../../src/core/url/URL.ts";
import type { IProcessedDocument } from "../../../../src/epub/documents/preparation/IProcessedDocument.ts";
import { readContentRects } from "../../../../src/epub/documents/scripted/geometryAnswers.ts";
import { IFrameMessageType as Type } from "../../../../src/epub/documents/scripted/iframeMessages.ts";
import { PacedReport } from "../../../../src/epub/documents/scripted/PacedReport.ts";
import { ScriptedDocumentResources } from "../../../../src/epub/documents/scripted/ScriptedDocumentResources.ts";

const logError = vi.spyOn(Logger, "logError").mockImplementation(() => {});
beforeEach(() => {
	vi.useFakeTimers();
	logError.mockClear();
});
afterEach(() => {
	vi.useRealTimers();
});

/**
 * The fake provider accepts book.test alone and refuses all metadata, while each test supplies its
 * own fetchText. One document serves both as the owner and as the result of the callback.
 */
function createResources(fetchText: (url: URL) => Promise<unknown>) {
	const provider = {
		acceptsUrl: (url: URL) => url.hostname === "book.test",
		fetchMetadata: () => Promise.reject(new IoError("RESOURCE_NOT_FOUND", "metadata")),
	};
	const document = {
		getContentUrl: () => new URL("https://book.test/a.xhtml"),
		getPublicationResources: () => ({ getResourceProvider: () => provider }),
		getResourceCacheClient: () => ({ fetchText }),
	} as unknown as IProcessedDocument;
	return new ScriptedDocumentResources(document, () => document);
}

it("of a flood of requests a few are under way, and those too many are refused", async () => {
	const answers: ((value: unknown) => void)[] = [];
	const resources = createResources(() => new Promise((resolve) => answers.push(resolve)));
	// Both outcomes become plain strings at once, so a refusal never turns into an unhandled
	// rejection while the test waits for other requests.
	const requests = Array.from({ length: 1500 }, (_, i) =>
		resources.handleRequest({ type: Type.FETCH_RESOURCE_TEXT, src: `${i}.txt` }).then(
			() => "answered",
			({ errorType }) => errorType,
		),
	);
	await vi.advanceTimersByTimeAsync(0);
	expect(answers.length).toBe(4);
	// Refused while the first four are still unanswered, so a request over the limit needn't wait
	// for the queue to drain.
	expect(await requests[1400]).toBe("ABORTED");
	// Each answer makes room for further fetches, which push new resolvers into answers. Advancing
	// by 0 ms lets them start before the loop looks at the length again. In the end 1000 of the
	// 1500 are answered.
	while (answers.length > 0) {
		answers.pop()?.({ data: "text" });
		await vi.advanceTimersByTimeAsync(0);
	}
	expect((await Promise.all(requests)).filter((answer) => answer === "answered").length).toBe(1000);
	expect(logError).not.toHaveBeenCalled();
});

it("what the book lacks is looked for once, and logged once", async () => {
	const missing = new IoError("RESOURCE_NOT_FOUND", "b.txt");
	const fetchText = vi.fn().mockRejectedValue(missing);
	const resources = createResources(fetchText);
	const ask = (type: number, src: string) => resources.handleRequest({ type, src }).catch(String);
	// The later rounds must get the same errors without another fetch or log entry. The two
	// entries logged come from the foreign host and from the metadata.
	for (let time = 0; time < 3; time++) {
		expect(await ask(Type.FETCH_RESOURCE_TEXT, "b.txt")).toBe(String(missing));
		expect(await ask(Type.FETCH_RESOURCE_TEXT, "https://other.test/")).toContain("RESOURCE_NOT_FOUND");
		expect(await ask(Type.FETCH_RESOURCE_METADATA, "b.txt")).toContain("RESOURCE_NOT_FOUND");
	}
	expect(fetchText).toHaveBeenCalledOnce();
	// The cache, which is a fake here, logs its own.
	expect(logError).toHaveBeenCalledTimes(2);
});

it("reports rest for some times as long as they took, and then tell the latest", () => {
	const told: string[] = [];
	// Each telling takes 100 ms by the fake clock, so a rest of 400 ms follows. "a" is told at
	// once, "b" gives way to "c", and "c" comes at 400 ms, not at 399.
	const report = new PacedReport((text: string) => {
		told.push(text);
		vi.setSystemTime(Date.now() + 100);
		vi.advanceTimersByTime(0);
	}, 16);
	const clock = vi.spyOn(performance, "now").mockImplementation(() => Date.now());
	for (const text of ["a", "b", "c"]) {
		report.tell(text);
	}
	vi.advanceTimersByTime(399);
	expect(told).toEqual(["a"]);
	vi.advanceTimersByTime(1);
	expect(told).toEqual(["a", "c"]);
	report.tell("d");
	// Telling at once also drops the waiting "d", which would otherwise turn up in the next 1000
	// ms.
	report.tellAtOnce("end");
	vi.advanceTimersByTime(1000);
	expect(told).toEqual(["a", "c", "end"]);
	// The rest is over by now, so "e" goes out directly, while "f" still waits when destroy
	// discards it.
	report.tell("e");
	report.tell("f");
	report.destroy();
	vi.advanceTimersByTime(1000);
	expect(told).toEqual(["a", "c", "end", "e"]);
	clock.mockRestore();
});

it("rectangles are taken up to a number, and their locations made when they are read", () => {
	const item = { startContainerPath: [0], startOffset: 0, endContainerPath: [0], endOffset: 1, rect: {} };
	const createLocation = vi.fn(() => ({}) as never);
	const rects = readContentRects({ rects: Array(30_000).fill(item) }, createLocation);
	expect(rects.length).toBe(20_000);
	expect(createLocation).not.toHaveBeenCalled();
	// The moved rectangle shares its location with the one it came from, so reading both makes a
	// single location.
	const moved = rects[0]?.moveTo({ x: 1, y: 2, width: 3, height: 4 });
	expect(moved?.contentLocation).toBe(rects[0]?.contentLocation);
	expect(createLocation).toHaveBeenCalledOnce();
});
