import { Logger } from "../../../core/logging/Logger.ts";
import type { ReaderViewProperties } from "../../../engine/view/renderableTypes.ts";

/** The properties of the reader view that matter inside a document. */
export type RuntimeProperties = Pick<
	ReaderViewProperties,
	"clearContentSelection" | "contentDocumentEventHandlersEnabled" | "contentSelectionEnabled"
>;

type PropertyListener = (name: string) => void;

/** What the reader view last said of its properties. */
export class RuntimePropertyStore {
	readonly #values: RuntimeProperties = {
		clearContentSelection: null,
		contentDocumentEventHandlersEnabled: true,
		contentSelectionEnabled: true,
	};
	readonly #listeners: PropertyListener[] = [];

	get<Name extends keyof RuntimeProperties>(name: Name): RuntimeProperties[Name] {
		return this.#values[name];
	}

	/** Every listener is told, also when the value is the same. */
	set(name: string, value: unknown): void {
		Object.assign(this.#values, { [name]: value });
		for (const listener of this.#listeners) {
			try {
				listener(name);
			} catch (error) {
				Logger.logError(error);
			}
		}
	}

	addListener(listener: PropertyListener): void {
		this.#listeners.push(listener);
	}
}
