/// <reference types="vite/client" />
import { describe, expect, it } from "vitest";
import { EpubOcfResourceProvider } from "../../../src/containers/epub/EpubOcfResourceProvider.ts";
import type { IContentBlockTree } from "../../../src/engine/contracts/content.ts";
import { TextEditSourceMap } from "../../../src/engine/support/TextEditMap.ts";
import type { TtsSyncMediaSegment } from "../../../src/engine/syncmedia/tts/TtsSyncMediaSegment.ts";
import { SyncMediaTimelinePosition } from "../../../src/engine/timelines/SyncMediaTimelinePosition.ts";
import { RecordingSource } from "../../containers/zip/RecordingSource.ts";
import { loadPublication } from "./openBook.ts";

/**
 * Maps each path to the address of the file. Without the sample books the map is empty, and the
 * tests are skipped.
 */
const books = import.meta.glob<string>(
	"../../../samples/books/{childrens-literature,georgia-cfi,kusamakura-preview}.epub",
	{ query: "?url", import: "default", eager: true },
);

async function openTimeline(url: string) {
	const bytes = new Uint8Array(await (await fetch(url)).arrayBuffer());
	const container = await EpubOcfResourceProvider.createFromRandomAccessDataSource(
		new RecordingSource(bytes),
	);
	const publication = container.getDefaultPublication();
	if (!publication) {
		throw new Error("no publication");
	}
	const { readerPublication } = await loadPublication(publication);
	// The timeline covers the whole spine, so its segment indexes run on from one document to the
	// next.
	const timeline = await readerPublication.createTtsSyncMediaTimeline(readerPublication.getSpine());
	return { readerPublication, timeline };
}

/** What can't be found again in the text of its block. */
function findStrayCharacters({ ref }: TtsSyncMediaSegment, tree: IContentBlockTree | undefined): string[] {
	// Only the first source of a sentence is looked at.
	const [{ contentBlockId, srcMap, startOffset }] = ref.sources;
	const block = tree?.getContentBlockById(contentBlockId);
	const text = block?.getTextContent() ?? "";
	const sourceMap = TextEditSourceMap.parse(srcMap);
	// Each character is mapped to its place in the block: with a start at 10, a character that
	// maps to 5 is looked for at 15. White space in the block counts as a plain space. If the
	// block isn't found, its text is empty and each character is stray.
	return block?.getBlockClass() === "MEDIA"
		? []
		: ref.text.value
				.split("")
				.filter(
					(character, index) =>
						text.charAt(startOffset + sourceMap.mapToSource(index)).replace(/\s/, " ") !== character,
				);
}

describe.skipIf(Object.keys(books).length === 0)("The sentences of a real book", () => {
	it.each(Object.entries(books))(
		"are found again by their places: %s",
		async (_, url) => {
			const { readerPublication, timeline } = await openTimeline(url);
			const segments = timeline.getSegments();
			for (const readerDocument of readerPublication.getSpine()) {
				const tree = await readerDocument.fetchContentBlockTree();
				// The index must be the one in the whole timeline, as it is compared with
				// getSegmentIndex below, so segments of other documents are passed over and not
				// filtered out beforehand.
				for (const [index, segment] of segments.entries()) {
					if (segment.getReaderDocumentIndexInSpine() !== readerDocument.getIndexInSpine()) {
						continue;
					}
					expect(findStrayCharacters(segment, tree)).toEqual([]);
					// The way from position to location and back must lead to the same sentence
					// from its start and from its middle.
					for (const offsetMs of [0, segment.getApproximateDurationMs() / 2]) {
						const position = new SyncMediaTimelinePosition(timeline, index, offsetMs);
						const location = await timeline.fetchContentLocation(position);
						const found = await timeline.fetchTimelinePosition(location);
						// The text is the same on both sides and is there only so that a failure
						// shows the sentence.
						expect([found.getSegmentIndex(), segment.ref.text.value]).toEqual([
							index,
							segment.ref.text.value,
						]);
					}
				}
			}
		},
		120_000,
	);
});
