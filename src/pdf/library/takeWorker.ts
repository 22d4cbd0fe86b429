import { type StartedWorker, startWorker } from "./startWorker.ts";
import workerScript from "./worker.ts?script";

// A script of its own before the one that holds the rest of the library: that takes as long to run as this worker to
// start, and no worker starts while the page is busy.
let firstWorker: StartedWorker | null = startWorker(workerScript);

window.lumestraTakePdfWorker = () => {
	const worker = firstWorker ?? startWorker(workerScript);
	firstWorker = null;
	return worker;
};
