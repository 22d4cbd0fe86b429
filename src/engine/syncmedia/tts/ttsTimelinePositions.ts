/*
 * Translates between places in the publication and positions in a speech timeline. A location is
 * searched for among the segments, first by document and then by block and character, and the
 * characters before it are turned into time. The way back turns time into a character of the
 * spoken text and looks up the block it came from. Both ways use the same estimated speed, so a
 * position stands for a character and not for the moment a voice says it.
 */
import { binarySearch } from "../../../core/collections/binarySearch.ts";
import { ContentBlockTargetFetchMode } from "../../../core/readingsystem/contentBlockEnumerations.ts";
import type { IContentBlockTarget, IContentLocation } from "../../contracts/content.ts";
import { EngineError, EngineErrorType } from "../../EngineError.ts";
import { TextEditSourceMap } from "../../support/TextEditMap.ts";
import { SyncMediaTimelinePosition } from "../../timelines/SyncMediaTimelinePosition.ts";
import { getCharIndexAt, msPerCharacter } from "./speechTiming.ts";
import { findSpokenPoint, type TtsSyncMediaSegment } from "./TtsSyncMediaSegment.ts";
import type { TtsSyncMediaTimeline } from "./TtsSyncMediaTimeline.ts";
import { fetchTimelineContentBlocks } from "./timelineContentBlocks.ts";

/** What is spoken at the start of the location, or next after it. */
export async function fetchPositionOfLocation(
	location: IContentLocation,
	timeline: TtsSyncMediaTimeline,
): Promise<SyncMediaTimelinePosition> {
	const [readerDocument] = location.getReaderDocuments();
	if (!readerDocument || readerDocument.getReaderPublication() !== timeline.getReaderPublication()) {
		throw new EngineError(
			EngineErrorType.INVALID_SYNC_MEDIA_TIMELINE_POSITION,
			"The location does not target this publication",
		);
	}
	const segments = timeline.getSegments();
	const indexInSpine = readerDocument.getIndexInSpine();
	const firstOfDocument = findFirstSegment(
		segments,
		(segment) => segment.getReaderDocumentIndexInSpine() >= indexInSpine,
	);
	if (segments[firstOfDocument]?.getReaderDocumentIndexInSpine() !== indexInSpine) {
		// Nothing is spoken in this document, so the next one that has segments is taken from its
		// beginning. If none follows, the index is the number of segments, which is the end of the
		// timeline.
		return new SyncMediaTimelinePosition(timeline, firstOfDocument, 0);
	}
	const start = location.isRange() ? location.collapseToStart() : location;
	const [target] = await start.fetchContentBlockTargets(
		ContentBlockTargetFetchMode.INTERSECTING_OR_NEAREST_AFTER,
	);
	// Later documents match too, which keeps the matches in one run up to the end, as the search
	// needs. Without a target they are the only matches, and the position moves on to the next
	// document.
	const index = findFirstSegment(
		segments,
		(segment) =>
			segment.getReaderDocumentIndexInSpine() > indexInSpine ||
			(target !== undefined &&
				segment.getReaderDocumentIndexInSpine() === indexInSpine &&
				endsBehind(segment, target)),
	);
	const segment = segments[index];
	const isInDocument = segment?.getReaderDocumentIndexInSpine() === indexInSpine;
	// The target's offset means nothing in a segment of another document, which is entered at its
	// beginning.
	return new SyncMediaTimelinePosition(
		timeline,
		index,
		target && isInDocument ? getOffsetMs(segment, target) : 0,
	);
}

/** The collapsed location of what is spoken at a position. */
export async function fetchLocationOfPosition(
	position: SyncMediaTimelinePosition,
	timeline: TtsSyncMediaTimeline,
): Promise<IContentLocation> {
	const segments = timeline.getSegments();
	// Behind the last segment nothing is spoken, so the end of its text stands for the end of the
	// timeline.
	const isAtEnd = position.getSegmentIndex() >= segments.length;
	const segment = segments[isAtEnd ? segments.length - 1 : position.getSegmentIndex()] as TtsSyncMediaSegment;
	const { ref } = segment;
	// 1000 ms lead to character 12, if the text is that long.
	const charIndex = isAtEnd
		? ref.text.value.length
		: getCharIndexAt(position.getOffsetWithinSegmentMs(), ref.text.value);
	const { contentBlockId, offset } = findSpokenPoint(ref, charIndex);
	const tree = await fetchTimelineContentBlocks(timeline, segment.getReaderDocumentIndexInSpine());
	const block = tree.getContentBlockById(contentBlockId);
	if (!block) {
		throw new EngineError(EngineErrorType.INVALID_CONTENT_BLOCK_ID, `id: ${contentBlockId}`);
	}
	return block.getContentLocation(offset, 0).collapseToStart();
}

/** The answer is the number of segments when none matches. Whatever follows a match has to match too. */
function findFirstSegment(
	segments: readonly TtsSyncMediaSegment[],
	matches: (segment: TtsSyncMediaSegment) => boolean,
): number {
	const isMatch = (index: number) => {
		const segment = segments[index];
		return segment !== undefined && matches(segment);
	};
	// No segment counts as equal, so the search ends at the border: if the last two of four match,
	// the answer is 2.
	return binarySearch(segments.length, (index) => (isMatch(index) ? -1 : 1), "after");
}

/** Segments stand in reading order. */
function endsBehind({ ref }: TtsSyncMediaSegment, target: IContentBlockTarget): boolean {
	// The last source decides, as a sentence may run through several blocks. If it ends in block
	// 5, a target in block 4 lies before its end. This needs block ids that rise in reading order.
	const source = ref.sources[ref.sources.length - 1] ?? ref.sources[0];
	const blockId = target.getContentBlock().getId();
	// The end is exclusive: with offsets 0 to 10, character 9 is inside and 10 belongs to what
	// follows.
	const charOffset = target.getCharOffset();
	// Pictures have no length: their start and end are the same.
	return source.contentBlockId === blockId
		? charOffset <= source.startOffset || charOffset < source.endOffset
		: source.contentBlockId > blockId;
}

function getOffsetMs({ ref }: TtsSyncMediaSegment, target: IContentBlockTarget): number {
	const blockId = target.getContentBlock().getId();
	const source = ref.sources.find(({ contentBlockId }) => contentBlockId === blockId);
	if (!source) {
		return 0;
	}
	const offset = target.getCharOffset() - source.startOffset;
	// The map counts from the start of the source and allows for removed asides and collapsed
	// white space. A target before the source counts as its start.
	const charIndex = offset > 0 ? TextEditSourceMap.parse(source.srcMap).mapFromSource(offset) : 0;
	// If the source begins at character 20 of the spoken text and the target is 5 further on, this
	// is 25 characters or about 2063 ms.
	return msPerCharacter * (source.ttsOffset + charIndex);
}
