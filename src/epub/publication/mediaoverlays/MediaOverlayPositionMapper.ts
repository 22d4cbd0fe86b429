/*
 * Maps a timeline position to a place in the text and back, by taking the share of a segment's
 * duration as the share of its element's text. From time to text, the segment gives the element
 * and the share gives a point in it. From text to time, the location's spine index selects a group
 * of segments, tree paths select the segment, and the text before the position gives the offset.
 * The paths are computed once per document, on the first lookup that needs them.
 */
import { rememberChildIndexes } from "../../../core/dom/childIndexOf.ts";
import {
	childNodesOf,
	elementById,
	isElement,
	isText,
	textContentOf,
} from "../../../core/dom/documentMembers.ts";
import { InternalError } from "../../../core/errors/InternalError.ts";
import type { AnyLocation } from "../../../engine/contracts/content.ts";
import type { LocatorInput } from "../../../engine/contracts/publication.ts";
import type { ISyncMediaTimelineRange } from "../../../engine/contracts/timelines.ts";
import { SyncMediaTimelinePosition } from "../../../engine/timelines/SyncMediaTimelinePosition.ts";
import { toContentLocation } from "../../../engine/toContentLocation.ts";
import type { DomPosition, IEpubReaderDocument } from "../../contracts.ts";
import {
	compareDomPositions,
	contentRootOf,
	type DomPoint,
	documentStart,
	domPositionBeforeNode,
	domPositionFromPoint,
	nodePathFromContentRoot,
	resolveDomPosition,
} from "../../documents/dom/domPositions.ts";
import {
	EpubFormatAdapterError,
	EpubFormatAdapterErrorType,
} from "../../documents/EpubFormatAdapterError.ts";
import { nextNode } from "../../documents/geometry/nodeOrder.ts";
import type { EpubReaderDocument } from "../documents/EpubReaderDocument.ts";
import type { EpubReaderPublication } from "../EpubReaderPublication.ts";
import { EpubContentLocation } from "../locations/EpubContentLocation.ts";
import type { EpubMediaOverlaySyncMediaTimeline } from "./EpubMediaOverlaySyncMediaTimeline.ts";
import type { EpubMediaOverlaySegment } from "./records.ts";

/** The segments of one document. */
interface DocumentSegments {
	readonly indexInSpine: number;
	/**
	 * Index in the segment list of the whole timeline, whereas `paths` counts from this segment
	 * on.
	 */
	readonly start: number;
	/** Exclusive. */
	end: number;
	/** Where their texts stand in the document; null for what it lacks. Filled on use. */
	paths: readonly (readonly number[] | null)[] | null;
}

/** Converts between the places in a narration and those in its text. Within a segment, letters take equal time. */
export class MediaOverlayPositionMapper {
	readonly #timeline: EpubMediaOverlaySyncMediaTimeline;
	readonly #readerPublication: EpubReaderPublication;
	readonly #spine: readonly EpubReaderDocument[];
	readonly #segments: readonly EpubMediaOverlaySegment[];
	/**
	 * The lookup takes the first group at or behind a spine index, so the groups must be in
	 * ascending spine order.
	 */
	readonly #documents: readonly DocumentSegments[];

	constructor(timeline: EpubMediaOverlaySyncMediaTimeline) {
		this.#timeline = timeline;
		this.#readerPublication = timeline.getReaderPublication();
		this.#spine = this.#readerPublication.getSpine();
		this.#segments = timeline.getSegments();
		this.#documents = groupByDocument(this.#segments);
	}

	/** The end of the timeline is the end of its last text. */
	async fetchContentLocation(position: SyncMediaTimelinePosition): Promise<EpubContentLocation> {
		const isAtEnd = position.getSegment() === null;
		// At the end there is no segment and the index is one past the last, so one step back
		// gives the last segment.
		const segment = this.#segments[position.getSegmentIndex() - (isAtEnd ? 1 : 0)];
		const readerDocument = segment && this.#spine[segment.getReaderDocumentIndexInSpine()];
		if (!readerDocument) {
			throw new InternalError("A media overlay segment has no document");
		}
		const document = await readerDocument.fetchDomDocument();
		const element = findTextElement(segment, document);
		const durationMs = segment.getApproximateDurationMs();
		// An offset longer than the segment's duration counts as its end.
		const offsetMs = isAtEnd ? durationMs : Math.min(position.getOffsetWithinSegmentMs(), durationMs);
		// At 1500 of 6000 ms the share is 0.25, which in a text of 40 letters is the point behind
		// the tenth. Offset 0 gives no point, so the location names the element itself. The test
		// also prevents a division by zero: the offset is capped at the duration, so it can't be
		// above 0 when the duration is 0.
		const point = element && offsetMs > 0 ? findTextPoint(element, offsetMs / durationMs) : null;
		// An element missing from the document is replaced by the content root, and without that
		// the document's own location is used.
		const node = element ?? contentRootOf(document);
		return node ? this.#createLocation(readerDocument, node, point) : readerDocument.getContentLocation();
	}

