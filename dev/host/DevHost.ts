/** Plays the native app for one reader page: the protocol only, without any page of its own. */

export interface Envelope {
	channel?: string;
	data: { type: string; [field: string]: unknown };
	id: number;
	type: string;
}

type Notification = Envelope["data"];

interface ReaderWindow extends Window {
	JSON: JSON;
	__lumestraHandleIncomingMessage?: (envelope: unknown) => void;
}

export interface HostError extends Error {
	errorType: string;
	namespace?: string;
}

export class DevHost {
	/** Answer inside the page's own call, as an Android host may. */
	answersInsideCall = false;
	/** Called for every envelope, in both directions. */
	onEnvelope: (direction: "in" | "out", envelope: Envelope) => void = () => {};
	/** Byte ranges asked for, as [start, end], by source id. */
	readonly fetchedRanges = new Map<number, [number, number][]>();
	/** Lets a test fail or shorten chunks. */
	transformChunk: (bytes: Blob, start: number, end: number) => Blob | Promise<Blob> = (bytes) => bytes;

	readonly #sources = new Map<number, Blob>();
	readonly #listeners = new Set<(notification: Notification) => void>();
	readonly #requests = new Map<number, { resolve(data: unknown): void; reject(error: Error): void }>();
	readonly #arrived: Envelope[] = [];
	#reader: ReaderWindow | null = null;
	#lastId = 0;
	#becomeReady: () => void = () => {};
	ready = new Promise<void>((resolve) => {
		this.#becomeReady = resolve;
	});

	/** The object that the reader page finds in its window. Call it before the page's script runs. */
	attach(reader: Window): { handleMessage(text: string): void } {
		if (this.#reader) {
			// The page was loaded anew.
			this.ready = new Promise((resolve) => {
				this.#becomeReady = resolve;
			});
		}
		this.#reader = reader as ReaderWindow;
		return {
			handleMessage: (text) => {
				const envelope = JSON.parse(text) as Envelope;
				if (this.answersInsideCall) {
					this.#handle(envelope);
				} else {
					// Timers may overtake each other, messages don't.
					this.#arrived.push(envelope);
					setTimeout(() => this.#handle(this.#arrived.shift() as Envelope));
				}
			},
		};
	}

	addSource(id: number, bytes: Blob): void {
		this.#sources.set(id, bytes);
		this.fetchedRanges.set(id, []);
	}

	notify(channel: string, type: string, fields: object = {}): void {
		this.#send({ channel, data: { type, ...fields }, id: this.#nextId(), type: "NOTIFICATION" });
	}

	request<T = Record<string, unknown>>(channel: string, type: string, fields: object = {}): Promise<T> {
		const id = this.#nextId();
		return new Promise((resolve, reject) => {
			this.#requests.set(id, { resolve: resolve as (data: unknown) => void, reject });
			this.#send({ channel, data: { type, ...fields }, id, type: "REQUEST" });
		});
	}

	/** Returns the function that takes the listener away. */
	listen(listener: (notification: Notification) => void): () => void {
		this.#listeners.add(listener);
		return () => this.#listeners.delete(listener);
	}

	#nextId(): number {
		this.#lastId++;
		return this.#lastId;
	}

	#send(envelope: Envelope | Omit<Envelope, "channel">): void {
		this.onEnvelope("out", envelope as Envelope);
		const reader = this.#reader;
		// Records of another window would fail the page's instanceof tests.
		reader?.__lumestraHandleIncomingMessage?.(reader.JSON.parse(JSON.stringify(envelope)));
	}

	#handle(envelope: Envelope): void {
		this.onEnvelope("in", envelope);
		const request = this.#requests.get(envelope.id);
		switch (envelope.type) {
			case "BRIDGE_READY":
				this.#becomeReady();
				break;
			case "NOTIFICATION":
				for (const listener of this.#listeners) {
					listener(envelope.data);
				}
				break;
			case "REQUEST":
				this.#answer(envelope);
				break;
			case "RESPONSE_SUCCESS":
				this.#requests.delete(envelope.id);
				request?.resolve(envelope.data);
				break;
			case "RESPONSE_ERROR":
				this.#requests.delete(envelope.id);
				request?.reject(
					Object.assign(new Error(`${envelope.data.errorType}: ${envelope.data.message}`), {
						errorType: envelope.data.errorType,
						namespace: envelope.data.namespace,
					}),
				);
				break;
		}
	}

	async #answer({ data, id }: Envelope): Promise<void> {
		try {
			const answer = await this.#createAnswer(data);
			this.#send({
				data: { type: data.type.replace(/Request$/, "Response"), ...answer },
				id,
				type: "RESPONSE_SUCCESS",
			});
		} catch (error) {
			this.#send({
				data: { type: "INativeBridgeErrorResponse", errorType: "HOST_ERROR", message: String(error) },
				id,
				type: "RESPONSE_ERROR",
			});
		}
	}

	async #createAnswer(data: Notification): Promise<object> {
		switch (data.type) {
			case "IRandomAccessDataSourceFetchRequest": {
				const { sourceId, start, end } = data as unknown as { sourceId: number; start: number; end: number };
				const source = this.#sources.get(sourceId);
				if (!source) {
					throw new Error(`No data source ${sourceId}`);
				}
				this.fetchedRanges.get(sourceId)?.push([start, end]);
				return { base64: await toBase64(await this.transformChunk(source.slice(start, end), start, end)) };
			}
			case "IReaderPublicationDecryptResourceRequest":
				return { base64: reverseBits(String(data.base64)) };
			default:
				throw new Error(`The development host does not answer ${data.type}`);
		}
	}
}

function toBase64(bytes: Blob): Promise<string> {
	return new Promise((resolve, reject) => {
		const file = new FileReader();
		file.onload = () => {
			const url = String(file.result);
			resolve(url.slice(url.indexOf(",") + 1));
		};
		file.onerror = () => reject(file.error);
		file.readAsDataURL(bytes);
	});
}

/** A reversible toy in place of a shop's decryption. */
function reverseBits(base64: string): string {
	const bytes = atob(base64);
	let result = "";
	for (let i = 0; i < bytes.length; i++) {
		result += String.fromCharCode(~bytes.charCodeAt(i) & 255);
	}
	return btoa(result);
}
