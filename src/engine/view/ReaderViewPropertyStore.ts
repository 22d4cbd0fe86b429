import { getOrCreate } from "../../core/collections/getOrCreate.ts";
import { Logger } from "../../core/logging/Logger.ts";
import { SelectionChangedEngineEvent } from "../events/documentEvents.ts";
import type { IReaderViewModel } from "./readerViewModelTypes.ts";
import type {
	ReaderViewProperties,
	ReaderViewPropertyListener,
	ReaderViewPropertyName,
} from "./renderableTypes.ts";

/** Values and signals that a reader view sends to all documents it shows, and the selection they report. */
export class ReaderViewPropertyStore {
	readonly #model: Pick<IReaderViewModel, "emit" | "getReaderView">;
	readonly #values: ReaderViewProperties;
	readonly #listeners = new Map<ReaderViewPropertyName, Set<ReaderViewPropertyListener>>();
	#selection: SelectionChangedEngineEvent | null = null;

	constructor(
		model: Pick<IReaderViewModel, "addEngineEventListener" | "emit" | "getReaderView">,
		activeTransform: ReaderViewProperties["activeTransform"],
	) {
		this.#model = model;
		this.#values = {
			activeTransform,
			clearContentSelection: null,
			contentDocumentEventHandlersEnabled: true,
			contentSelectionEnabled: true,
		};
		model.addEngineEventListener("activeTransformChanged", ({ transform }) =>
			this.set("activeTransform", transform),
		);
		// What was selected on the pages that leave can't be seen or changed any more. A document that is only asked
		// for its selection is laid out for it, which would cost every turn a few milliseconds.
		model.addEngineEventListener("visiblePagesChanged", () => {
			if (this.#selection) {
				this.reportSelection(null, null);
			}
		});
	}

	get<Name extends ReaderViewPropertyName>(name: Name): ReaderViewProperties[Name] {
		return this.#values[name];
	}

	set<Name extends ReaderViewPropertyName>(name: Name, value: ReaderViewProperties[Name]): void {
		this.#values[name] = value;
		this.#notify(name, value, null);
	}

	addListener(name: ReaderViewPropertyName, listener: ReaderViewPropertyListener): void {
		getOrCreate(this.#listeners, name, () => new Set()).add(listener);
	}

	removeListener(name: ReaderViewPropertyName, listener: ReaderViewPropertyListener): void {
		const listeners = this.#listeners.get(name);
		if (listeners?.delete(listener) && listeners.size === 0) {
			this.#listeners.delete(name);
		}
	}

	clearListeners(): void {
		this.#listeners.clear();
	}

	/** What the documents reported last; null when nothing is selected. */
	getSelection(): SelectionChangedEngineEvent | null {
		return this.#selection;
	}

	/** Null says that nothing is selected. Either way every document but the source drops its selection. */
	reportSelection(
		selection: SelectionChangedEngineEvent | null,
		source: ReaderViewPropertyListener | null,
	): void {
		const hadSelection = this.#selection !== null;
		this.#selection = selection;
		if (selection) {
			this.#model.emit(selection);
		} else if (hadSelection) {
			const readerView = this.#model.getReaderView();
			this.#model.emit(
				new SelectionChangedEngineEvent({
					contentLocation: null,
					isRange: false,
					readerView,
					selectionText: null,
				}),
			);
		}
		this.#notify("clearContentSelection", null, source);
	}

	#notify<Name extends ReaderViewPropertyName>(
		name: Name,
		value: ReaderViewProperties[Name],
		except: ReaderViewPropertyListener | null,
	): void {
		for (const listener of [...(this.#listeners.get(name) ?? [])]) {
			if (listener === except) {
				continue;
			}
			try {
				listener.onReaderViewPropertyChanged(name, value);
			} catch (error) {
				Logger.logError(error);
			}
		}
	}
}
