import type { DevHost, HostError } from "./DevHost.ts";

export type ContentsEntry = { depth: number; label: string; locator: unknown };
type NavigationItem = { id: number; children: NavigationItem[]; locator: unknown; textContent: string };
type Collection = { type: string; children: NavigationItem[] };
type Link = { internalNavigation: boolean; locator: unknown };

/** An EPUB lists its titles, a PDF has one at most. */
type Titles = { all?: { content: { value: string } }[]; titleIndexes?: number[]; title?: string | null };
export interface LoadResponse {
	publicationId: number;
	publication: { hashSignature: string; metadata: Titles; type: string };
	readerPublication: { spine: { availableSyncMediaFormats?: string[]; reflowable?: boolean }[] };
}

/** Colours of the paper, the ink, the ground of what the book sets light on dark, and links. */
const palettes: Record<string, string[]> = {
	night: ["#121212", "#ddd", "#222", "#8ab4f8"],
	sepia: ["#f6ecd9", "#3d2f20", "#5b4636", "#8a4b08"],
};
const roomForTwo = "(min-width: 700px) and (orientation: landscape)";

/** What a reading app does with the protocol: open a book, turn its pages, change its look. */
export class BookHost {
	title = "";
	/** The same whenever this file is opened. */
	signature = "";
	publicationId = -1;
	documents: { publicationId: number; readerDocumentIndex: number }[] = [];
	/** The last state that the view reported. */
	viewData: Record<string, unknown> = {};
	/** Shows around and between pages. */
	pageColour = "#fff";

	readonly #host: DevHost;
	#nextSourceId = 1;
	#rendererIds: number[] = [];
	#nextRendererId = 1;
	#hasFlowingText = true;
	/** By the id of their entry. */
	readonly #contents = new Map<number | undefined, ContentsEntry>();
	/** Counts the ways to another place, after which a turn that was asked for before makes no sense. */
	#jumps = 0;
	#lastTurn: Promise<unknown> = Promise.resolve();

	constructor(host: DevHost) {
		this.#host = host;
		host.view.on("ModelStateDataChanged", ({ viewData }: Pick<BookHost, "viewData">) => {
			this.viewData = viewData;
		});
		host.view.on("NavigationIntent", ({ navigationIntentEvent: link }: { navigationIntentEvent: Link }) => {
			if (link.internalNavigation) {
				this.goTo(link.locator).catch(() => {});
			}
		});
	}

