/*
 * Turns a location into block targets by comparing node paths with the headers of each document's
 * block tree. A range is first matched against all its documents; a point, or a range that matched
 * nothing, goes on to the search for a single block, as far as the mode allows. Both ways first
 * convert positions, which are counted from the content root, into paths from the document
 * element, because headers use those. They then find their blocks by binary search.
 */
import { binarySearch } from "../../../core/collections/binarySearch.ts";
import { isText } from "../../../core/dom/documentMembers.ts";
import {
	ContentBlockClass,
	ContentBlockTargetAnchorPoint,
	ContentBlockTargetFetchMode,
} from "../../../core/readingsystem/contentBlockEnumerations.ts";
import type { DomPosition } from "../../contracts.ts";
import { contentRootOf, resolveDomPosition } from "../../documents/dom/domPositions.ts";
import type { EpubContentLocation } from "../locations/EpubContentLocation.ts";
import { getPositionsInReaderDocument } from "../locations/locationsInDocument.ts";
import { EpubContentBlockTarget } from "./EpubContentBlockTarget.ts";
import type { EpubContentBlockTree } from "./EpubContentBlockTree.ts";
import { compareNodePaths, type NodePath } from "./nodePaths.ts";

/** So many characters into a text, or just before any other node. */
interface NodePoint {
	readonly path: NodePath;
	readonly offset: number;
}

const { INTERSECTS_CONTENT_LOCATION, AFTER_CONTENT_LOCATION, BEFORE_CONTENT_LOCATION } =
	ContentBlockTargetAnchorPoint;

/** The blocks that a location touches or, where the mode asks for it and there is none, the nearest one. */
export async function fetchContentBlockTargets(
	location: EpubContentLocation,
	mode: ContentBlockTargetFetchMode,
): Promise<EpubContentBlockTarget[]> {
	const readerPublication = location.getReaderPublication();
	// The trees keep the order of the location's documents, on which the choice of the first or
	// last tree below relies.
	const trees = await Promise.all(
		location.getReaderDocuments().map((readerDocument) => {
			const contentDocument = readerDocument.getSourceContentDocument();
			return readerPublication.getReaderDocument(contentDocument).fetchContentBlockTree();
		}),
	);
	const { start, end } = location.getPositions();
	const targets = end ? trees.flatMap((tree) => findTargetsInRange(tree, location)) : [];
	if (targets.length > 0) {
		return targets;
	}
	// The nearest block behind a range is sought from its end in the last document, the nearest
	// one before it from its start in the first.
	const isNearestBehind = mode === ContentBlockTargetFetchMode.INTERSECTING_OR_NEAREST_AFTER;
	const tree = trees[isNearestBehind ? trees.length - 1 : 0];
	// A range has had its full answer by now, but a point hasn't been looked up yet and goes on in
	// this mode too.
	if (!tree || (end && mode === ContentBlockTargetFetchMode.INTERSECTING)) {
		return [];
	}
	const target = findContentBlockTarget(tree, isNearestBehind ? (end ?? start) : start, mode);
	return target ? [target] : [];
}

function findContentBlockTarget(
	tree: EpubContentBlockTree,
	position: DomPosition,
	mode: ContentBlockTargetFetchMode,
): EpubContentBlockTarget | null {
	const { path, offset } = toNodePoint(tree, position);
	// With -1 there is neither block nor header, so the code below can still answer with block 0
	// as the nearest one after.
	const id = findLastHeader(tree, path);
	const block = tree.getContentBlockById(id);
	const header = tree.getHeaders()[id];
	// The endPath of containers and media is empty and sorts before every other path, so these
	// count as hit just at their own start. A text is hit anywhere up to its last text node.
	const isInside =
		header && (compareNodePaths(path, header.pathStart) === 0 || compareNodePaths(path, header.endPath) <= 0);
	if (block && (isInside || mode === ContentBlockTargetFetchMode.INTERSECTING_OR_NEAREST_BEFORE)) {
		const anchorPoint = isInside ? INTERSECTS_CONTENT_LOCATION : BEFORE_CONTENT_LOCATION;
		return new EpubContentBlockTarget(block, anchorPoint, block.countCharactersBefore(path, offset));
	}
	const next =
		mode === ContentBlockTargetFetchMode.INTERSECTING_OR_NEAREST_AFTER
			? tree.getContentBlockById(id + 1)
			: null;
	return next && new EpubContentBlockTarget(next, AFTER_CONTENT_LOCATION);
}

