type Notification = { type: string; [field: string]: unknown };
export type Envelope = { channel?: string; data: Notification; id: number; type: string };
export type HostError = Error & { errorType: string };
type ReaderWindow = Window & { JSON: JSON; __lumestraHandleIncomingMessage?(envelope: unknown): void };

/** Plays the native app for one reader page: the protocol only, without any page of its own. */
export class DevHost {
	/** Called for every envelope, in both directions. */
	onEnvelope: (direction: "in" | "out", envelope: Envelope) => void = () => {};
	/** Byte ranges asked for, as [start, end], by source id. */
	readonly fetchedRanges = new Map<number, [number, number][]>();
	readonly #sources = new Map<number, Blob>();
	readonly #listeners = new Set<(notification: Notification) => void>();
	readonly #requests = new Map<number, { resolve(data: unknown): void; reject(error: Error): void }>();
	readonly #arrived: Envelope[] = [];
	#reader: ReaderWindow | null = null;
	#lastId = 0;
	readonly ready = new Promise<void>((resolve) => {
		this.listen(({ type }) => type === "IChannelReadyNotification" && resolve());
	});

	readonly engine = this.#createChannel("READING_SYSTEM_ENGINE", "IReadingSystemEngine");
	readonly view = this.#createChannel("VIEW", "IView");
	readonly publication = this.#createChannel("READER_PUBLICATION", "IReaderPublication");
	readonly markLayer = this.#createChannel("ANNOTATION_LAYER", "IAnnotationLayer");
	readonly search = this.#createChannel("READER_DOCUMENT_SEARCH", "ISearch");
	readonly player = this.#createChannel("SYNC_MEDIA_TIMELINE", "ISyncMedia");
	readonly speech = this.#createChannel("TTS", "ITts");

	/** The object that the reader page finds in its window. Call it before the page's script runs. */
	attach(reader: Window): { handleMessage(text: string): void } {
		this.#reader = reader as ReaderWindow;
		return {
			handleMessage: (text) => {
				// Timers may overtake each other, messages don't.
				this.#arrived.push(JSON.parse(text) as Envelope);
				setTimeout(() => this.#handle(this.#arrived.shift() as Envelope));
			},
		};
	}

	addSource(id: number, bytes: Blob): void {
		this.#sources.set(id, bytes);
		this.fetchedRanges.set(id, []);
	}

	notify(channel: string, type: string, fields: object = {}): void {
		this.#send({ channel, data: { type, ...fields }, id: ++this.#lastId, type: "NOTIFICATION" });
	}

	request<T = Record<string, unknown>>(channel: string, type: string, fields: object = {}): Promise<T> {
		const id = ++this.#lastId;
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

	/** Names its messages by their middles: `view.request("Next")` sends IViewNextRequest. */
	#createChannel(name: string, start: string) {
		return {
			notify: (action: string, fields?: object) => this.notify(name, `${start}${action}Notification`, fields),
			on: <Fields>(event: string, listener: (fields: Fields) => void) =>
				this.listen((news) => news.type === `${start}${event}Notification` && listener(news as Fields)),
			request: <Answer = Record<string, unknown>>(action: string, fields?: object) =>
				this.request<Answer>(name, `${start}${action}Request`, fields),
		};
	}

	#send(envelope: Envelope): void {
		this.onEnvelope("out", envelope);
		const reader = this.#reader;
		// Records of another window would fail the page's instanceof tests.
		reader?.__lumestraHandleIncomingMessage?.(reader.JSON.parse(JSON.stringify(envelope)));
	}

	#handle(envelope: Envelope): void {
		this.onEnvelope("in", envelope);
		const { data, id, type } = envelope;
		if (type === "NOTIFICATION" || type === "BRIDGE_READY") {
			for (const listener of this.#listeners) {
				listener(data);
			}
		} else if (type === "REQUEST") {
			this.#answer(envelope);
		} else {
			const request = this.#requests.get(id);
			this.#requests.delete(id);
			if (type === "RESPONSE_SUCCESS") {
				request?.resolve(data);
			} else {
				const error = new Error(`${data.errorType}: ${data.message}`);
				request?.reject(Object.assign(error, { errorType: data.errorType }));
			}
		}
	}

	/** Gives pieces of the books. The page asks this host for nothing else. */
	async #answer({ data, id }: Envelope): Promise<void> {
		const { sourceId, start, end } = data as unknown as { sourceId: number; start: number; end: number };
		try {
			this.fetchedRanges.get(sourceId)?.push([start, end]);
			const base64 = await toBase64(this.#sources.get(sourceId)?.slice(start, end) as Blob);
			const answer = { type: "IRandomAccessDataSourceFetchResponse", base64 };
			this.#send({ data: answer, id, type: "RESPONSE_SUCCESS" });
		} catch (error) {
			const answer = { type: "INativeBridgeErrorResponse", errorType: "HOST_ERROR", message: String(error) };
			this.#send({ data: answer, id, type: "RESPONSE_ERROR" });
		}
	}
}

function toBase64(bytes: Blob): Promise<string> {
	return new Promise((resolve, reject) => {
		const file = new FileReader();
		file.onload = () => resolve(String(file.result).split(",")[1] ?? "");
		file.onerror = () => reject(file.error);
		file.readAsDataURL(bytes);
	});
}
