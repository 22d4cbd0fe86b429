/*
 * Wraps a CFI syntax tree as a selector that can be collapsed, joined with another into a range,
 * and written out as text. Each change works on a copy made by `copyStart` or `copyEnd` and ends
 * in a new selector, so selectors can share a tree as long as nobody edits it.
 */
import { FragmentSelector } from "../../core/locators/FragmentSelector.ts";
import { FragmentSpecificationIri, type ISelector } from "../../core/locators/ISelector.ts";
import { joinPositions } from "./cfiRange.ts";
import { EpubCfiBuilder } from "./EpubCfiBuilder.ts";
import { EpubCfiStringifier } from "./EpubCfiStringifier.ts";
import { EpubCfiUtils } from "./EpubCfiUtils.ts";
import type { IEpubCfiRootNode } from "./syntaxTree.ts";

/** A position or a range in an EPUB. A range is one CFI, not a selector of two selectors. */
export class EpubCfiSelector extends FragmentSelector {
	readonly #root: IEpubCfiRootNode;
	/**
	 * Filled by the first `getValue` call and never renewed, so a later change to the tree would
	 * not show in the text.
	 */
	#value: string | null = null;

	/** The tree must not change afterwards. */
	constructor(root: IEpubCfiRootNode) {
		super();
		this.#root = root;
	}

	override collapseToStart(): EpubCfiSelector {
		return this.isRangeSelector() ? new EpubCfiSelector(copyStart(this.#root)) : this;
	}

	override collapseToEnd(): EpubCfiSelector {
		return this.isRangeSelector() ? new EpubCfiSelector(copyEnd(this.#root)) : this;
	}

	override createRangeSelectorTo(other: ISelector): EpubCfiSelector | null {
		if (!(other instanceof EpubCfiSelector)) {
			return null;
		}
		// Either selector may itself be a range: the result runs from the start of this one to the
		// end of the other. It is null if either copy lacks a parent path.
		const start = copyStart(this.#root).parentPath;
		const end = copyEnd(other.#root).parentPath;
		return start && end && new EpubCfiSelector(joinPositions(start, end));
	}

	override getFragmentSpecificationIri(): string {
		return FragmentSpecificationIri.EPUB3;
	}

	override getRefinementSelectors(): readonly ISelector[] {
		return [];
	}

	getRootNode(): IEpubCfiRootNode {
		// This is the selector's own tree, not a copy, so callers may read it but must not change
		// it.
		return this.#root;
	}

	override getValue(): string {
		this.#value ??= EpubCfiStringifier.stringifyRootNode(this.#root);
		return this.#value;
	}

	override isRangeSelector(): boolean {
		return this.#root.rangeEndPath !== null;
	}
}

function copyStart(root: IEpubCfiRootNode): IEpubCfiRootNode {
	const builder = new EpubCfiBuilder(EpubCfiUtils.copyRootNode(root));
	builder.collapseToStart();
	return builder.getEpubCfiRootNode();
}

function copyEnd(root: IEpubCfiRootNode): IEpubCfiRootNode {
	const builder = new EpubCfiBuilder(EpubCfiUtils.copyRootNode(root));
	builder.collapseToEnd();
	return builder.getEpubCfiRootNode();
}