	async fetchTimelinePosition(input: AnyLocation | LocatorInput): Promise<SyncMediaTimelinePosition> {
		const location = await this.#resolve(input);
		return this.#findPosition(location.getReaderDocuments()[0], location.getPositions().start);
	}

	async fetchTimelineRange(input: AnyLocation | LocatorInput): Promise<ISyncMediaTimelineRange> {
		const location = await this.#resolve(input);
		const readerDocuments = location.getReaderDocuments();
		const lastDocument = readerDocuments[readerDocuments.length - 1] ?? readerDocuments[0];
		const positions = location.getPositions();
		const [start, end] = await Promise.all([
			this.#findPosition(readerDocuments[0], positions.start),
			positions.end ? this.#findPosition(lastDocument, positions.end) : null,
		]);
		// A location without an end gives an empty range at its start.
		return { start, end: end ?? start };
	}

	#createLocation(
		readerDocument: EpubReaderDocument,
		element: Element,
		point: DomPoint | null,
	): EpubContentLocation {
		const locatorContext = this.#readerPublication.getLocatorContext();
		const contentDocument = readerDocument.getSourceContentDocument();
		const createLocator = () =>
			point
				? locatorContext.createPositionLocator(contentDocument, point.node, point.offset)
				: locatorContext.createElementLocator(contentDocument, element);
		const start = point ? domPositionFromPoint(point.node, point.offset) : domPositionBeforeNode(element);
		return new EpubContentLocation(createLocator, [readerDocument], this.#readerPublication, {
			start: start ?? documentStart,
			sideBiasBefore: false,
		});
	}

	async #resolve(input: AnyLocation | LocatorInput): Promise<EpubContentLocation> {
		const location = await toContentLocation(input, this.#readerPublication);
		// The publication must be the same object, because spine indexes and DOM positions mean
		// nothing in another one.
		if (
			!(location instanceof EpubContentLocation) ||
			location.getReaderPublication() !== this.#readerPublication
		) {
			throw new EpubFormatAdapterError(
				EpubFormatAdapterErrorType.INCOMPATIBLE_LOCATION,
				"fetchTimelinePositionFromLocator: The location does not target this publication",
			);
		}
		return location;
	}

	async #findPosition(
		readerDocument: IEpubReaderDocument,
		position: DomPosition,
	): Promise<SyncMediaTimelinePosition> {
		const indexInSpine = readerDocument.getIndexInSpine();
		// With narration for spine items 2 and 5, a position in item 3 goes on to the first
		// segment of item 5, and one in item 6 to the end of the timeline.
		const found = this.#documents.find((candidate) => candidate.indexInSpine >= indexInSpine);
		if (!found) {
			return this.#at(this.#segments.length);
		}
		// The very start of a document means its first segment, even if other content stands
		// before that text. The document needn't be fetched for this.
		if (found.indexInSpine > indexInSpine || isDocumentStart(position)) {
			return this.#at(found.start);
		}
		const document = await readerDocument.fetchDomDocument();
		// No await lies between the check and the assignment, so the two parallel lookups of a
		// range in one document compute the paths once.
		found.paths ??= findPaths(this.#segments.slice(found.start, found.end), document);
		const steps = [...position.path, position.offset];
		// Takes the first segment whose element contains the position or stands after it. A
		// position between two texts thus belongs to the next one.
		const index = found.paths.findIndex((path) => path !== null && !liesBehind(steps, path));
		const segment = index < 0 ? undefined : this.#segments[found.start + index];
		const element = segment && findTextElement(segment, document);
		if (!element) {
			// Behind the last text of the document: this index is the first segment of the next
			// narrated document, or the end of the timeline.
			return this.#at(found.end);
		}
		const offsetMs = segment.getApproximateDurationMs() * getFractionBefore(position, element, document);
		return this.#at(found.start + index, offsetMs);
	}

	#at(segmentIndex: number, offsetMs = 0): SyncMediaTimelinePosition {
		return new SyncMediaTimelinePosition(this.#timeline, segmentIndex, offsetMs);
	}
}