	async load(bytes: Blob, options: object = {}): Promise<LoadResponse> {
		const dataSourceId = this.#nextSourceId++;
		this.#host.addSource(dataSourceId, bytes);
		const source = { dataSourceId, dataSourceSize: bytes.size };
		const isPdf = (await bytes.slice(0, 1024).text()).includes("%PDF-");
		const book = await this.#host.engine.request<LoadResponse>(
			isPdf ? "LoadPdf" : "LoadEpub",
			isPdf
				? { ...source, pdfPublicationOptions: options, pdfReaderPublicationOptions: {} }
				: { ...source, encryptionMethodNames: [], epubReaderPublicationOptions: options },
		);
		const { all, titleIndexes, title } = book.publication.metadata;
		this.title = all?.[titleIndexes?.[0] ?? -1]?.content.value ?? title ?? book.publication.type;
		this.signature = book.publication.hashSignature;
		this.publicationId = book.publicationId;
		this.#hasFlowingText = book.readerPublication.spine.some(({ reflowable }) => reflowable);
		return book;
	}

	/** Loads the book and shows its start, or the given stored position. */
	async open(bytes: Blob, position?: unknown, options?: object): Promise<LoadResponse> {
		this.close();
		const book = await this.load(bytes, options);
		this.setReaderDocuments(book);
		await (position ? this.goTo(position) : this.goToStart());
		return book;
	}

	close(publicationId = this.publicationId): void {
		this.#jumps++;
		if (publicationId >= 0) {
			// The view lets go of the documents first: the engine complains about publications in use.
			this.#host.view.notify("SetReaderDocuments", { readerPublicationDocumentIndexes: [] });
			this.#host.engine.notify("UnloadPublication", { publicationId });
		}
		this.publicationId = -1;
	}

	setReaderDocuments({ publicationId, readerPublication: { spine } }: LoadResponse): void {
		this.publicationId = publicationId;
		this.documents = spine.map((_, readerDocumentIndex) => ({ publicationId, readerDocumentIndex }));
		this.#host.view.notify("SetReaderDocuments", { readerPublicationDocumentIndexes: this.documents });
	}

	/** "AUTOMATIC" shows two pages where the window has room for them, and one elsewhere. */
	setRenderer(type: string, options: object = {}): void {
		const former = this.#rendererIds;
		// Of all that suit the window the view takes the one with the largest pages. Flowing text fills any page.
		const types =
			type === "AUTOMATIC"
				? { SPREAD_SWIPE: roomForTwo, SINGLE_PAGE_SWIPE: this.#hasFlowingText ? null : "all" }
				: { [type]: null };
		// Flowing text fills the screen instead of taking the shape of the cover.
		const look = { ignoreAspectRatio: true, pageBackgroundColor: this.pageColour, ...options };
		this.#rendererIds = Object.entries(types).map(([name, mediaQueryRule]) => {
			const configuration = { rendererId: this.#nextRendererId++, type: name, options: look };
			this.#host.view.notify("AddRenderer", { configuration, mediaQueryRule });
			return configuration.rendererId;
		});
		for (const rendererId of former) {
			this.#host.view.notify("RemoveRenderer", { rendererId });
		}
	}

	setLook(fontSizeScaleFactor: number, paletteName: string): void {
		const [backgroundLight = "#fff", foregroundDark, backgroundDark, accent] = palettes[paletteName] ?? [];
		const palette = { accent, backgroundDark, backgroundLight, foregroundDark, foregroundLight: "#fff" };
		this.pageColour = backgroundLight;
		const options = { pageBackgroundColor: this.pageColour };
		for (const rendererId of this.#rendererIds) {
			this.#host.view.notify("SetRendererOptions", { configuration: { rendererId, options } });
		}
		// Without a palette the book has its own colours.
		const publicationStyleOptions = { fontSizeScaleFactor, palette: accent ? palette : null };
		this.#host.view.notify("SetViewOptions", { options: { publicationStyleOptions } });
	}

	goTo = (locator: unknown) => this.#jump("GoTo", { locator });
	goToStart = () => this.#jump("GoToStart");
	next = () => this.#turn("Next", "atEnd");
	previous = () => this.#turn("Previous", "atStart");

	#jump(request: string, fields?: object): Promise<unknown> {
		this.#jumps++;
		return this.#host.view.request(request, fields);
	}

	/** Arabic books and many Japanese ones go on to the left. */
	turnTowards(side: "left" | "right"): void {
		const forward = this.viewData.pageProgressionDirection === "RTL" ? "left" : "right";
		(side === forward ? this.next() : this.previous()).catch(() => {});
	}

	/** The view refuses to turn while it turns or still makes the page, so quick taps wait for one another. */
	#turn(way: "Next" | "Previous", end: "atEnd" | "atStart"): Promise<unknown> {
		const jumps = this.#jumps;
		const turn = this.#lastTurn.then(async () => {
			while (jumps === this.#jumps) {
				const { [`canPerform${way}`]: isPossible, [end]: isLast, visibleContentRendering } = this.viewData;
				if (!visibleContentRendering && (isPossible || isLast)) {
					try {
						return await this.#host.view.request(way);
					} catch (error) {
						// The view may have begun something since its last news.
						if ((error as HostError).errorType !== "ABORTED" || isLast) {
							throw error;
						}
					}
				}
				await new Promise<void>((resolve) => {
					const stopListening = this.#host.listen(() => resolve(stopListening()));
				});
			}
			return null;
		});
		this.#lastTurn = turn.catch(() => {});
		return turn;
	}

	/** Undefined where no chapter of the contents begins before the place, and when the book is closed meanwhile. */
	async fetchChapter(locator: unknown): Promise<ContentsEntry | undefined> {
		const options = { collectionTypes: ["TOC"], greedy: true };
		const question = { publicationId: this.publicationId, locator, options };
		type Answer = { result: Record<"itemsBefore" | "itemsInRange", { navigationItemId: number }[]> };
		const { publication } = this.#host;
		const answer = publication.request<Answer>("FetchNavigationItemReferences", question);
		const { itemsBefore, itemsInRange } = (await answer.catch(() => null))?.result ?? {};
		return this.#contents.get((itemsInRange?.[0] ?? itemsBefore?.slice(-1)[0])?.navigationItemId);
	}

	async fetchContents(): Promise<ContentsEntry[]> {
		const { publicationId } = this;
		type Answer = { publicationNavigation: { navigationCollections: Collection[] } };
		const answer = await this.#host.publication.request<Answer>("Navigation", { publicationId });
		const { navigationCollections } = answer.publicationNavigation;
		this.#contents.clear();
		const add = (items: readonly NavigationItem[], depth: number) => {
			for (const { children, id, locator, textContent } of items) {
				this.#contents.set(id, { depth, label: textContent, locator });
				add(children, depth + 1);
			}
		};
		add(navigationCollections.find(({ type }) => type === "TOC")?.children ?? [], 0);
		return [...this.#contents.values()].filter(({ locator }) => locator);
	}
}
