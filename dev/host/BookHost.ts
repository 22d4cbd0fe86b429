import type { DevHost, HostError } from "./DevHost.ts";

export interface ContentsEntry {
	depth: number;
	label: string;
	locator: unknown;
}

interface NavigationItem {
	id: number;
	children: NavigationItem[];
	locator: unknown;
	textContent: string;
}

interface TapEvent {
	mediaResource: { mediaTypeCategory: string } | null;
	readerDocumentEventState: string;
	relativeClientX: number;
	target: { frameworkComponent: string; nodeData?: TappedElement | null } | null;
}

interface TappedElement {
	nodeName: string;
	parent: TappedElement | null;
}

export interface LoadResponse {
	publicationId: number;
	publication: {
		type: string;
		/** An EPUB lists its titles, a PDF has one at most. */
		metadata: { all?: { content: { value: string } }[]; titleIndexes?: number[]; title?: string | null };
	};
	readerPublication: { defaultLocatorUrl: string; spine: { availableSyncMediaFormats?: string[] }[] };
}

const palettes: Record<string, { backgroundLight: string; [colour: string]: string } | null> = {
	book: null,
	night: {
		backgroundLight: "#121212",
		backgroundDark: "#222",
		foregroundDark: "#ddd",
		foregroundLight: "#fff",
		accent: "#8ab4f8",
	},
	sepia: {
		backgroundLight: "#f6ecd9",
		backgroundDark: "#5b4636",
		foregroundDark: "#3d2f20",
		foregroundLight: "#f6ecd9",
		accent: "#8a4b08",
	},
};

/** What a reading app does with the protocol: open a book, turn its pages, change its look. */
export class BookHost {
	title = "";
	publicationId = -1;
	/** The last state that the view reported. */
	viewData: Record<string, unknown> = {};

	readonly #host: DevHost;
	#nextSourceId = 1;
	#rendererId = 0;
	#rendererOptions: object = {};
	/** Shows around and between pages. */
	pageColour = "#fff";
	/** By the id of their entry in the contents. */
	readonly #chapterTitles = new Map<number, string>();
	/** Counts the ways to another place, after which a turn that was asked for before makes no sense. */
	#jumps = 0;
	#lastTurn: Promise<unknown> = Promise.resolve();
	#hasSelection = false;

	constructor(host: DevHost) {
		this.#host = host;
		host.listen((notification) => {
			switch (notification.type) {
				case "IViewModelStateDataChangedNotification":
					this.viewData = notification.viewData as Record<string, unknown>;
					break;
				case "IViewNavigationIntentNotification": {
					const event = notification.navigationIntentEvent as {
						internalNavigation: boolean;
						locator: unknown;
					};
					if (event.internalNavigation) {
						this.goTo(event.locator).catch(() => {});
					}
					break;
				}
				case "IViewSelectionChangedNotification":
					this.#hasSelection = (notification.selectionChangedEvent as { isRange: boolean }).isRange;
					break;
				case "IViewMouseEngineEventNotification":
					this.#handleTap(notification.mouseEngineEvent as TapEvent);
					break;
				case "IViewKeyboardEngineEventNotification":
					this.handleKey(notification.event as { key: string; type: string });
					break;
			}
		});
	}

	handleKey({ key, type }: { key: string; type: string }): void {
		if (type === "keydown" && (key === "ArrowRight" || key === "ArrowLeft")) {
			this.#turnTowards(key === "ArrowRight" ? "right" : "left");
		}
	}

