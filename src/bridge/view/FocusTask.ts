import type { ReaderView } from "../../engine/view/ReaderView.ts";
import type { FocusOptions } from "../../engine/view/renderableTypes.ts";

/** One wish of the host to move the keyboard focus to where the reader is, whoever else joins it. */
export class FocusTask {
	#options: FocusOptions;
	#executed = false;
	#settle: { resolve(): void; reject(error: unknown): void } | null = null;
	readonly #promise = new Promise<void>((resolve, reject) => {
		this.#settle = { resolve, reject };
	});

	constructor(options: FocusOptions) {
		this.#options = options;
	}

	getPromise(): Promise<void> {
		return this.#promise;
	}

	/** Whether the outcome stands. */
	isDestroyed(): boolean {
		return this.#settle === null;
	}

	/** Too late once the task runs. */
	setOptions(options: FocusOptions): void {
		this.#options = options;
	}

	/** Moves the focus once; later calls do nothing. */
	async execute(view: Pick<ReaderView, "focusOnReadingPosition">): Promise<void> {
		if (this.#executed) {
			return;
		}
		this.#executed = true;
		try {
			await view.focusOnReadingPosition(this.#options);
			this.finalize(true);
		} catch (error) {
			this.finalize(false, error);
		}
	}

	finalize(success: boolean, error?: unknown): void {
		const settle = this.#settle;
		this.#settle = null;
		if (success) {
			settle?.resolve();
		} else {
			settle?.reject(error);
		}
	}
}