/**
 * Joins neighbours only. Spine indexes 2, 2, 2, 5 give one group from 0 to 3 and one from 3 to 4;
 * an index that came back later would open a second group.
 */
function groupByDocument(segments: readonly EpubMediaOverlaySegment[]): DocumentSegments[] {
	const documents: DocumentSegments[] = [];
	for (const [index, segment] of segments.entries()) {
		const indexInSpine = segment.getReaderDocumentIndexInSpine();
		const last = documents[documents.length - 1];
		if (last?.indexInSpine === indexInSpine) {
			last.end = index + 1;
		} else {
			documents.push({ indexInSpine, start: index, end: index + 1, paths: null });
		}
	}
	return documents;
}

/** Null for an id that the document lacks. */
function findTextElement(segment: EpubMediaOverlaySegment, document: Document): Element | null {
	const { selector } = segment.getTextRef();
	// The selector without its first character is taken as an id. A segment without a selector
	// stands for the whole content root.
	return selector ? elementById(document, selector.slice(1)) : contentRootOf(document);
}

function findPaths(
	segments: readonly EpubMediaOverlaySegment[],
	document: Document,
): (readonly number[] | null)[] {
	const indexOf = rememberChildIndexes();
	return segments.map((segment) => {
		const element = findTextElement(segment, document);
		// A missing element leaves null in its place, so that the indexes of paths and segments
		// still match.
		return element && nodePathFromContentRoot(element, indexOf);
	});
}

/** False also when one of the two lies inside the other. */
function liesBehind(steps: readonly number[], path: readonly number[]): boolean {
	// The first level where the two differ decides. Steps 1, 3, 0 lie behind path 1, 2, as 3 is
	// greater than 2. For steps 1, 2, 0, 5 no level differs, the index is -1, and the defaults
	// make the comparison false. Steps that end too early get -1, which is below any child index.
	const level = path.findIndex((step, index) => step !== steps[index]);
	return (steps[level] ?? -1) > (path[level] ?? 0);
}

function isDocumentStart({ path, offset }: DomPosition): boolean {
	return path.length === 0 && offset === 0;
}

/** Null in an element without text. */
function findTextPoint(element: Element, fraction: number): DomPoint | null {
	// For text nodes of 10 and 30 letters and a fraction of 0.5, the rest is 20; the first node
	// takes off 10, and the point is at offset 10 in the second.
	let rest = Math.round(fraction * getTextLength(element));
	for (let node = nextNode(element, element); node; node = nextNode(node, element)) {
		if (isText(node)) {
			// With "less or equal", a point on the border of two nodes stays at the end of the
			// earlier one, and a fraction of 1 still finds the end of the last node.
			if (rest <= node.data.length) {
				return { node, offset: rest };
			}
			rest -= node.data.length;
		}
	}
	return null;
}

/** The part of the element's text that lies before the position, from 0 to 1. */
function getFractionBefore(position: DomPosition, element: Element, document: Document): number {
	const contentRoot = contentRootOf(document);
	// A position before the element counts as its beginning. This also keeps the range below in
	// order, as setEnd would move the start along if the end came before it.
	if (!contentRoot || compareDomPositions(position, domPositionBeforeNode(element) ?? documentStart) < 0) {
		return 0;
	}
	const { node, offset } = resolveDomPosition(position, contentRoot);
	const length = getTextLength(element);
	// Nothing to measure, and dividing by the length would fail. The element counts as read in
	// full if the position stands behind the last child of its node, otherwise as not begun.
	if (length === 0) {
		return isElement(node) && offset >= childNodesOf(node).length ? 1 : 0;
	}
	const range = new Range();
	range.setStart(element, 0);
	range.setEnd(node, offset);
	// Ten letters before the position in a text of 40 give 0.25. The range may reach past the
	// element, and the cap then keeps the result at 1.
	return Math.min(range.toString().length / length, 1);
}

function getTextLength(element: Element): number {
	// Counts UTF-16 units, as `data.length` does in findTextPoint, so both directions measure
	// alike.
	return textContentOf(element)?.length ?? 0;
}
