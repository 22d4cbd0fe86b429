/*
 * Trims and completes a parsed CFI tree until its parent path and its two range paths fit
 * together. The passes share the root as their state: they cut steps, clear paths or offsets in
 * place and add to the root's error list. Their order matters, because a later pass builds on what
 * earlier ones left, such as a range path whose partner was cleared. Small helpers below the class
 * do the cutting, reporting and lookups.
 */
import {
	createStartStep,
	EpubCfiParserErrorType,
	type EpubCfiStepNode,
	type IEpubCfiLocalPathNode,
	type IEpubCfiPathNode,
	type IEpubCfiRootNode,
} from "./syntaxTree.ts";

type RangePathName = "rangeStartPath" | "rangeEndPath";

const rangePathNames: readonly RangePathName[] = ["rangeStartPath", "rangeEndPath"];

/**
 * Repairs trees that are well-formed but make no sense as a position. Each pass changes the tree in place,
 * notes in its `errors` what was wrong unless `silent` is set, and tells whether it changed anything. Run them
 * on a freshly parsed tree, once. For embedders of the engine: the reader page doesn't use it.
 */
export class EpubCfiValidator {
	static runAllValidations(root: IEpubCfiRootNode, silent = false): boolean {
		// An array literal runs the passes from top to bottom and skips none, where a chain of
		// `||` would stop after the first change. Text steps are cut first, so that
		// addExplicitCharacterOffsets finds a remaining text step at the end of its path.
		const changes = [
			EpubCfiValidator.removeStepsAfterTextSteps(root, silent),
			EpubCfiValidator.removeInitialIndirectionFromParentPath(root, silent),
			EpubCfiValidator.removeInvalidRangeAfterParentPathOffset(root, silent),
			EpubCfiValidator.removeIncompatibleRangeOffsets(root, silent),
			EpubCfiValidator.checkEmptyParentPathAndRangeEnd(root, silent),
			EpubCfiValidator.addExplicitCharacterOffsets(root),
			EpubCfiValidator.expandEmptyIndirectionLocalPaths(root, silent),
			EpubCfiValidator.removeEmptyIndirectionBeforeOffsets(root, silent),
		];
		return changes.includes(true);
	}

	/** Text has no children that a step could lead to. */
	static removeStepsAfterTextSteps(root: IEpubCfiRootNode, silent = false): boolean {
		const { parentPath } = root;
		let isChanged = parentPath !== null && cutAfterTextStep(root, parentPath, silent);
		if (isChanged) {
			// The range paths went on from steps that are now cut away, so they have nothing left
			// to start from.
			removeRange(root);
		} else if (parentPath?.localPaths.some(({ steps }) => steps.some(isTextStep))) {
			// The parent path ends at text here, so a range path may add an offset but no steps:
			// /4/1,:2,:5 stays, while /4/1,/2,/4 loses both range paths.
			for (const name of rangePathNames) {
				if (root[name]?.localPaths.length) {
					root[name] = null;
					isChanged = true;
				}
			}
		}
		for (const name of rangePathNames) {
			const path = root[name];
			// The call stands before `|| isChanged` so that the second path is still cut when the
			// first one has changed.
			isChanged = (path !== null && cutAfterTextStep(root, path, silent)) || isChanged;
		}
		return isChanged;
	}

	static removeInitialIndirectionFromParentPath(root: IEpubCfiRootNode, silent = false): boolean {
		// Only the first local path matters: "!" needs a step before it that refers to a document,
		// and here there is none. The steps behind it stay.
		const first = root.parentPath?.localPaths[0];
		if (!first?.indirection) {
			return false;
		}
		first.indirection = false;
		report(root, silent, EpubCfiParserErrorType.INVALID_INDIRECTION, first);
		return true;
	}

