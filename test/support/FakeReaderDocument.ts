/*
 * Simulates a document whose loading, page count, speed and failures are set by options, and
 * records what was asked of it. Making a page, making an iterator and estimating the number of
 * pages all pass through one opening step that notes the context, waits and may fail. An iterator
 * cuts pages lazily and keeps them, so looking up a location and stepping forward share the same
 * pages. Locations and pages take their document index and page numbers from here.
 */
import { Locator } from "../../src/core/locators/Locator.ts";
import { ContentDocumentLayout, PageSpreadSlot } from "../../src/core/publication/enumerations.ts";
import type { IContentDocument } from "../../src/core/publication/IPublication.ts";
import { URL } from "../../src/core/url/URL.ts";
import type { IReaderDocument } from "../../src/engine/contracts/publication.ts";
import { EmptyContentBlockTree } from "../../src/engine/EmptyContentBlockTree.ts";
import type {
	IRenderableDocumentContext,
	IRenderableDocumentPage,
	IRenderableDocumentPageIterator,
	OverlayRects,
} from "../../src/engine/view/renderableTypes.ts";
import { FakeContentLocation } from "./FakeContentLocation.ts";
import { FakePage } from "./FakePage.ts";
import type { FakeReaderPublication } from "./FakeReaderPublication.ts";

export interface FakeReaderDocumentOptions {
	/** Blocks the thread for so long for each page that is cut. */
	cuttingTimeMs?: number;
	/** What loading the document fails with. */
	error?: unknown;
	/** Cutting fails at this page, with an error. */
	brokenPage?: number;
	/** Pages are cut one by one, and the next waits until it may come. */
	isPageReady?: (pageIndex: number) => boolean;
	/** Where a location, such as "0:1-0:2", lies on each of the pages. */
	measure?: (location: string) => OverlayRects | Promise<OverlayRects>;
	pages?: number;
	renderable?: boolean;
	/** False for a fixed page. */
	reflowable?: boolean;
	/** Pages render at once by default; for ever with Infinity, until their `completeRendering` is called. */
	renderingTimeMs?: number;
	slot?: PageSpreadSlot;
	/** Loading waits for it. */
	wait?: () => Promise<void>;
}

export class FakeReaderDocument implements IReaderDocument {
	readonly options: FakeReaderDocumentOptions;
	/** Every page ever made, in order. */
	readonly pagesMade: FakePage[] = [];
	/**
	 * One entry for each opening, also for those that fail later, because it is added before the
	 * waiting.
	 */
	readonly contexts: IRenderableDocumentContext[] = [];
	/** Iterators made and not yet destroyed. */
	openIterators = 0;
	readonly #publication: FakeReaderPublication;
	readonly #index: number;
	readonly #source: IContentDocument;

