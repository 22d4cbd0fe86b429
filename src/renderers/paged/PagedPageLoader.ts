import { ReaderViewPageProgressionDirection } from "../../core/readingsystem/viewEnumerations.ts";
import type { IRenderableDocumentPage } from "../../engine/view/renderableTypes.ts";
import type { IRendererRuntimeHost } from "../../engine/view/rendererTypes.ts";
import type { PageSlot } from "./PageSlot.ts";
import type { Side } from "./slotRing.ts";

/** Gets pages from the reader view by screen side, and puts them into slots. */
export class PagedPageLoader {
	readonly #host: IRendererRuntimeHost;
	/** The side where the following pages lie. */
	readonly #nextSide: Side;

	constructor(host: IRendererRuntimeHost) {
		this.#host = host;
		this.#nextSide = host.getPageProgressionDirection() === ReaderViewPageProgressionDirection.RTL ? -1 : 1;
	}

	hasPageBeside(page: IRenderableDocumentPage, side: Side): boolean {
		return !(side === this.#nextSide ? this.#host.isLastPage(page) : this.#host.isFirstPage(page));
	}

	loadPageBeside(
		page: IRenderableDocumentPage,
		side: Side,
		visible: boolean,
	): Promise<IRenderableDocumentPage> {
		return side === this.#nextSide
			? this.#host.loadNextPage(page, visible)
			: this.#host.loadPreviousPage(page, visible);
	}

	setLoadVisibility(load: Promise<IRenderableDocumentPage>, visible: boolean): void {
		this.#host.notifyVisibilityIntentionForLoadingPage(load, visible);
	}

	/** The loading content covers the page until it has rendered, and whenever it renders anew. */
	attachPage(slot: PageSlot, page: IRenderableDocumentPage): void {
		const { generation } = slot;
		let rendered = false;
		slot.page = page;
		slot.stateListener = () => {
			if (slot.generation === generation && page.isRenderingCompleted() !== rendered) {
				rendered = !rendered;
				if (rendered) {
					this.hideLoadingContent(slot);
				} else {
					this.showLoadingContent(slot);
				}
			}
		};
		page.addStateChangeListener(slot.stateListener);
		page.renderTo(slot.pageContainer);
	}

	/** Takes the page out of its slot and gives it back. */
	detachPage(slot: PageSlot): void {
		const { page, stateListener } = slot;
		slot.page = null;
		slot.stateListener = null;
		if (!page) {
			return;
		}
		if (stateListener) {
			page.removeStateChangeListener(stateListener);
		}
		// Somebody else may keep the page loaded, and then the view doesn't take it down.
		if (page.getTargetElement() === slot.pageContainer) {
			page.remove();
		}
		this.unloadPage(page);
	}

	/** For a page that never got into a slot. It may be on show in another one, so it is left where it is. */
	unloadPage(page: IRenderableDocumentPage): void {
		this.#host.unloadPage(page);
	}

	showLoadingContent(slot: PageSlot): void {
		this.#host.getContentOnLoading().renderTo(slot.pageContainer);
	}

	hideLoadingContent(slot: PageSlot): void {
		this.#host.getContentOnLoading().removeFrom(slot.pageContainer);
	}
}
