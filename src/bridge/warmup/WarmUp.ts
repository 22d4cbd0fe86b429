import { ZipWorkerProcess } from "../../containers/zip/ZipWorkerProcess.ts";
import { releaseCssWorker, retainCssWorker } from "../../epub/documents/stylesheets/cssWorker.ts";
import { Rehearsal } from "./Rehearsal.ts";

/** The browser compiles well only what has run before. */
const rehearsals = 2;

/** Uses the time between the greeting and the first book, of which the host hears nothing. */
export class WarmUp {
	#rehearsal: Rehearsal | null = null;
	#hasStarted = false;
	#isOver = false;

	/** Leaves two idle workers for the first book, and nothing else. */
	async start(): Promise<void> {
		this.#hasStarted = true;
		retainCssWorker();
		ZipWorkerProcess.prepare();
		// The host's own first messages go first.
		await new Promise((resolve) => setTimeout(resolve, 0));
		for (let run = 0; run < rehearsals && !this.#isOver; run++) {
			const rehearsal = new Rehearsal();
			this.#rehearsal = rehearsal;
			try {
				await rehearsal.run();
			} catch {
				// The real book will say what is wrong, if anything is.
			}
			rehearsal.destroy();
		}
	}

	/** For a book that is to be opened now: nothing may compete with it. */
	stop(): void {
		this.#isOver = true;
		this.#rehearsal?.destroy();
	}

	/** Once the first book holds what it needs. */
	release(): void {
		this.stop();
		if (this.#hasStarted) {
			this.#hasStarted = false;
			releaseCssWorker();
		}
	}
}
