export interface FakeAnswer {
	status?: number;
	statusText?: string;
	headers?: Record<string, string>;
	body?: string;
}

/** Takes the place of `XMLHttpRequest`, answers as the test says, and keeps what was asked. */
export function createFakeXhr(answer: () => FakeAnswer) {
	return class FakeXhr {
		static readonly asked: string[] = [];
		status = 0;
		statusText = "";
		response: ArrayBuffer | null = null;
		onload = () => {};
		onerror = () => {};
		#asked = "";
		#headers: Record<string, string> = {};

		open(method: string, url: string): void {
			this.#asked = `${method} ${url}`;
		}

		setRequestHeader(name: string, value: string): void {
			this.#asked += ` ${name}: ${value}`;
		}

		getResponseHeader(name: string): string | null {
			return this.#headers[name] ?? null;
		}

		send(): void {
			FakeXhr.asked.push(this.#asked);
			const { status = 200, statusText = "", headers = {}, body = "" } = answer();
			this.status = status;
			this.statusText = statusText;
			this.#headers = headers;
			this.response = new TextEncoder().encode(body).buffer;
			// Runs after `send` has returned, as a real request would. A status of 0 means that no
			// response came, so it ends in `onerror`; 404 still ends in `onload`.
			queueMicrotask(() => (status ? this.onload() : this.onerror()));
		}
	};
}
