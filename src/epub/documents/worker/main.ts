/*
 * Starts the worker: sets the logger before anything else here can fail, then accepts the page's
 * connection on the global scope, with a StylesheetWorker to handle its messages.
 */
import {
	type WorkerEndpoint,
	WorkerPostMessageChannel,
} from "../../../containers/messaging/WorkerPostMessageChannel.ts";
import { ConsoleLogger, Logger } from "../../../core/logging/Logger.ts";
import { logFailure } from "../../../core/logging/logFailure.ts";
import { StylesheetWorker } from "./StylesheetWorker.ts";

const requestTimeout = 10_000;

Logger.setLogger(new ConsoleLogger());
new WorkerPostMessageChannel(
	globalThis as unknown as WorkerEndpoint,
	"lumestra.cssworker",
	requestTimeout,
	new StylesheetWorker(),
)
	.acceptConnection()
	.catch(logFailure);
