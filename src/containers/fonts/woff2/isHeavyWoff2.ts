import { Logger } from "../../../core/logging/Logger.ts";
import { insertScript } from "../../../core/platform/insertScript.ts";
import { waitPatiently } from "../../../core/tasks/waitPatiently.ts";

declare global {
	interface Window {
		/** Set by a script that lies beside the reader page. */
		lumestraStartWoff2Worker?: () => Worker;
	}
}

const scriptPath = "woff2.js";
/** Who asks for a font waits ten seconds. One that takes so long was made for it. */
const longestCheck = 8000;
/** Longer than any check. A book's fonts come one soon after the other. */
const longestRest = 20_000;

let current: Promise<Worker | null> | null = null;
let stopResting = () => {};

export function isWoff2(font: Uint8Array): boolean {
	return String.fromCharCode(...font.subarray(0, 4)) === "wOF2";
}

/** The same as `isHeavyFont` for fonts that `isWoff2` knows. They are packed with Brotli, which takes a worker of its own. */
export async function isHeavyWoff2(font: Uint8Array): Promise<boolean> {
	const started = startWoff2Worker();
	const worker = await started;
	if (!worker) {
		return false;
	}
	const { port1, port2 } = new MessageChannel();
	return new Promise((resolve) => {
		const finish = (isHeavy: boolean) => {
			stopWaiting();
			port1.close();
			resolve(isHeavy);
		};
		const stopWaiting = waitPatiently(longestCheck, () => {
			// Another one may have taken its place.
			if (current === started) {
				endWorker();
			}
			finish(true);
		});
		port1.onmessage = ({ data }) => finish(data !== false);
		worker.postMessage(font, [port2]);
	});
}

/** Gives null without the script. No book can bring that about, so its fonts are trusted then. */
export function startWoff2Worker(): Promise<Worker | null> {
	current ??= startWorker();
	stopResting();
	stopResting = waitPatiently(longestRest, endWorker);
	return current;
}

async function startWorker(): Promise<Worker | null> {
	if (!window.lumestraStartWoff2Worker) {
		await insertScript(scriptPath);
	}
	if (!window.lumestraStartWoff2Worker) {
		Logger.logError(`${scriptPath} is missing beside the reader page, so WOFF2 fonts are not checked`);
		return null;
	}
	return window.lumestraStartWoff2Worker();
}

function endWorker(): void {
	stopResting();
	current?.then((worker) => worker?.terminate());
	current = null;
}
