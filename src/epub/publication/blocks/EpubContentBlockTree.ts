import { getOrCreate } from "../../../core/collections/getOrCreate.ts";
import { childIndexOf } from "../../../core/dom/childIndexOf.ts";
import { rootOf } from "../../../core/dom/documentMembers.ts";
import type {
	ContentBlockDataOptions,
	IContentBlockTree,
	TextPoint,
} from "../../../engine/contracts/content.ts";
import type { DomPosition, IEpubReaderDocument } from "../../contracts.ts";
import { contentRootOf, documentStart, getDocumentEnd } from "../../documents/dom/domPositions.ts";
import type { EpubContentLocation } from "../locations/EpubContentLocation.ts";
import type { EpubLocatorContext } from "../locations/EpubLocatorContext.ts";
import type { ContentBlockHeader } from "./contentBlockHeaders.ts";
import type { DisplayStyles } from "./DisplayStyles.ts";
import { EpubContentBlock } from "./EpubContentBlock.ts";
import { EpubTextLayout } from "./EpubTextLayout.ts";
import { compareNodePaths, type NodePath } from "./nodePaths.ts";

/** A document that nobody holds gets new blocks at each question, but it is the same for some time. */
const textLayouts = new WeakMap<Document, Promise<EpubTextLayout>>();

/** The blocks of one document. Each is made once, when somebody asks for it. */
export class EpubContentBlockTree implements IContentBlockTree {
	readonly #readerDocument: IEpubReaderDocument;
	readonly #sourceDocument: Document;
	readonly #headers: readonly ContentBlockHeader[];
	readonly #locatorContext: EpubLocatorContext;
	readonly #displayStyles: DisplayStyles;
	readonly #blocks = new Map<number, EpubContentBlock>();
	/** Locations are counted from there, blocks from the document element. */
	readonly #contentRootPath: NodePath;
	#topBlocks: readonly EpubContentBlock[] | null = null;

	/** Takes the document as the publication has it, and the headers made from it. */
	constructor(
		readerDocument: IEpubReaderDocument,
		sourceDocument: Document,
		headers: readonly ContentBlockHeader[],
		locatorContext: EpubLocatorContext,
		displayStyles: DisplayStyles,
	) {
		this.#readerDocument = readerDocument;
		this.#sourceDocument = sourceDocument;
		this.#headers = headers;
		this.#locatorContext = locatorContext;
		this.#displayStyles = displayStyles;
		const contentRoot = contentRootOf(sourceDocument);
		const isWholeDocument = !contentRoot || contentRoot === rootOf(sourceDocument);
		this.#contentRootPath = isWholeDocument ? [] : [childIndexOf(contentRoot)];
	}

	/** Forgets the blocks. */
	destroy(): void {
		this.#blocks.clear();
		this.#topBlocks = null;
	}

	fetchTextLayout(): Promise<EpubTextLayout> {
		return getOrCreate(textLayouts, this.#sourceDocument, () => this.#createTextLayout());
	}

	getContentBlockById(id: number): EpubContentBlock | null {
		const header = this.#headers[id];
		return header ? getOrCreate(this.#blocks, id, () => new EpubContentBlock(this, header)) : null;
	}

	getContentBlocks(): readonly EpubContentBlock[] {
		this.#topBlocks ??= this.getBlocks(this.#headers.filter(({ parentId }) => parentId === -1));
		return this.#topBlocks;
	}

	getBlocks(headers: readonly ContentBlockHeader[]): EpubContentBlock[] {
		return headers.flatMap(({ id }) => this.getContentBlockById(id) ?? []);
	}

	/** In document order; their places in the list are their ids. */
	getHeaders(): readonly ContentBlockHeader[] {
		return this.#headers;
	}

	getContentRootPath(): NodePath {
		return this.#contentRootPath;
	}

	getReaderDocument(): IEpubReaderDocument {
		return this.#readerDocument;
	}

	getSourceDocument(): Document {
		return this.#sourceDocument;
	}

	toSerializableData(options?: ContentBlockDataOptions): Record<string, unknown>[] {
		return this.getContentBlocks().map((block) => block.toSerializableData(options));
	}

	createTextLocation(start: TextPoint, end: TextPoint): EpubContentLocation {
		const first = this.getContentBlockById(start.block.getId());
		const last = this.getContentBlockById(end.block.getId());
		return this.createContentLocation(
			first?.findPointBefore(start.offset) ?? documentStart,
			last?.findPointBehind(end.offset - 1) ?? null,
		);
	}

	/** Between places that are counted from the document element; without an end, a point. */
	createContentLocation(start: DomPosition, end: DomPosition | null): EpubContentLocation {
		return this.#locatorContext.createContentLocation(
			this.#toContentPosition(start),
			end && this.#toContentPosition(end),
			this,
		);
	}

	async #createTextLayout(): Promise<EpubTextLayout> {
		const url = this.#readerDocument.getSourceContentDocument().getContentUrl();
		const hidden = await this.#displayStyles.findHiddenElements(this.#sourceDocument, url);
		return new EpubTextLayout(this.#sourceDocument, this.#headers, hidden);
	}

	/** The nearest end of the content for places around it, such as those of a block that is the whole body. */
	#toContentPosition({ path, offset }: DomPosition): DomPosition {
		const depth = this.#contentRootPath.length;
		if (path.length >= depth && compareNodePaths(path.slice(0, depth), this.#contentRootPath) === 0) {
			return { path: path.slice(depth), offset };
		}
		return compareNodePaths([...path, offset], this.#contentRootPath) > 0
			? getDocumentEnd(this.#sourceDocument)
			: documentStart;
	}
}