/** Texts of which the range holds a character, and what else begins in it. */
function findTargetsInRange(
	tree: EpubContentBlockTree,
	location: EpubContentLocation,
): EpubContentBlockTarget[] {
	const readerDocument = tree.getReaderDocument();
	const { start, end } = getPositionsInReaderDocument(location, readerDocument, tree.getSourceDocument());
	// If the body is at [1], its very beginning has to stay [1] here. The usual conversion would
	// give [1, 0], which lies behind a block that starts at [1].
	const isFromStart = start.path.length === 0 && start.offset === 0;
	// A block that is the whole body begins there too.
	const from = isFromStart ? { path: tree.getContentRootPath(), offset: 0 } : toNodePoint(tree, start);
	const to = toNodePoint(tree, end ?? start);
	// Without the lower bound, -1 would make slice count from the end of the list.
	const first = Math.max(findLastHeader(tree, from.path), 0);
	const last = findLastHeader(tree, to.path);
	const targets: EpubContentBlockTarget[] = [];
	for (const { blockClass, id, pathStart } of tree.getHeaders().slice(first, last + 1)) {
		const block = tree.getContentBlockById(id);
		if (block && blockClass === ContentBlockClass.TEXT) {
			// The first and last block may be covered in part. If both are the same text and the
			// counts are 5 and 12, the target starts at 5 and has a length of 7.
			const textStart = id === first ? block.countCharactersBefore(from.path, from.offset) : 0;
			const textEnd =
				id === last ? block.countCharactersBefore(to.path, to.offset) : block.getTextContent().length;
			// Equal counts mean that the range holds no character of this text, so a range that
			// merely touches its edge gives no target.
			if (textStart < textEnd) {
				const length = textEnd - textStart;
				targets.push(new EpubContentBlockTarget(block, INTERSECTS_CONTENT_LOCATION, textStart, length));
			}
		} else if (
			block &&
			compareNodePaths(from.path, pathStart) <= 0 &&
			compareNodePaths(pathStart, to.path) < 0
		) {
			// The range is half open: a block that begins right at its end is left out, and so is
			// a container that began before it, even if it encloses the range.
			targets.push(new EpubContentBlockTarget(block, INTERSECTS_CONTENT_LOCATION));
		}
	}
	return targets;
}

/** Of the last block that begins at or before a node; -1 when there is none. */
function findLastHeader(tree: EpubContentBlockTree, path: NodePath): number {
	const headers = tree.getHeaders();
	// Needs headers in document order. A container stands before its children, so for the path [1,
	// 2, 0] a text at [1, 2, 0] wins over its container at [1, 2].
	const order = (id: number) => compareNodePaths(path, headers[id]?.pathStart ?? []);
	return binarySearch(headers.length, order, "before");
}

function toNodePoint(tree: EpubContentBlockTree, { path, offset }: DomPosition): NodePoint {
	const contentRoot = contentRootOf(tree.getSourceDocument());
	const nodePath = [...tree.getContentRootPath(), ...path];
	const isInText = contentRoot && isText(resolveDomPosition({ path, offset }, contentRoot).node);
	// In a text the offset counts characters and stays apart; elsewhere it is a child index and
	// becomes the last step. With the root at [1], path [2] and offset 3 give [1, 2] and 3 in a
	// text, but [1, 2, 3] and 0 in an element. An offset behind the last child names no node, yet
	// its path still has its place in the order.
	return isInText ? { path: nodePath, offset } : { path: [...nodePath, offset], offset: 0 };
}
