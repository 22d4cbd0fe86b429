/*
 * Starts a headless Chromium and drives it over two pipes with JSON messages that each end in a
 * null character. Each request carries a fresh id, and the answer with that id settles the promise
 * waiting for it, so calls may overlap. A tab is opened first and then evaluated in or brought to
 * the front through its session. Closing waits for the process to end before the temporary profile
 * is deleted.
 */
import { type ChildProcess, spawn } from "node:child_process";
import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import type { Readable, Writable } from "node:stream";
import { findChromium } from "../../scripts/findChromium.mjs";

interface Answer {
	id?: number;
	error?: { message: string };
	result?: Record<string, unknown>;
}

export interface BrowserTab {
	/** Runs in the page, which can't see anything outside the function. */
	evaluate<T>(run: () => T | Promise<T>): Promise<T>;
	bringToFront(): Promise<void>;
}

/** Chromium with tabs that really hide one another. Playwright tells every page that it is seen. */
export class BrowserTabs {
	readonly #profile = mkdtempSync(join(tmpdir(), "tabs-"));
	readonly #process: ChildProcess;
	readonly #calls = new Map<number, (answer: Answer) => void>();
	#lastId = 0;

	constructor() {
		const args = [
			"--headless",
			"--no-sandbox",
			"--remote-debugging-pipe",
			`--user-data-dir=${this.#profile}`,
			"--autoplay-policy=no-user-gesture-required",
			"--disable-background-networking",
			// Else the timers of a hidden page that makes no sound run once a second.
			"--disable-background-timer-throttling",
			"--window-size=800,760",
		];
		this.#process = spawn(findChromium() ?? "chromium", args, {
			stdio: ["ignore", "ignore", "ignore", "pipe", "pipe"],
		});
		// A chunk may stop in the middle of a message: after "a\0b" the message "a" is handled and
		// "b" is kept until the next chunk completes it.
		let received = "";
		(this.#process.stdio[4] as Readable).setEncoding("utf8").on("data", (text: string) => {
			const messages = (received + text).split("\0");
			received = messages.pop() ?? "";
			for (const message of messages) {
				const answer = JSON.parse(message) as Answer;
				// Events carry no id and look up 0, which finds nothing because the ids of
				// requests start at 1.
				this.#calls.get(answer.id ?? 0)?.(answer);
			}
		});
	}

	async open(url: string): Promise<BrowserTab> {
		const { targetId } = await this.#call("Target.createTarget", { url: "about:blank" });
		const { sessionId } = await this.#call("Target.attachToTarget", { flatten: true, targetId });
		await this.#call("Page.navigate", { url }, sessionId);
		return {
			evaluate: async <T>(run: () => T | Promise<T>) => {
				// The function travels as source text, and its result comes back by value, so it
				// has to survive serialization.
				const { result, exceptionDetails } = await this.#call(
					"Runtime.evaluate",
					{ awaitPromise: true, expression: `(${run})()`, returnByValue: true, userGesture: true },
					sessionId,
				);
				if (exceptionDetails) {
					throw new Error(JSON.stringify(exceptionDetails));
				}
				return (result as { value: T }).value;
			},
			bringToFront: async () => {
				await this.#call("Target.activateTarget", { targetId });
			},
		};
	}

	async close(): Promise<void> {
		// Listens before asking the browser to close, else the exit could come unnoticed and the
		// wait would never end.
		const ended = new Promise((resolve) => this.#process.once("exit", resolve));
		await this.#call("Browser.close");
		await ended;
		rmSync(this.#profile, { force: true, maxRetries: 5, recursive: true });
	}

	#call(method: string, params: object = {}, sessionId?: unknown): Promise<Record<string, unknown>> {
		this.#lastId++;
		const id = this.#lastId;
		return new Promise((resolve, reject) => {
			this.#calls.set(id, ({ error, result }) => {
				this.#calls.delete(id);
				if (error) {
					reject(new Error(`${method}: ${error.message}`));
				} else {
					resolve(result ?? {});
				}
			});
			(this.#process.stdio[3] as Writable).write(`${JSON.stringify({ id, method, params, sessionId })}\0`);
		});
	}
}
