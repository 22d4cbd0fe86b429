import { ExpiringLruCache } from "../../../core/collections/ExpiringLruCache.ts";
import { getOrCreate } from "../../../core/collections/getOrCreate.ts";
import { LumestraErrorType } from "../../../core/errors/LumestraError.ts";
import type { IContentBlockTree } from "../../contracts/content.ts";
import type { ISyncMediaTimeline } from "../../contracts/timelines.ts";
import { EngineError } from "../../EngineError.ts";

type TreeCache = ExpiringLruCache<number, Promise<IContentBlockTree>>;

/** The document that is read and its neighbours. Each tree holds its whole parsed document. */
const keptTrees = {
	entryLifetimeMs: 0,
	maximumEntrySize: 1,
	maximumTotalSize: 3,
	minimumEntries: 1,
};

const treesOfTimelines = new WeakMap<ISyncMediaTimeline, TreeCache>();

/** The blocks of a document, by its index in the spine. A timeline and all that play it share them. */
export function fetchTimelineContentBlocks(
	timeline: ISyncMediaTimeline,
	indexInSpine: number,
): Promise<IContentBlockTree> {
	const trees = getOrCreate(treesOfTimelines, timeline, () => new ExpiringLruCache(keptTrees));
	return trees.get(indexInSpine) ?? fetchInto(trees, timeline, indexInSpine);
}

function fetchInto(
	trees: TreeCache,
	timeline: ISyncMediaTimeline,
	indexInSpine: number,
): Promise<IContentBlockTree> {
	const tree = fetchTree(timeline, indexInSpine);
	trees.set(indexInSpine, tree, 1);
	tree.catch(() => {
		// The next request tries again.
		if (trees.get(indexInSpine) === tree) {
			trees.remove(indexInSpine);
		}
	});
	return tree;
}

async function fetchTree(timeline: ISyncMediaTimeline, indexInSpine: number): Promise<IContentBlockTree> {
	const readerDocument = timeline.getReaderPublication().getSpine()[indexInSpine];
	if (!readerDocument) {
		// Closed publications have no documents any more.
		throw new EngineError(LumestraErrorType.ABORTED);
	}
	return readerDocument.fetchContentBlockTree();
}
