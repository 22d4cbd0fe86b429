import { Logger } from "../../../core/logging/Logger.ts";
import { logFailure } from "../../../core/logging/logFailure.ts";
import type { IReaderViewModel, RendererRuntimeEntry } from "../readerViewModelTypes.ts";

/** The runtimes of a view: the current one and those that stay beneath it until it can be seen. */
export class RendererTransitionManager {
	readonly #model: IReaderViewModel;
	#entries: RendererRuntimeEntry[] = [];
	#currentEntry: RendererRuntimeEntry | null = null;

	constructor(model: IReaderViewModel) {
		this.#model = model;
		model.addEngineEventListener("visibleContentRendered", () => {
			// The event also comes when a runtime is given up before it showed anything. What lies beneath it
			// is then the only thing the reader can read.
			if (this.#currentEntry?.host.hasRenderedVisibleContent()) {
				this.#fadeIn(this.#currentEntry);
			}
		});
	}

	getCurrentEntry(): RendererRuntimeEntry | null {
		return this.#currentEntry;
	}

	/** Puts a new runtime in the place of the current one and sees to it that it fades in. */
	setCurrentEntry(entry: RendererRuntimeEntry): void {
		const timeoutMs = this.#model.getOptions().rendererTransitionTimeoutMs;
		this.#destroyCoveredEntries();
		const [firstEntry] = this.#entries;
		const keptEntry =
			timeoutMs !== 0 && firstEntry?.container.isVisible() && isSameArea(firstEntry, entry)
				? firstEntry
				: null;
		const oldEntries = this.#entries;
		this.#entries = keptEntry ? [keptEntry, entry] : [entry];
		this.#currentEntry = entry;
		for (const oldEntry of oldEntries) {
			if (oldEntry === keptEntry) {
				oldEntry.host.detach();
				oldEntry.pageStream.stopPageCounting();
			} else {
				destroyEntry(oldEntry);
			}
		}
		setTimeout(() => {
			if (entry === this.#currentEntry) {
				this.#fadeIn(entry);
			}
		}, timeoutMs);
	}

	destroyAllEntries(): void {
		const entries = this.#entries;
		this.#entries = [];
		this.#currentEntry = null;
		for (const entry of entries) {
			destroyEntry(entry);
		}
	}

	#fadeIn(entry: RendererRuntimeEntry): void {
		entry.host.setRendererRuntimeVisible();
		entry.container
			.fadeIn()
			.then(() => this.#destroyCoveredEntries())
			.catch(logFailure);
	}

	/** Those that lie beneath a newer one that can be seen. */
	#destroyCoveredEntries(): void {
		const visible = this.#entries.map((entry) => entry.container.isVisible());
		const covered = this.#entries.splice(0, Math.max(0, visible.lastIndexOf(true)));
		for (const entry of covered) {
			destroyEntry(entry);
		}
	}
}

function isSameArea(first: RendererRuntimeEntry, second: RendererRuntimeEntry): boolean {
	const a = first.runtime.getDisplayRect();
	const b = second.runtime.getDisplayRect();
	return a.top === b.top && a.bottom === b.bottom && a.left === b.left && a.right === b.right;
}

function destroyEntry({ container, host, pageStream, renderer, runtime }: RendererRuntimeEntry): void {
	host.detach();
	try {
		renderer.destroyRuntime(runtime);
	} catch (error) {
		Logger.logError(error);
	}
	pageStream.destroy();
	host.getContentOnLoading().removeFromInside(container.element);
	container.destroy();
}
