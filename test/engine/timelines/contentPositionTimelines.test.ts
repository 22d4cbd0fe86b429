/*
 * Checks timelines whose positions count documents or pages: their stored form, their generated
 * names, and the way from a position to a location and back. createPublication supplies a small
 * publication in which a location is just a short text, so that expected results can be read off
 * directly. Its documents, locations and events refer to one another, and the builder's
 * createTimeline is fed from it.
 */
import { expect, it, vi } from "vitest";
import { Logger } from "../../../src/core/logging/Logger.ts";
import { Base64 } from "../../../src/core/util/Base64.ts";
import type { IContentLocation, IUnresolvedContentLocation } from "../../../src/engine/contracts/content.ts";
import type { IReaderDocument, IReaderPublication } from "../../../src/engine/contracts/publication.ts";
import type { EngineEvent } from "../../../src/engine/events/EngineEvent.ts";
import { ContentPositionTimelineUtils } from "../../../src/engine/timelines/ContentPositionTimelineUtils.ts";
import { ReaderDocumentContentPositionTimelineBuilder } from "../../../src/engine/timelines/ReaderDocumentContentPositionTimeline.ts";
import { SyncMediaTimelineUtils } from "../../../src/engine/timelines/SyncMediaTimelineUtils.ts";

const serialized = "MXxzaWd8NSw3OjAsMjplMzA9fDMwYWEwMWY2NzM3M2UwN2ViOGQxODEwMTdmMzVjNGJkNDgyYzYyNzY=";
const data = { signature: "sig", documentsLength: [5, 7], indexesInSpine: [0, 2], optionsHash: "e30=" };

it("stored timelines keep their form, and damaged ones are refused", () => {
	// The functions are taken off their class and called bare, so they must work without "this".
	const { deserialize, serialize } = ContentPositionTimelineUtils;
	expect(serialize(data)).toBe(serialized);
	expect(deserialize(serialized)).toEqual(data);
	// Changes one spot in the decoded text and encodes it again, so the result is still proper
	// Base64 and must be refused for its content.
	const change = (from: string, to: string) =>
		Base64.encode(
			new TextEncoder().encode(new TextDecoder().decode(Base64.decode(serialized)).replace(from, to)),
		);
	const damaged = [
		change("5,7", "5,8"),
		change("1|", "2|"),
		"no Base64",
		"",
		"gICA",
		serialize({ ...data, indexesInSpine: [] }),
	];
	expect(damaged.map(deserialize)).toEqual(damaged.map(() => null));
});

it("names that are not given are numbered, each kind for itself", () => {
	for (const { getOrGenerateTimelineName } of [ContentPositionTimelineUtils, SyncMediaTimelineUtils]) {
		const [first, second] = [getOrGenerateTimelineName(""), getOrGenerateTimelineName(null)];
		// Other calls may have used up numbers before, so the test only expects the second name to
		// be one higher than the first.
		const number = Number(first.split("_")[1]);
		expect(second).toBe(first.replace(/\d+$/, String(number + 1)));
		expect(getOrGenerateTimelineName("mine")).toBe("mine");
	}
});

/** Locations are written "2" for the start of a document, "2-" for all of it, "2.." for its end, "2>5.." for a range. */
function createPublication(indexesInSpine: readonly number[], layout = "PRE_PAGINATED") {
	const events: unknown[] = [];
	const readerPublication = {
		fetchUnresolvedContentLocation: async (locator: string) => {
			const location = createLocation(locator);
			return {
				...location,
				// Here isRange gives a promise, which is truthy even for a single place. Code that
				// forgets to await or resolve would take each location for a range.
				isRange: async () => location.isRange(),
				resolve: async () => location,
			} as unknown;
		},
		getReadingSystemEngine: () => ({
			getEventBus: () => ({ emitAsync: (event: EngineEvent) => events.push(event) }),
		}),
	} as unknown as IReaderPublication;
	const createDocument = (index: number) =>
		({
			fetchContentLocationForEntireDocument: async () => createLocation(`${index}-`),
			getContentLocation: () => createLocation(`${index}`),
			getIndexInSpine: () => index,
			getReaderPublication: () => readerPublication,
			getSourceContentDocument: () => ({ getLayout: () => layout }),
		}) as unknown as IReaderDocument;
	const readerDocuments = indexesInSpine.map(createDocument);
	// A document that isn't in the list is made on the spot, with the same publication. So "7"
	// names a real place that a timeline of documents 2, 5 and 9 does not hold.
	const findDocument = (index: number) =>
		readerDocuments.find((readerDocument) => readerDocument.getIndexInSpine() === index) ??
		createDocument(index);
	const createLocation = (text: string): IContentLocation => {
		// parseInt stops at the first character that is no digit, so "2-" and "2.." both give 2,
		// and "2>5-" gives 2 and 5.
		const indexes = text.split(">").map((part) => Number.parseInt(part, 10));
		return {
			collapseToEnd: () => createLocation(`${indexes[indexes.length - 1]}..`),
			collapseToStart: () => createLocation(`${indexes[0]}`),
			createRangeTo: (end: IContentLocation) => createLocation(`${text}>${end}`),
			fetchNavigationItemReferences() {},
			getLocator() {},
			getReaderDocuments: () => indexes.map(findDocument),
			isRange: () => indexes.length > 1,
			toString: () => text,
		} as unknown as IContentLocation;
	};
	return { createLocation, events, readerDocuments, readerPublication };
}

