export interface ILogger {
	logError(...values: unknown[]): void;
	logInfo(...values: unknown[]): void;
	logWarning(...values: unknown[]): void;
}

type ConsoleLevel = "error" | "info" | "warn";

/** Writes to the web view's console. */
export class ConsoleLogger implements ILogger {
	logError(...values: unknown[]): void {
		this.#write("error", values);
	}

	logInfo(...values: unknown[]): void {
		this.#write("info", values);
	}

	logWarning(...values: unknown[]): void {
		this.#write("warn", values);
	}

	#write(level: ConsoleLevel, values: unknown[]): void {
		// Looked up at each call: the bridge replaces the console's functions later.
		if (typeof console !== "undefined" && typeof console[level] === "function") {
			// Browsers keep what was logged, and an error holds all objects on its stack until somebody reads that.
			for (const value of values) {
				void (value as Error | null | undefined)?.stack;
			}
			console[level](...values);
		}
	}
}

let currentLogger: ILogger = new ConsoleLogger();
let listensForRejections = false;

/** The one log of the page (or worker). */
export class Logger {
	/** For embedders. */
	static getInstance(): ILogger {
		return currentLogger;
	}

	/** The first call also takes over the reporting of promises that fail unhandled. */
	static setLogger(logger: ILogger): void {
		if (!listensForRejections) {
			listenForRejections();
			listensForRejections = true;
		}
		currentLogger = logger;
	}

	static logError(...values: unknown[]): void {
		currentLogger.logError(...values);
	}

	static logInfo(...values: unknown[]): void {
		currentLogger.logInfo(...values);
	}

	static logWarning(...values: unknown[]): void {
		currentLogger.logWarning(...values);
	}
}

function listenForRejections(): void {
	if (typeof globalThis === "undefined") {
		throw new Error("Unable to get global this");
	}
	if (typeof globalThis.addEventListener !== "function") {
		return;
	}
	globalThis.addEventListener("unhandledrejection", (event) => {
		Logger.logError("Unhandled Promise rejection", event.reason);
		if (event.cancelable) {
			event.preventDefault();
		}
	});
}
