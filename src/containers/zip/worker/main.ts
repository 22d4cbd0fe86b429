/*
 * Starts the worker: sets a console logger, then accepts a connection on the global scope with a
 * request handler behind it; a failed connection is logged.
 */
import { ConsoleLogger, Logger } from "../../../core/logging/Logger.ts";
import { type WorkerEndpoint, WorkerPostMessageChannel } from "../../messaging/WorkerPostMessageChannel.ts";
import { ZipWorkerRequestHandler } from "./ZipWorkerRequestHandler.ts";

Logger.setLogger(new ConsoleLogger());

const channel = new WorkerPostMessageChannel(
	globalThis as unknown as WorkerEndpoint,
	"lumestra.core.io.resourceprovider.zip.webworker",
	60_000,
	new ZipWorkerRequestHandler(),
);
channel.acceptConnection().catch((error) => console.error(error));
