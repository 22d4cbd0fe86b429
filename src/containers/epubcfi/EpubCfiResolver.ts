import { childIndexOf } from "../../core/dom/childIndexOf.ts";
import { firstChildOf, isElement, nodeTypeOf, parentOf, rootOf } from "../../core/dom/documentMembers.ts";
import { EpubCfiParser } from "./EpubCfiParser.ts";
import { type CfiPlace, EpubCfiIntendedTargetType } from "./EpubCfiResolvedLocalPath.ts";
import { EpubCfiResolvedPath } from "./EpubCfiResolvedPath.ts";
import { EpubCfiResolvedTarget } from "./EpubCfiResolvedTarget.ts";
import { resolveCfiOffset } from "./resolveCfiOffset.ts";
import { resolveLocalPath } from "./resolveLocalPath.ts";
import type { IEpubCfiLocalPathNode, IEpubCfiPathNode, IEpubCfiRootNode } from "./syntaxTree.ts";

/** The element whose referenced document is needed next. */
export interface IEpubCfiIndirectionTarget {
	documentUrl: string;
	element: Element;
}

/** How far one path of the tree is walked. */
interface Cursor {
	readonly name: "parentPath" | "rangeStartPath" | "rangeEndPath";
	/** Null when nothing is left to walk. */
	ast: IEpubCfiPathNode | null;
	nextIndex: number;
	offsetResolved: boolean;
}

/**
 * Finds the target of a CFI, one document at a time: give it the package document first, then the document
 * that each answer asks for, until the answer is null. Both ends of a range may ask for the same document.
 */
export class EpubCfiResolver {
	readonly #target: EpubCfiResolvedTarget;
	readonly #cursors: Cursor[];

	constructor(cfi: IEpubCfiRootNode | string) {
		const root = typeof cfi === "string" ? EpubCfiParser.parse(cfi) : cfi;
		this.#target = new EpubCfiResolvedTarget(root);
		const names = ["parentPath", "rangeStartPath", "rangeEndPath"] as const;
		this.#cursors = names.map((name) => ({
			name,
			ast: root.parentPath && root[name],
			nextIndex: 0,
			offsetResolved: false,
		}));
	}

	/** Takes a document, a fragment that begins with an element, or an element that has a parent. */
	continueResolving(document: Node, documentUrl: string): IEpubCfiIndirectionTarget | null {
		const place = getRootPlace(document, documentUrl);
		if (!place) {
			const fromPath = this.#getWaiting()?.source?.documentUrl ?? null;
			this.#target.indirectionErrors.push({ from: null, fromPath, target: null, targetPath: documentUrl });
			return null;
		}
		const cursor = this.#cursors.find(({ ast }) => ast);
		if (cursor) {
			this.#resolveNext(cursor, place);
			this.#resolveUpToIndirection(cursor);
			if (cursor.name === "parentPath" && !cursor.ast) {
				for (const rangeCursor of this.#cursors.slice(1)) {
					this.#resolveUpToIndirection(rangeCursor);
				}
			}
		}
		return this.#endStep();
	}

	/** The same object throughout; it grows with every document. */
	getResolvedTarget(): EpubCfiResolvedTarget {
		return this.#target;
	}

	/** For an element whose document cannot be had. */
	skipNextIndirection(): IEpubCfiIndirectionTarget | null {
		this.#giveUp();
		return this.#endStep();
	}

	#resolveUpToIndirection(cursor: Cursor): void {
		while (cursor.ast) {
			const resolved = this.#target[cursor.name];
			if (getNextLocalPath(cursor)?.indirection) {
				if (resolved) {
					resolved.indirectionsResolved = false;
				}
				return;
			}
			const place = resolved ?? this.#target.parentPath;
			if (!place) {
				return;
			}
			this.#resolveNext(cursor, place);
		}
	}

	#resolveNext(cursor: Cursor, place: CfiPlace): void {
		const { ast, name } = cursor;
		if (!ast) {
			return;
		}
		const localPath = resolveLocalPath(getNextLocalPath(cursor) ?? null, place);
		const resolved = this.#target[name];
		if (resolved) {
			resolved.addResolvedLocalPath(localPath);
		} else {
			this.#target[name] = new EpubCfiResolvedPath(ast, localPath);
		}
		cursor.nextIndex++;
		if (cursor.nextIndex >= ast.localPaths.length) {
			cursor.ast = null;
		}
	}

	#endStep(): IEpubCfiIndirectionTarget | null {
		const next = this.#findNextIndirection();
		for (const cursor of this.#cursors) {
			const resolved = this.#target[cursor.name];
			if (resolved && !cursor.ast && !cursor.offsetResolved) {
				cursor.offsetResolved = true;
				resolveCfiOffset(resolved);
			}
		}
		return next;
	}

	#findNextIndirection(): IEpubCfiIndirectionTarget | null {
		for (let waiting = this.#getWaiting(); waiting; waiting = this.#getWaiting()) {
			const { source } = waiting;
			const element = source?.getTargetElement();
			if (source && element) {
				return { documentUrl: source.documentUrl, element };
			}
			this.#target.indirectionErrors.push({
				from: source?.getTargetNode() ?? null,
				fromPath: source?.documentUrl ?? null,
				target: null,
				targetPath: null,
			});
			this.#giveUp();
		}
		return null;
	}

	/** The first path that waits for a document, with the path that leads to it. */
	#getWaiting(): { source: EpubCfiResolvedPath | null } | null {
		const cursor = this.#cursors.find((each) => getNextLocalPath(each)?.indirection);
		return cursor ? { source: this.#target[cursor.name] ?? this.#target.parentPath } : null;
	}

	/** Without the parent path there is nothing that the range paths could start from. */
	#giveUp(): void {
		const cursor = this.#cursors.find(({ ast }) => ast);
		if (!cursor) {
			return;
		}
		for (const given of cursor.name === "parentPath" ? this.#cursors : [cursor]) {
			given.ast = null;
		}
		const resolved = this.#target[cursor.name];
		if (resolved) {
			resolved.indirectionsResolved = false;
			resolved.stepsResolved = false;
		}
	}
}

function getNextLocalPath({ ast, nextIndex }: Cursor): IEpubCfiLocalPathNode | undefined {
	return ast?.localPaths[nextIndex];
}

function getRootPlace(document: Node, documentUrl: string): CfiPlace | null {
	let root: Node | null = document;
	if (nodeTypeOf(document) === 9) {
		root = rootOf(document as Document);
	} else if (nodeTypeOf(document) === 11) {
		root = firstChildOf(document);
	}
	const container = isElement(root) ? parentOf(root) : null;
	if (!root || !container) {
		return null;
	}
	return {
		documentUrl,
		container,
		offset: childIndexOf(root),
		intendedTargetType: EpubCfiIntendedTargetType.ELEMENT,
		virtualTarget: null,
	};
}
