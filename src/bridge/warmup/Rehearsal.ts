import { EpubOcfResourceProvider } from "../../containers/epub/EpubOcfResourceProvider.ts";
import { MemoryResourceProvider } from "../../core/io/MemoryResourceProvider.ts";
import { ReadingSystemEngine } from "../../engine/ReadingSystemEngine.ts";
import { EpubFormatAdapter } from "../../epub/publication/EpubFormatAdapter.ts";
import { SinglePageSwipeRenderer } from "../../renderers/swipe/SinglePageSwipeRenderer.ts";
import { rehearsalFiles } from "./rehearsalBook.ts";

/** A web view that isn't shown yet has no size of its own. */
const boxStyle =
	"position: fixed; left: -10000px; top: 0; width: 390px; height: 640px; opacity: 0; pointer-events: none";

/**
 * Opens and shows a tiny book out of sight, with an engine of its own that nobody listens to. Code that runs for the
 * first time is several times as slow, and the reader's first page would pay for it.
 */
export class Rehearsal {
	readonly #engine = new ReadingSystemEngine();
	readonly #box = document.createElement("div");
	#container: EpubOcfResourceProvider | null = null;
	#isDestroyed = false;

	async run(): Promise<void> {
		const backing = new MemoryResourceProvider("rehearsal://book/", rehearsalFiles);
		const container = await EpubOcfResourceProvider.createFromBackingResourceProvider(backing, "rehearsal");
		if (this.#isDestroyed) {
			container.destroy();
			return;
		}
		this.#container = container;
		const publication = container.getDefaultPublication();
		if (!publication) {
			return;
		}
		this.#engine.addFormatAdapter(new EpubFormatAdapter());
		const readerPublication = await this.#engine.loadPublication(publication);
		if (this.#isDestroyed) {
			return;
		}
		this.#box.style.cssText = boxStyle;
		this.#box.setAttribute("aria-hidden", "true");
		document.body.append(this.#box);
		const view = this.#engine.createReaderView({ name: "Rehearsal" });
		view.addRenderer(new SinglePageSwipeRenderer({ disableAnimations: true, ignoreAspectRatio: true }));
		view.renderTo(this.#box);
		view.setReaderDocuments(readerPublication.getSpine());
		await view.goToStart();
		await view.next();
		await view.next();
		// What the host would be told.
		JSON.stringify([publication, readerPublication, view]);
	}

	/** Also in the middle of a run, which then ends with a cancellation. */
	destroy(): void {
		if (this.#isDestroyed) {
			return;
		}
		this.#isDestroyed = true;
		for (const view of this.#engine.getReaderViews()) {
			// The engine complains about books that are still shown.
			this.#engine.destroyReaderView(view);
		}
		this.#engine.destroy();
		this.#container?.destroy();
		this.#box.remove();
	}
}
