import { createObjectUrl, revokeObjectUrl } from "../../core/platform/objectUrls.ts";

export interface StartedWorker {
	readonly port: Worker;
	/** Fails when the worker can't start, and never fulfils. */
	readonly failure: Promise<never>;
	/** For when it has started, or never will. */
	forgetScript(): void;
}

/** From a text, since pages from custom schemes can't start workers by address. */
export function startWorker(script: string): StartedWorker {
	const scriptUrl = createObjectUrl(new Blob([script], { type: "text/javascript" }));
	const port = new Worker(scriptUrl);
	const failure = new Promise<never>((_, reject) => {
		port.addEventListener("error", ({ message }) => reject(new Error(`PDF worker failed: ${message}`)));
	});
	// It may fail before anybody waits for it.
	failure.catch(() => {});
	return { port, failure, forgetScript: () => revokeObjectUrl(scriptUrl) };
}