	/** Behind an offset only a point in the picture can still narrow a moment down. */
	static removeInvalidRangeAfterParentPathOffset(root: IEpubCfiRootNode, silent = false): boolean {
		const parentOffset = root.parentPath?.offset;
		if (!parentOffset) {
			return false;
		}
		const takesPoint = parentOffset.type === "OFFSET_TEMPORAL" && parentOffset.x === null;
		let isChanged = false;
		for (const name of rangePathNames) {
			const path = root[name];
			if (path && path.localPaths.length > 0) {
				report(root, silent, EpubCfiParserErrorType.INVALID_RANGE_PATH, path);
			} else if (path?.offset && !(takesPoint && path.offset.type === "OFFSET_SPATIAL")) {
				report(root, silent, EpubCfiParserErrorType.INCOMPATIBLE_OFFSET_TYPE, path.offset);
			} else {
				continue;
			}
			// The two ends are judged separately, so one may go while the other stays. A start
			// left without its end is cleared later by checkEmptyParentPathAndRangeEnd.
			root[name] = null;
			isChanged = true;
		}
		return isChanged;
	}

	/** Both ends of a range need offsets of one kind. */
	static removeIncompatibleRangeOffsets(root: IEpubCfiRootNode, silent = false): boolean {
		const start = root.rangeStartPath?.offset ?? null;
		const end = root.rangeEndPath?.offset ?? null;
		if (start?.type === "OFFSET_TEMPORAL" && end?.type === "OFFSET_TEMPORAL") {
			// Two moments fit when both have a point or neither has. Otherwise the points go and
			// the seconds stay: ~5 and ~9@50:50 become ~5 and ~9.
			if ((start.x === null) === (end.x === null)) {
				return false;
			}
			for (const offset of [start, end]) {
				offset.x = null;
				offset.y = null;
			}
		} else if (start?.type === end?.type || (!start && end?.type === "OFFSET_CHARACTER")) {
			// Two missing offsets count as alike. A missing start beside a character end passes
			// too, as addExplicitCharacterOffsets later gives a start that ends in a text step the
			// offset 0.
			return false;
		} else {
			// Both offsets go, even if only one is odd, but the paths stay: a start :3 with an end
			// ~5 leaves a range between whole nodes.
			for (const name of rangePathNames) {
				const path = root[name];
				if (path) {
					path.offset = null;
				}
			}
		}
		report(root, silent, EpubCfiParserErrorType.INCOMPATIBLE_OFFSET_TYPE);
		return true;
	}

	static checkEmptyParentPathAndRangeEnd(root: IEpubCfiRootNode, silent = false): boolean {
		const { parentPath, rangeStartPath, rangeEndPath } = root;
		if (!parentPath?.localPaths[0]?.steps.length) {
			report(root, silent, EpubCfiParserErrorType.PATH_EMPTY, root);
			// Worked out before the paths are cleared. A root that had no paths is still reported
			// as empty, but doesn't count as changed.
			const isChanged = Boolean(parentPath || rangeStartPath || rangeEndPath);
			root.parentPath = null;
			removeRange(root);
			return isChanged;
		}
		if (rangeStartPath && !rangeEndPath) {
			report(root, silent, EpubCfiParserErrorType.MISSING_END_RANGE);
		} else if (rangeEndPath && !rangeEndPath.localPaths[0]?.steps.length && !rangeEndPath.offset) {
			report(root, silent, EpubCfiParserErrorType.PATH_EMPTY, rangeEndPath);
		} else {
			return false;
		}
		// Only the range is dropped. The parent path remains as a plain position.
		removeRange(root);
		return true;
	}

	/**
	 * A text step without an offset means the place before its first character, so /4/1 becomes
	 * /4/1:0. This completes the tree and reports nothing, hence no `silent`.
	 */
	static addExplicitCharacterOffsets(root: IEpubCfiRootNode): boolean {
		let isChanged = false;
		for (const path of getPaths(root)) {
			const steps = getLast(path.localPaths)?.steps ?? [];
			if (!path.offset && getLast(steps)?.type === "STEP_TEXT") {
				path.offset = { type: "OFFSET_CHARACTER", characterOffset: 0, assertion: null };
				isChanged = true;
			}
		}
		return isChanged;
	}

