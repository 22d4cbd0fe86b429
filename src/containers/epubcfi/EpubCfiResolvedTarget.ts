/*
 * Holds the outcome of resolving a CFI and answers questions about it. The resolver fills in the
 * three paths and the indirection errors step by step, and nothing is cached here, so an answer
 * can change until resolving has ended. Most questions go through `#getRangePaths`, which gives
 * both range paths or nothing, and fall back to the parent path for a position. Questions about
 * parsing read the syntax tree instead of the resolved paths.
 */
import { createRange } from "../../core/dom/documentMembers.ts";
import type { IEpubCfiResolverError } from "./EpubCfiResolvedLocalPath.ts";
import type {
	EpubCfiResolvedPath,
	EpubCfiSideBias,
	IEpubCfiElementCharacterOffset,
	IEpubCfiSpatialOffset,
	IEpubCfiTemporalOffset,
} from "./EpubCfiResolvedPath.ts";
import type { IEpubCfiParserError, IEpubCfiRootNode } from "./syntaxTree.ts";

/** A reference from one document to the next that could not be followed. */
export interface IEpubCfiIndirectionError {
	from: Node | null;
	fromPath: string | null;
	target: Node | null;
	targetPath: string | null;
}

/** `end` is null for a position, and for a range whose end has no such offset. */
export interface IEpubCfiOffsets<Offset> {
	start: Offset;
	end: Offset | null;
}

/** Where a CFI leads, with everything that went wrong on the way. */
export class EpubCfiResolvedTarget {
	readonly ast: IEpubCfiRootNode;
	parentPath: EpubCfiResolvedPath | null = null;
	rangeStartPath: EpubCfiResolvedPath | null = null;
	rangeEndPath: EpubCfiResolvedPath | null = null;
	readonly indirectionErrors: IEpubCfiIndirectionError[] = [];

	constructor(ast: IEpubCfiRootNode) {
		this.ast = ast;
	}

	/** A range over two documents gives its start. Null while the target is in the package document. */
	createDomRange(): Range | null {
		const [start, end] = this.#getRangePaths() ?? [this.parentPath, null];
		const document = start?.getDocument();
		const isPosition = !this.rangeStartPath && !this.rangeEndPath;
		// With just one range path present, `end` is null and `isPosition` is false, so half a
		// range gives no DOM range rather than passing for a position.
		if (!start || !document || this.isTargetingOpfDocument() || !(end || isPosition)) {
			return null;
		}
		const range = createRange(document);
		range.setStart(start.container, start.offset);
		range.collapse(true);
		// Boundary points in different documents cannot form one DOM range, so the range then
		// stays collapsed at the start. If the end lies before the start in the same document,
		// `setEnd` moves the start along and the range is collapsed at the end.
		if (end?.getDocument() === document) {
			range.setEnd(end.container, end.offset);
		}
		return range;
	}

	getElementCharacterOffsets(): IEpubCfiOffsets<IEpubCfiElementCharacterOffset> | null {
		return this.#getOffsets((path) => path.elementCharacterOffset, { characterOffset: 0 });
	}

	getParserErrors(): IEpubCfiParserError[] {
		return this.ast.errors;
	}

	getResolverErrors(): IEpubCfiResolverError[] {
		return this.#getPaths().flatMap((path) => path.getResolverErrors());
	}

	getSideBias(): EpubCfiSideBias | null {
		// One range path is enough to rule out a bias, even while the other is still unresolved.
		return this.rangeStartPath || this.rangeEndPath ? null : (this.parentPath?.sideBias ?? null);
	}

	getSpatialOffsets(): IEpubCfiOffsets<IEpubCfiSpatialOffset> | null {
		return this.#getOffsets((path) => path.spatialOffset, { x: 0, y: 0 });
	}

	getTargetElement(): Element | null {
		const range = this.#getRangePaths();
		if (!range) {
			return this.parentPath?.getTargetElement() ?? null;
		}
		const element = range[0].getTargetElement();
		// A range targets an element just when both ends lead to the same one. If neither end has
		// one, the two nulls are equal and null is returned.
		return element === range[1].getTargetElement() ? element : null;
	}

	getTemporalOffsets(): IEpubCfiOffsets<IEpubCfiTemporalOffset> | null {
		return this.#getOffsets((path) => path.temporalOffset, { seconds: 0 });
	}