	/** The edges of the screen turn the page, unless something lies there that is tapped for itself or a selection ends there. */
	#handleTap({ mediaResource, readerDocumentEventState, relativeClientX, target }: TapEvent): void {
		const isTaken =
			target?.frameworkComponent === "READER_VIEW_ANNOTATION" ||
			readerDocumentEventState !== "NOT_PROCESSED" ||
			isInField(target?.nodeData) ||
			/^(?:audio|video)/.test(mediaResource?.mediaTypeCategory ?? "");
		// Where text is scrolled, the next page is the next chapter.
		const canTurn = !this.#hasSelection && !this.viewData.scrollState;
		if (!isTaken && canTurn && Math.abs(relativeClientX - 0.5) > 0.35) {
			this.#turnTowards(relativeClientX > 0.5 ? "right" : "left");
		}
	}

	/** Arabic books and many Japanese ones go on to the left. */
	#turnTowards(side: "left" | "right"): void {
		const forward = this.viewData.pageProgressionDirection === "RTL" ? "left" : "right";
		(side === forward ? this.next() : this.previous()).catch(() => {});
	}

	async start(renderer = "SINGLE_PAGE_SWIPE", webClientOptions = {}): Promise<void> {
		await this.#host.ready;
		this.#host.notify("READING_SYSTEM_ENGINE", "IReadingSystemEngineConfigurationNotification", {
			useTouchEventsOnIos: false,
			webClientOptions: {
				enableNativeDataSourceRequests: false,
				useCustomProtocolsForRequestInterception: false,
				...webClientOptions,
			},
		});
		this.setRenderer(renderer);
	}

	async load(bytes: Blob, options: object = {}): Promise<LoadResponse> {
		const sourceId = this.#nextSourceId++;
		this.#host.addSource(sourceId, bytes);
		const isPdf = (await bytes.slice(0, 1024).text()).includes("%PDF-");
		const source = { dataSourceId: sourceId, dataSourceSize: bytes.size };
		const response = await (isPdf
			? this.#host.request<LoadResponse>("READING_SYSTEM_ENGINE", "IReadingSystemEngineLoadPdfRequest", {
					...source,
					pdfPublicationOptions: options,
					pdfReaderPublicationOptions: {},
				})
			: this.#host.request<LoadResponse>("READING_SYSTEM_ENGINE", "IReadingSystemEngineLoadEpubRequest", {
					...source,
					encryptionMethodNames: [],
					epubReaderPublicationOptions: options,
				}));
		this.publicationId = response.publicationId;
		const { all, titleIndexes, title } = response.publication.metadata;
		this.title = all?.[titleIndexes?.[0] ?? -1]?.content.value ?? title ?? response.publication.type;
		return response;
	}

	/** Loads the book and shows its start, or the given stored position. */
	async open(bytes: Blob, position?: unknown, options?: object): Promise<LoadResponse> {
		this.close();
		const response = await this.load(bytes, options);
		this.setReaderDocuments(response);
		await (position ? this.goTo(position) : this.goToStart());
		return response;
	}

	close(): void {
		this.#jumps++;
		if (this.publicationId < 0) {
			return;
		}
		// The view lets go of the documents first: the engine complains about publications in use.
		this.#host.notify("VIEW", "IViewSetReaderDocumentsNotification", {
			readerPublicationDocumentIndexes: [],
		});
		this.#host.notify("READING_SYSTEM_ENGINE", "IReadingSystemEngineUnloadPublicationNotification", {
			publicationId: this.publicationId,
		});
		this.publicationId = -1;
	}

	setReaderDocuments({ publicationId, readerPublication }: LoadResponse): void {
		this.#host.notify("VIEW", "IViewSetReaderDocumentsNotification", {
			readerPublicationDocumentIndexes: readerPublication.spine.map((_, readerDocumentIndex) => ({
				publicationId,
				readerDocumentIndex,
			})),
		});
	}

	setRenderer(type: string, options: object = {}): void {
		const last = this.#rendererId;
		this.#rendererId++;
		// Flowing text fills the screen instead of taking the shape of the cover.
		this.#rendererOptions = { ignoreAspectRatio: true, pageBackgroundColor: this.pageColour, ...options };
		this.#host.notify("VIEW", "IViewAddRendererNotification", {
			configuration: { rendererId: this.#rendererId, type, options: this.#rendererOptions },
			mediaQueryRule: null,
		});
		if (last > 0) {
			this.#host.notify("VIEW", "IViewSetActiveRendererNotification", { rendererId: this.#rendererId });
			this.#host.notify("VIEW", "IViewRemoveRendererNotification", { rendererId: last });
		}
	}

	setLook(fontScale: number, palette: string): void {
		this.pageColour = palettes[palette]?.backgroundLight ?? "#fff";
		this.#rendererOptions = { ...this.#rendererOptions, pageBackgroundColor: this.pageColour };
		this.#host.notify("VIEW", "IViewSetRendererOptionsNotification", {
			configuration: { rendererId: this.#rendererId, options: this.#rendererOptions },
		});
		this.#host.notify("VIEW", "IViewSetViewOptionsNotification", {
			options: {
				publicationStyleOptions: { fontSizeScaleFactor: fontScale, palette: palettes[palette] ?? null },
			},
		});
	}

	goTo(locator: unknown): Promise<unknown> {
		this.#jumps++;
		return this.#host.request("VIEW", "IViewGoToRequest", { locator });
	}

	goToStart(): Promise<unknown> {
		this.#jumps++;
		return this.#host.request("VIEW", "IViewGoToStartRequest");
	}

	next(): Promise<unknown> {
		return this.#turn("IViewNextRequest");
	}

	previous(): Promise<unknown> {
		return this.#turn("IViewPreviousRequest");
	}

	/** The view refuses to turn while it turns or still makes the page, so quick taps wait for one another. */
	#turn(type: "IViewNextRequest" | "IViewPreviousRequest"): Promise<unknown> {
		const jumps = this.#jumps;
		const turn = this.#lastTurn.then(() => this.#performTurn(type, jumps));
		this.#lastTurn = turn.catch(() => {});
		return turn;
	}

	async #performTurn(type: "IViewNextRequest" | "IViewPreviousRequest", jumps: number): Promise<unknown> {
		while (jumps === this.#jumps) {
			const [isPossible, isLast] =
				type === "IViewNextRequest"
					? [this.viewData.canPerformNext, this.viewData.atEnd]
					: [this.viewData.canPerformPrevious, this.viewData.atStart];
			if (!this.viewData.visibleContentRendering && (isPossible || isLast)) {
				try {
					return await this.#host.request("VIEW", type);
				} catch (error) {
					// The view may have begun something since its last news.
					if ((error as HostError).errorType !== "ABORTED" || isLast) {
						throw error;
					}
				}
			}
			await this.#waitForNews();
		}
		return null;
	}

	#waitForNews(): Promise<void> {
		return new Promise((resolve) => {
			const stopListening = this.#host.listen(() => {
				stopListening();
				resolve();
			});
		});
	}

	/** Empty where no chapter of the contents begins before the place. */
	async fetchChapterTitle(locator: unknown): Promise<string> {
		const { result } = await this.#host.request<{
			result: Record<"itemsBefore" | "itemsInRange", { navigationItemId: number }[]>;
		}>("READER_PUBLICATION", "IReaderPublicationFetchNavigationItemReferencesRequest", {
			publicationId: this.publicationId,
			locator,
			options: { collectionTypes: ["TOC"], greedy: true },
		});
		const item = result.itemsInRange[0] ?? result.itemsBefore[result.itemsBefore.length - 1];
		return (item && this.#chapterTitles.get(item.navigationItemId)) ?? "";
	}

	async fetchContents(): Promise<ContentsEntry[]> {
		const { publicationNavigation } = await this.#host.request<{
			publicationNavigation: { navigationCollections: { type: string; children: NavigationItem[] }[] };
		}>("READER_PUBLICATION", "IReaderPublicationNavigationRequest", { publicationId: this.publicationId });
		this.#chapterTitles.clear();
		const entries: ContentsEntry[] = [];
		const add = (items: readonly NavigationItem[], depth: number) => {
			for (const { children, id, locator, textContent } of items) {
				this.#chapterTitles.set(id, textContent);
				if (locator) {
					entries.push({ depth, label: textContent, locator });
				}
				add(children, depth + 1);
			}
		};
		const toc = publicationNavigation.navigationCollections.find(({ type }) => type === "TOC");
		add(toc?.children ?? [], 0);
		return entries;
	}
}

function isInField(element: TappedElement | null | undefined): boolean {
	return (
		!!element &&
		(/^(?:button|input|label|select|textarea)$/.test(element.nodeName) || isInField(element.parent))
	);
}
