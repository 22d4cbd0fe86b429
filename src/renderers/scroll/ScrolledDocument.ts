import { RenderableState } from "../../core/readingsystem/viewEnumerations.ts";
import type { IReaderDocument } from "../../engine/contracts/publication.ts";
import { isFailureNotice } from "../../engine/view/pages/CustomContentPage.ts";
import type { IRenderableDocumentPage } from "../../engine/view/renderableTypes.ts";
import type { IRendererRuntimeHost } from "../../engine/view/rendererTypes.ts";
import { createAbortedError } from "../RendererError.ts";

/** One reader document as a single page, in a container of its own. */
export class ScrolledDocument {
	readonly readerDocument: IReaderDocument;
	readonly container: HTMLElement;
	readonly #host: IRendererRuntimeHost;
	readonly #cancelWaits = new Set<() => void>();
	#page: IRenderableDocumentPage | null = null;
	/** The very promise that the host's load operation answered. */
	#hostLoad: Promise<IRenderableDocumentPage> | null = null;
	#load: Promise<IRenderableDocumentPage> | null = null;
	/** Raised when the document is given up: a page that comes later goes back at once. */
	#generation = 0;

	constructor(readerDocument: IReaderDocument, host: IRendererRuntimeHost, container: HTMLElement) {
		this.readerDocument = readerDocument;
		this.container = container;
		this.#host = host;
		container.setAttribute("aria-busy", "true");
	}

	getPage(): IRenderableDocumentPage | null {
		return this.#page;
	}

	isRendered(): boolean {
		return this.#page?.isRenderingCompleted() ?? false;
	}

	/** Settles when the page has rendered. `visible` says whether the reader waits for it. */
	async render(visible: boolean): Promise<IRenderableDocumentPage> {
		const page = this.#page ?? (await this.#loadPage(visible));
		await this.#waitForRendering(page, visible);
		return page;
	}

	hide(): void {
		if (this.#page?.getState() === RenderableState.VISIBLE) {
			this.#page.setVisible(false);
		}
	}

	/** Gives the page back and leaves the reader page. */
	unload(): void {
		const page = this.#page;
		this.#generation++;
		this.#page = null;
		this.#hostLoad = null;
		this.#load = null;
		for (const cancel of [...this.#cancelWaits]) {
			cancel();
		}
		if (page) {
			if (page.getTargetElement() === this.container) {
				page.remove();
			}
			this.#host.unloadPage(page);
		}
		this.container.setAttribute("aria-busy", "true");
		this.container.remove();
	}

	#loadPage(visible: boolean): Promise<IRenderableDocumentPage> {
		if (this.#load && this.#hostLoad) {
			this.#host.notifyVisibilityIntentionForLoadingPage(this.#hostLoad, visible);
			return this.#load;
		}
		const generation = this.#generation;
		this.#hostLoad = this.#host.loadPageByReaderDocumentPageIndex(this.readerDocument, 0, visible);
		this.#load = this.#hostLoad.then(
			(page) => {
				if (generation !== this.#generation) {
					this.#host.unloadPage(page);
					throw createAbortedError();
				}
				this.#load = null;
				this.#page = page;
				// A notice that the document can't be shown has no height of its own.
				this.container.style.minHeight = isFailureNotice(page) ? "100%" : "";
				return page;
			},
			(error) => {
				if (generation === this.#generation) {
					this.#load = null;
				}
				throw error;
			},
		);
		return this.#load;
	}

	#waitForRendering(page: IRenderableDocumentPage, visible: boolean): Promise<void> {
		return new Promise((resolve, reject) => {
			const end = () => {
				page.removeStateChangeListener(check);
				this.#cancelWaits.delete(cancel);
			};
			const cancel = () => {
				end();
				reject(createAbortedError());
			};
			const check = () => {
				const state = page.getState();
				if (state === RenderableState.CREATED || state === RenderableState.DESTROYED) {
					cancel();
				} else if (page.isRenderingCompleted()) {
					end();
					this.container.setAttribute("aria-busy", "false");
					resolve();
				}
			};
			if (page.getState() === RenderableState.CREATED) {
				page.renderTo(this.container);
			}
			this.#cancelWaits.add(cancel);
			page.addStateChangeListener(check);
			if (visible && page.isRenderingPaused()) {
				// It was loaded for later; the view lets only visible pages go on.
				page.setVisible(true);
			}
			check();
		});
	}
}
