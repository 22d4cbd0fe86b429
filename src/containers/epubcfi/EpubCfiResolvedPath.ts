/*
 * Gathers the local paths that one CFI path is resolved into and presents the newest as the place
 * reached. Container, offset, document and target are read through to it on each call, so they
 * move on whenever `addResolvedLocalPath` appends another. Resolver errors and id findings are
 * instead collected over all local paths. The resolver passes the path to `resolveCfiOffset` once
 * nothing is left to walk.
 */
import type {
	CfiPlace,
	EpubCfiIntendedTargetType,
	EpubCfiResolvedLocalPath,
	EpubCfiVirtualTarget,
	IEpubCfiResolverError,
} from "./EpubCfiResolvedLocalPath.ts";
import type { IEpubCfiPathNode } from "./syntaxTree.ts";

/** On which side of a line or page break the reader stood. */
export const EpubCfiSideBias = { BEFORE: "BEFORE", AFTER: "AFTER" } as const;
export type EpubCfiSideBias = (typeof EpubCfiSideBias)[keyof typeof EpubCfiSideBias];

export interface IEpubCfiElementCharacterOffset {
	characterOffset: number;
}

export interface IEpubCfiSpatialOffset {
	x: number;
	y: number;
}

export interface IEpubCfiTemporalOffset {
	seconds: number;
}

/** The parent path or a range path, as far as it is resolved. */
export class EpubCfiResolvedPath implements CfiPlace {
	readonly ast: IEpubCfiPathNode;
	readonly localPaths: EpubCfiResolvedLocalPath[] = [];
	/**
	 * Kept equal to the last entry of `localPaths`; both change together in
	 * `addResolvedLocalPath`.
	 */
	#terminal: EpubCfiResolvedLocalPath;
	stepsResolved = true;
	/** False while the path waits for a document, and for good once it is given up. */
	indirectionsResolved = true;
	characterOffsetOutOfBounds = false;
	elementCharacterOffset: IEpubCfiElementCharacterOffset | null = null;
	spatialOffset: IEpubCfiSpatialOffset | null = null;
	temporalOffset: IEpubCfiTemporalOffset | null = null;
	sideBias: EpubCfiSideBias | null = null;

	constructor(ast: IEpubCfiPathNode, localPath: EpubCfiResolvedLocalPath) {
		this.ast = ast;
		// Set here although the next call sets it again, because TypeScript does not count
		// assignments made inside a called method as initialization.
		this.#terminal = localPath;
		this.addResolvedLocalPath(localPath);
	}

	addResolvedLocalPath(localPath: EpubCfiResolvedLocalPath): void {
		this.localPaths.push(localPath);
		this.#terminal = localPath;
		this.stepsResolved = localPath.stepsResolved;
		// The resolver clears this flag when it stops at an indirection; a further local path
		// shows that the awaited document has arrived.
		this.indirectionsResolved = true;
	}

	get container(): Node {
		return this.#terminal.container;
	}

	get offset(): number {
		return this.#terminal.offset;
	}

	get documentUrl(): string {
		return this.#terminal.documentUrl;
	}

	get intendedTargetType(): EpubCfiIntendedTargetType {
		return this.#terminal.intendedTargetType;
	}

	get virtualTarget(): EpubCfiVirtualTarget | null {
		return this.#terminal.virtualTarget;
	}

	getDocument(): Document | null {
		return this.#terminal.getDocument();
	}

	getResolverErrors(): IEpubCfiResolverError[] {
		// Errors keep the order in which the local paths were walked, and those of earlier
		// documents stay in the list.
		return this.localPaths.flatMap((localPath) => localPath.resolverErrors);
	}

	getTargetElement(): Element | null {
		return this.#terminal.getTargetElement();
	}

	getTargetNode(): Node | null {
		return this.#terminal.getTargetNode();
	}

	getTerminalLocalPath(): EpubCfiResolvedLocalPath {
		return this.#terminal;
	}

	isMissingXmlIdAssertions(): boolean {
		return this.localPaths.some((localPath) => localPath.missingXmlIdAssertions);
	}

	isRepairedWithXmlIdAssertions(): boolean {
		return this.localPaths.some((localPath) => localPath.repairedWithXmlIdAssertions);
	}

	isTargetingOpfDocument(): boolean {
		return this.#terminal.isOpfDocument;
	}
}