	/** For embedders. */
	hasElementOffsets(): boolean {
		return Boolean(
			this.getElementCharacterOffsets() || this.getSpatialOffsets() || this.getTemporalOffsets(),
		);
	}

	/** For embedders. */
	hasErrors(): boolean {
		return (
			!this.hasParentPathOrRangePaths() ||
			this.isTargetingOpfDocument() ||
			!this.isEveryIndirectionResolved() ||
			this.ast.errors.length > 0 ||
			!this.isEveryStepAndOffsetParsed() ||
			!this.isEveryStepResolved() ||
			this.isSomeCharacterOffsetOutOfBounds()
		);
	}

	hasParentPathOrRangePaths(): boolean {
		// The parent path is needed in either case. Range paths must be both there or both
		// missing, so a start without an end gives false.
		return this.parentPath !== null && (this.rangeStartPath === null) === (this.rangeEndPath === null);
	}

	hasRangePaths(): boolean {
		return this.#getRangePaths() !== null;
	}

	/** For embedders. */
	hasWarnings(): boolean {
		return this.isMissingXmlIdAssertions() || this.isRepairedWithXmlIdAssertions();
	}

	/** Whether the target covers something inside one content document. For embedders. */
	isDomRange(): boolean {
		const range = this.#getRangePaths();
		if (!range || this.isTargetingOpfDocument() || !this.isOwnedBySingleDocument()) {
			return false;
		}
		const [start, end] = range;
		// A range whose ends coincide covers nothing and is treated as a position.
		return start.container !== end.container || start.offset !== end.offset;
	}

	isEveryIndirectionResolved(): boolean {
		return this.indirectionErrors.length === 0;
	}

	isEveryStepAndOffsetParsed(): boolean {
		const { parentPath, rangeStartPath, rangeEndPath } = this.ast;
		return (
			parentPath !== null &&
			[parentPath, rangeStartPath, rangeEndPath].every((path) => !path || path.complete)
		);
	}

	isEveryStepResolved(): boolean {
		// The null check is needed because `every` on an empty list is true, which would pass a
		// target that was never resolved.
		return this.parentPath !== null && this.#getPaths().every((path) => path.stepsResolved);
	}

	isMissingXmlIdAssertions(): boolean {
		return this.#getPaths().some((path) => path.isMissingXmlIdAssertions());
	}

	isOwnedBySingleDocument(): boolean {
		const range = this.#getRangePaths();
		return !range || range[0].getDocument() === range[1].getDocument();
	}

	isRepairedWithXmlIdAssertions(): boolean {
		return this.#getPaths().some((path) => path.isRepairedWithXmlIdAssertions());
	}

	isSomeCharacterOffsetOutOfBounds(): boolean {
		return this.#getPaths().some((path) => path.characterOffsetOutOfBounds);
	}

	/** For embedders. */
	isTargetingElement(): boolean {
		return this.getTargetElement() !== null;
	}

	isTargetingOpfDocument(): boolean {
		// For a range both ends are looked at and one in the package document is enough; the
		// parent path then no longer counts.
		const paths = this.#getRangePaths() ?? [this.parentPath];
		return paths.some((path) => path?.isTargetingOpfDocument() ?? false);
	}

	#getPaths(): EpubCfiResolvedPath[] {
		return [this.parentPath, this.rangeStartPath, this.rangeEndPath].filter(
			(path): path is EpubCfiResolvedPath => path !== null,
		);
	}

	#getRangePaths(): [EpubCfiResolvedPath, EpubCfiResolvedPath] | null {
		return this.rangeStartPath && this.rangeEndPath ? [this.rangeStartPath, this.rangeEndPath] : null;
	}

	#getOffsets<Offset>(
		get: (path: EpubCfiResolvedPath) => Offset | null,
		fallback: Offset,
	): IEpubCfiOffsets<Offset> | null {
		const range = this.#getRangePaths();
		const start = range ? get(range[0]) : this.parentPath && get(this.parentPath);
		const end = range && get(range[1]);
		// The offsets are objects, so a value of 0 still counts as present. If just the end has
		// one, say character 3, the result starts at the fallback: `characterOffset` 0 to 3. If
		// neither has one, the result is null.
		return start || end ? { start: start ?? fallback, end } : null;
	}
}
