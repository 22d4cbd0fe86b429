import { writeOffset, writeStep } from "./EpubCfiStringifier.ts";
import {
	createPathNode,
	createRootNode,
	type EpubCfiStepNode,
	type IEpubCfiPathNode,
	type IEpubCfiRootNode,
} from "./syntaxTree.ts";

/**
 * One CFI from a start position to an end position, over the path that both have in common. Equal positions
 * give a position. The new tree takes over the nodes of the given ones.
 */
export function joinPositions(start: IEpubCfiPathNode, end: IEpubCfiPathNode): IEpubCfiRootNode {
	const parentPath = createPathNode();
	const rangeStartPath = createPathNode();
	const rangeEndPath = createPathNode();
	const root = { ...createRootNode(), parentPath };

	let index = 0;
	for (; ; index++) {
		const ours = start.localPaths[index];
		const theirs = end.localPaths[index];
		if (!ours || !theirs || ours.indirection !== theirs.indirection) {
			break;
		}
		const common = countEqualSteps(ours.steps, theirs.steps);
		if (common === ours.steps.length && common === theirs.steps.length) {
			parentPath.localPaths.push(ours);
			continue;
		}
		if (common > 0) {
			parentPath.localPaths.push({ ...ours, steps: ours.steps.slice(0, common) });
			appendRest(rangeStartPath, ours.steps.slice(common));
			appendRest(rangeEndPath, theirs.steps.slice(common));
			index++;
		}
		break;
	}

	const startRest = start.localPaths.slice(index);
	const endRest = end.localPaths.slice(index);
	const isSamePath =
		rangeStartPath.localPaths.length + rangeEndPath.localPaths.length + startRest.length + endRest.length ===
		0;
	if (isSamePath && writeOffset(start.offset) === writeOffset(end.offset)) {
		parentPath.offset = start.offset;
		return root;
	}
	rangeStartPath.localPaths.push(...startRest);
	rangeStartPath.offset = start.offset;
	rangeEndPath.localPaths.push(...endRest);
	rangeEndPath.offset = end.offset;
	return { ...root, rangeStartPath, rangeEndPath };
}

function appendRest(path: IEpubCfiPathNode, steps: EpubCfiStepNode[]): void {
	if (steps.length > 0) {
		path.localPaths.push({ type: "LOCAL_PATH", steps, indirection: false });
	}
}

/** Steps are equal when they are written alike, assertions included. */
function countEqualSteps(ours: EpubCfiStepNode[], theirs: EpubCfiStepNode[]): number {
	const different = ours.findIndex((step, index) => {
		const other = theirs[index];
		return !other || writeStep(step) !== writeStep(other);
	});
	return different < 0 ? ours.length : different;
}