const { createTimeline } = ReaderDocumentContentPositionTimelineBuilder;

it("counts documents, and finds the neighbours of those it does not hold", async () => {
	const { createLocation, readerDocuments, readerPublication } = createPublication([2, 5, 9]);
	const timeline = await createTimeline("DOCUMENTS", readerDocuments, readerPublication);

	const positions = [-1, 0, 1.6, 2, 3, 99];
	const locations = await Promise.all(positions.map((position) => timeline.fetchContentLocation(position)));
	// Documents 2, 5 and 9 hold positions 0, 1 and 2. Positions are cut to whole numbers, those
	// below 0 give the first document, and 3 or more gives the end of the last.
	expect(locations.map(String)).toEqual(["2", "2", "5", "9", "9..", "9.."]);

	const ranges = [[0, 2], [0.4, 2.8], [0], [3], [1, 1], [1, 9], [2, 0]] as const;
	const found = await Promise.all(
		ranges.map(([start, end]) => timeline.fetchContentLocationAsRange(start, end)),
	);
	// The end is exclusive: 0 to 2 covers documents 2 and 5, hence "2>5-". Without an end a single
	// document is taken whole, and an end at or before the start leaves just the start, as with 2
	// and 0. An end beyond the timeline becomes the end of the last document.
	expect(found.map(String)).toEqual(["2>5-", "2>5-", "2-", "9..", "5", "5>9..", "9"]);

	// A place that isn't held takes the position of the next document that is: 7 lies before 9 and
	// gives 2, while 10 has nothing after it and gives 3, the end.
	for (const [place, position, start, end] of [
		["1", 0, 0, 0],
		["5", 1, 1, 2],
		["7", 2, 2, 3],
		["10", 3, 3, 3],
		["2>5", 0, 0, 2],
		["1>9", 0, 0, 3],
	] as const) {
		const unresolved = await readerPublication.fetchUnresolvedContentLocation(place);
		// Text, location and unresolved location name the same place and must give the same
		// answer.
		for (const location of [place, createLocation(place), unresolved]) {
			expect(await timeline.fetchTimelinePosition(location)).toBe(position);
			expect(await timeline.fetchTimelineRange(location)).toEqual({ start, end });
		}
		// This works because the digits 2, 5 and 9 occur in the table only as documents that are
		// held; a place such as "12" would break it.
		const holdsOne = /[259]/.test(place);
		expect(timeline.intersectsContentLocation(unresolved as IUnresolvedContentLocation)).toBe(holdsOne);
	}
});

it("asks again for the end of the publication after a failure", async () => {
	const { readerDocuments, readerPublication } = createPublication([0]);
	const timeline = await createTimeline("DOCUMENTS", readerDocuments, readerPublication);
	const [readerDocument] = readerDocuments as [IReaderDocument];
	const fetch = readerDocument.fetchContentLocationForEntireDocument;
	readerDocument.fetchContentLocationForEntireDocument = () => Promise.reject(new Error("offline"));
	await expect(timeline.fetchContentLocation(1)).rejects.toThrow("offline");
	// Only the fetch is repaired and the timeline stays the same, so it must not have kept the
	// rejected answer.
	readerDocument.fetchContentLocationForEntireDocument = fetch;
	expect(String(await timeline.fetchContentLocation(1))).toBe("0..");
});

it("refuses documents it can't count, and reports its progress until then", async () => {
	const logError = vi.spyOn(Logger, "logError").mockImplementation(() => {});
	const [own, reflowable] = [createPublication([0, 1]), createPublication([0, 1], "REFLOWABLE")];
	const [first, second] = own.readerDocuments as [IReaderDocument, IReaderDocument];
	// An empty failure is contained in any outcome, so for those rows it is the progress ending in
	// 1 that shows success. Layout is looked at only after progress 0 is reported, whereas wrong
	// lists of documents are refused before any report.
	for (const [publication, documents, unit, failure, progress] of [
		[own, own.readerDocuments, "PAGES", "", [0, 1]],
		[reflowable, reflowable.readerDocuments, "DOCUMENTS", "", [0, 1]],
		[reflowable, reflowable.readerDocuments, "PAGES", "INCOMPATIBLE_CONTENT_POSITION_TIMELINE_UNIT", [0]],
		[own, [], "PAGES", "READER_DOCUMENTS_EMPTY", []],
		[own, [second, first], "PAGES", "must follow the same order as the publication spine.", []],
		[own, [first, first], "PAGES", "must follow the same order as the publication spine.", []],
		[reflowable, [first], "PAGES", "ReaderDocument belongs to another ReaderPublication.", []],
	] as const) {
		// Several rows use the same publication, so events of the row before have to go first.
		publication.events.length = 0;
		const reported: number[] = [];
		const created = createTimeline(unit, documents, publication.readerPublication, "name", (value) => {
			reported.push(value);
			// The listener fails at each report, and still the later reports and the events must
			// come.
			throw new Error("A listener's failure stops nothing.");
		});
		expect(await created.then(() => "", String)).toContain(failure);
		expect(reported).toEqual(progress);
		expect(publication.events).toMatchObject(
			progress.map((value) => ({ done: value === 1, progress: value, timelineName: "name" })),
		);
	}
	// One logged error for each report in the table: two rows with two and one row with one.
	expect(logError).toHaveBeenCalledTimes(5);
	logError.mockRestore();
});