	/** A path that ends with "!" means the start of the document it leads to. */
	static expandEmptyIndirectionLocalPaths(root: IEpubCfiRootNode, silent = false): boolean {
		const { parentPath, rangeStartPath, rangeEndPath } = root;
		let isChanged = false;
		const parentEnd = parentPath && getEmptyIndirection(parentPath);
		if (parentEnd && !parentPath.offset) {
			report(root, silent, EpubCfiParserErrorType.PATH_ENDS_WITH_INDIRECTION, parentEnd);
			isChanged = true;
			// With a full range the "!" moves into both ends: /6/4!,/4/2,/4/6 becomes /6/4 with
			// the ends !/4/2 and !/4/6. Without one the parent gets step 0, so /6/4! becomes
			// /6/4!/0.
			if (rangeStartPath && rangeEndPath) {
				parentPath.localPaths.pop();
				enterByIndirection(rangeStartPath);
				enterByIndirection(rangeEndPath);
			} else {
				parentEnd.steps.push(createStartStep());
				removeRange(root);
			}
		}
		for (const name of rangePathNames) {
			const path = root[name];
			const end = path && getEmptyIndirection(path);
			if (end && !path.offset) {
				report(root, silent, EpubCfiParserErrorType.PATH_ENDS_WITH_INDIRECTION, end);
				end.steps.push(createStartStep());
				isChanged = true;
			}
		}
		return isChanged;
	}

	static removeEmptyIndirectionBeforeOffsets(root: IEpubCfiRootNode, silent = false): boolean {
		let isChanged = false;
		for (const path of getPaths(root)) {
			const end = getEmptyIndirection(path);
			if (path.offset && end) {
				report(root, silent, EpubCfiParserErrorType.PATH_ENDS_WITH_INDIRECTION, end);
				// The offset then belongs to the step before the "!": /4/2!:3 becomes /4/2:3.
				path.localPaths.pop();
				isChanged = true;
			}
		}
		return isChanged;
	}
}

/**
 * A node without a place in the text, or no node at all, gives an error without the `srcOffset`
 * key instead of one set to undefined.
 */
function report(
	root: IEpubCfiRootNode,
	silent: boolean,
	type: EpubCfiParserErrorType,
	node: { srcOffset?: number | undefined } = {},
): void {
	if (!silent) {
		const { srcOffset } = node;
		root.errors.push(srcOffset === undefined ? { type, value: "" } : { type, srcOffset, value: "" });
	}
}

/**
 * Keeps the path up to its first text step and tells whether anything stood behind it. Without a
 * text step the index is -1, `steps` is undefined and the path stays as it is.
 */
function cutAfterTextStep(root: IEpubCfiRootNode, path: IEpubCfiPathNode, silent: boolean): boolean {
	const index = path.localPaths.findIndex(({ steps }) => steps.some(isTextStep));
	const steps = path.localPaths[index]?.steps;
	if (!steps) {
		return false;
	}
	const textIndex = steps.findIndex(isTextStep);
	const hasStepsBehind = textIndex < steps.length - 1;
	if (hasStepsBehind) {
		report(root, silent, EpubCfiParserErrorType.INVALID_STEP, steps[textIndex]);
		steps.length = textIndex + 1;
		// The offset was counted from a step that is now gone: /4/1/2:3 becomes /4/1.
		path.offset = null;
	}
	const hasPathsBehind = index < path.localPaths.length - 1;
	path.localPaths.length = index + 1;
	return hasStepsBehind || hasPathsBehind;
}

/** Moves an indirection from the end of the parent path to the start of a range path. */
function enterByIndirection(path: IEpubCfiPathNode): void {
	const [first] = path.localPaths;
	if (first) {
		first.indirection = true;
	} else {
		// Without an offset the start of the entered document is meant, which step 0 names.
		const steps = path.offset ? [] : [createStartStep()];
		path.localPaths.push({ type: "LOCAL_PATH", steps, indirection: true });
	}
}

function getEmptyIndirection(path: IEpubCfiPathNode): IEpubCfiLocalPathNode | null {
	const last = getLast(path.localPaths);
	return last?.indirection && last.steps.length === 0 ? last : null;
}

/**
 * Leaves out missing paths. The list is new but holds the tree's own nodes, so changes to them
 * reach the root.
 */
function getPaths({ parentPath, rangeStartPath, rangeEndPath }: IEpubCfiRootNode): IEpubCfiPathNode[] {
	return [parentPath, rangeStartPath, rangeEndPath].flatMap((path) => path ?? []);
}

function removeRange(root: IEpubCfiRootNode): void {
	root.rangeStartPath = null;
	root.rangeEndPath = null;
}

function isTextStep({ type }: EpubCfiStepNode): boolean {
	return type === "STEP_TEXT";
}

function getLast<Item>(items: readonly Item[]): Item | undefined {
	return items[items.length - 1];
}
