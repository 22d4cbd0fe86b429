import { BridgeChannel } from "./BridgeChannel.ts";
import type { BridgePayload, ChannelId } from "./envelopes.ts";
import { LineLimit } from "./LineLimit.ts";

const maxMessageLength = 10000;
const consoleFunctionNames = ["log", "error", "warn", "info", "debug"] as const;
type ConsoleFunctionName = (typeof consoleFunctionNames)[number];
type ConsoleFunction = (...values: unknown[]) => void;

/** Sends console calls and uncaught page errors to the host. Of a flood of calls it sends the first, and how many came. */
export class ConsoleChannel extends BridgeChannel {
	readonly #previousOnError: OnErrorEventHandler;
	readonly #consoleFunctions = new Map<ConsoleFunctionName, ConsoleFunction>();

	readonly #limit = new LineLimit((skipped) => {
		const text = `and ${skipped} more`;
		this.#write("warn", [text], text);
	});

	constructor() {
		super();
		this.#previousOnError = window.onerror;
		window.onerror = this.createWrappedWindowOnError();
		if (typeof console === "undefined") {
			return;
		}
		for (const name of consoleFunctionNames) {
			this.#consoleFunctions.set(name, console[name]);
			console[name] = this.createWrappedConsoleFunc(name);
		}
	}

	getChannelId(): ChannelId {
		return "CONSOLE";
	}

	createWrappedConsoleFunc(name: ConsoleFunctionName): ConsoleFunction {
		return (...values) => {
			const text = values.map(toText).join(" ");
			if (this.#limit.isAdmitted(text)) {
				this.#write(name, values, text);
			}
		};
	}

	createWrappedWindowOnError(): OnErrorEventHandlerNonNull {
		return (message, url, line, column, error) => {
			const text = cut(toText(message));
			this.#send(() => ({
				type: "IConsoleNotification",
				logType: "onerror",
				message: /script error/i.test(text)
					? "Script Error: See Browser Console for Detail"
					: `${text} - Line: ${line} - Column: ${column}`,
				stack: error?.stack ?? "",
				url: url || undefined,
			}));
			return this.#previousOnError
				? this.#previousOnError.call(window, text, url, line, column, error)
				: false;
		};
	}

	#write(name: ConsoleFunctionName, values: readonly unknown[], text: string): void {
		this.#consoleFunctions.get(name)?.apply(console, [...values]);
		const message = text.length > maxMessageLength ? `${cut(text)}...` : text;
		this.#send(() => ({ type: "IConsoleNotification", logType: name, message }));
	}

	/** Logging must never fail, whatever the host or a logged value does. */
	#send(createPayload: () => BridgePayload): void {
		try {
			this.sendNotification(createPayload());
		} catch (error) {
			this.#consoleFunctions.get("error")?.call(console, error);
		}
	}
}

function toText(value: unknown): string {
	try {
		const text = String(value);
		// Hosts and workers send plain records in place of errors.
		return text === "[object Object]" ? JSON.stringify(value) : text;
	} catch {
		// Records without a prototype have no text form, and some values refuse every question.
		return "[object Object]";
	}
}

/** Never ends in half a surrogate pair, which some native JSON readers refuse. */
function cut(text: string): string {
	if (text.length <= maxMessageLength) {
		return text;
	}
	const last = text.charCodeAt(maxMessageLength - 1);
	const splitsPair = last >= 0xd800 && last < 0xdc00;
	return text.slice(0, splitsPair ? maxMessageLength - 1 : maxMessageLength);
}