	constructor(publication: FakeReaderPublication, index: number, options: FakeReaderDocumentOptions) {
		this.options = options;
		this.#publication = publication;
		this.#index = index;
		// Layout and URL are worked out on demand from the document itself, so both views of it
		// agree.
		this.#source = {
			getContentUrl: () => new URL(this.getLocator().getSourceUrl()),
			getIndexInSpine: () => index,
			getLayout: () =>
				this.isReflowable() ? ContentDocumentLayout.REFLOWABLE : ContentDocumentLayout.PRE_PAGINATED,
			getPageSpreadSlot: () => options.slot ?? PageSpreadSlot.AUTO,
			getPublication: () => publication.source,
			toJSON: () => ({}),
		};
	}

	async createRenderableDocument(context: IRenderableDocumentContext): Promise<IRenderableDocumentPage> {
		await this.#open(context);
		// One page covers the whole document: with `pages` at 3 it starts at 0 and ends at 3.
		return this.#makePage(0, this.options.pages ?? 1);
	}

	async createRenderableDocumentPageIterator(
		context: IRenderableDocumentContext,
	): Promise<IRenderableDocumentPageIterator> {
		await this.#open(context);
		// Counted after the opening, so a failed one leaves no iterator behind in the number.
		this.openIterators++;
		return this.#createIterator(this.options.pages ?? 1);
	}

	fetchContentBlockTree = async () => new EmptyContentBlockTree(this);
	fetchContentBlocks = async () => [];
	fetchContentLocationForEntireDocument = async () =>
		FakeContentLocation.create(this, 0, this.options.pages ?? 1);
	fetchEstimatedHeight = async () => (this.options.pages ?? 1) * 800;
	fetchEstimatedNumberOfPages = async (context: IRenderableDocumentContext) => {
		await this.#open(context);
		return this.options.pages ?? 1;
	};
	fetchLocatorForContentBlockData = async () => this.getLocator();
	fetchViewportDimensions = async () => null;
	getAvailableSyncMediaFormats = () => [];
	getContentLocation = () => FakeContentLocation.create(this, 0);
	getIndexInSpine = () => this.#index;
	/**
	 * The index makes the URL unique in the publication, which `FakeContentLocation.fromLocator`
	 * needs to find the document again.
	 */
	getLocator = () => new Locator(`${this.#publication.getDefaultLocatorUrl()}${this.#index}.xhtml`, []);
	getReaderPublication = () => this.#publication;
	getSourceContentDocument = () => this.#source;
	isReflowable = () => this.options.reflowable ?? true;
	isRenderable = () => this.options.renderable ?? true;
	toJSON = () => ({ index: this.#index });

	async #open(context: IRenderableDocumentContext): Promise<void> {
		this.contexts.push(context);
		await this.options.wait?.();
		// Compares with undefined, so that even null or an empty string can serve as the error.
		if (this.options.error !== undefined) {
			throw this.options.error;
		}
	}

	#makePage(pageIndex: number, end = pageIndex + 1): FakePage {
		const page = new FakePage(this, pageIndex, end);
		this.pagesMade.push(page);
		return page;
	}

	#createIterator(numberOfPages: number): IRenderableDocumentPageIterator {
		// The position in this list is the page index. A page that was skipped before being cut
		// holds its place with null.
		const pages: (FakePage | null)[] = [];
		let nextIndex = 0;
		let destroyed = false;
		// Cuts the page after the last one. A failure adds nothing to the list, so another attempt
		// fails at the same page.
		const cut = (skipped: boolean) => {
			if (pages.length === this.options.brokenPage) {
				throw new Error("broken page");
			}
			const end = performance.now() + (this.options.cuttingTimeMs ?? 0);
			while (performance.now() < end) {}
			pages.push(skipped ? null : this.#makePage(pages.length));
		};
		// Moves on by one page, or returns false at the end and after destruction. It cuts only at
		// the front of the list; pages that a location lookup has already cut are reused. The
		// index rises last, so it stays put if cutting throws.
		const advance = (skipped: boolean) => {
			if (destroyed || nextIndex >= numberOfPages) {
				return false;
			}
			if (nextIndex === pages.length) {
				cut(skipped);
			}
			nextIndex++;
			return true;
		};
		return {
			// A repeated call must not lower the count again. The pages belong to the iterator, so
			// those already handed out by `next` are destroyed too.
			destroy: () => {
				if (!destroyed) {
					destroyed = true;
					this.openIterators--;
				}
				for (const page of pages) {
					page?.destroy();
				}
			},
			getPageIteratorContentLocation: (location) => {
				const start = Math.floor((location as FakeContentLocation).getStartIn(this));
				const pageIndex = Math.min(start, numberOfPages - 1);
				// Cuts ahead as far as needed without moving `nextIndex`. With 5 pages, a start at
				// 2.5 cuts up to index 2, while a start at 7 is held to the last index, 4.
				while (pages.length <= pageIndex) {
					cut(false);
				}
				return { getStartPageIndex: () => pageIndex, getEndPageIndex: () => pageIndex, isRange: () => false };
			},
			hasNext: () => !destroyed && nextIndex < numberOfPages,
			// Asks about the page that `next` would return. `next` itself doesn't ask, so the
			// caller has to wait for true.
			prepareNext: () => this.options.isPageReady?.(nextIndex) ?? true,
			// `advance` has already raised the index, so the page just passed lies one before it.
			next: () => (advance(false) ? (pages[nextIndex - 1] ?? null) : null),
			skipNext: () => advance(true),
		};
	}
}
