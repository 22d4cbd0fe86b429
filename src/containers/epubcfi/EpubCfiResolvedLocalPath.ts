import {
	childNodesOf,
	isElement,
	localNameOf,
	nodeTypeOf,
	ownerDocumentOf,
	rootOf,
} from "../../core/dom/documentMembers.ts";
import type { EpubCfiStepNode, IEpubCfiLocalPathNode, IEpubCfiXmlIdAssertionNode } from "./syntaxTree.ts";

/** What the last step of a path asks for. */
export const EpubCfiIntendedTargetType = { ELEMENT: "ELEMENT", TEXT: "TEXT" } as const;
export type EpubCfiIntendedTargetType =
	(typeof EpubCfiIntendedTargetType)[keyof typeof EpubCfiIntendedTargetType];

/** A place before or after all children of an element. */
export const EpubCfiVirtualTarget = { FIRST_CHILD: "FIRST_CHILD", LAST_CHILD: "LAST_CHILD" } as const;
export type EpubCfiVirtualTarget = (typeof EpubCfiVirtualTarget)[keyof typeof EpubCfiVirtualTarget];

export const EpubCfiResolverErrorType = {
	XML_ID_ASSERTION_FAILED: "XML_ID_ASSERTION_FAILED",
	STEP_VALUE_OUT_OF_BOUNDS: "STEP_VALUE_OUT_OF_BOUNDS",
} as const;
export type EpubCfiResolverErrorType =
	(typeof EpubCfiResolverErrorType)[keyof typeof EpubCfiResolverErrorType];

export interface IEpubCfiResolverError {
	type: EpubCfiResolverErrorType;
	documentUrl: string;
	/** Where the step stood. */
	node: Node;
	errorData: EpubCfiStepNode | IEpubCfiXmlIdAssertionNode;
}

/** A place in a document, as far as a CFI has led to it. */
export interface CfiPlace {
	documentUrl: string;
	container: Node;
	offset: number;
	intendedTargetType: EpubCfiIntendedTargetType;
	virtualTarget: EpubCfiVirtualTarget | null;
}

/** One local path, resolved inside one document. */
export class EpubCfiResolvedLocalPath implements CfiPlace {
	/** Null when the path had no steps to walk. */
	readonly ast: IEpubCfiLocalPathNode | null;
	readonly documentUrl: string;
	container: Node;
	offset: number;
	intendedTargetType: EpubCfiIntendedTargetType;
	virtualTarget: EpubCfiVirtualTarget | null;
	readonly resolverErrors: IEpubCfiResolverError[] = [];
	stepsResolved = true;
	/** An element with an id was reached by a step that doesn't name it. */
	missingXmlIdAssertions = false;
	/** An id led to another element than the steps. */
	repairedWithXmlIdAssertions = false;

	constructor(ast: IEpubCfiLocalPathNode | null, place: CfiPlace) {
		this.ast = ast;
		this.documentUrl = place.documentUrl;
		this.container = place.container;
		this.offset = place.offset;
		this.intendedTargetType = place.intendedTargetType;
		this.virtualTarget = place.virtualTarget;
	}

	get isOpfDocument(): boolean {
		const document = this.getDocument();
		const root = document && rootOf(document);
		return root !== null && localNameOf(root) === "package";
	}

	createResolverError(
		type: EpubCfiResolverErrorType,
		node: Node,
		errorData: IEpubCfiResolverError["errorData"],
	): void {
		this.resolverErrors.push({ type, documentUrl: this.documentUrl, node, errorData });
	}

	getDocument(): Document | null {
		return getDocumentOf(this.container);
	}

	getTargetNode(): Node | null {
		if (this.virtualTarget) {
			return null;
		}
		return hasChildren(this.container) ? (childNodesOf(this.container)[this.offset] ?? null) : this.container;
	}

	getTargetElement(): Element | null {
		if (this.intendedTargetType !== EpubCfiIntendedTargetType.ELEMENT || !hasChildren(this.container)) {
			return null;
		}
		const node = this.getTargetNode();
		return isElement(node) ? node : null;
	}
}

export function getDocumentOf(node: Node): Document | null {
	return nodeTypeOf(node) === 9 ? (node as Document) : ownerDocumentOf(node);
}

/** Elements, documents and fragments. */
function hasChildren(node: Node): boolean {
	const type = nodeTypeOf(node);
	return type === 1 || type === 9 || type === 11;
}
