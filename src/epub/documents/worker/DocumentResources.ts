import type { PostMessageChannel } from "../../../containers/messaging/PostMessageChannel.ts";
import { waitPatiently } from "../../../core/tasks/waitPatiently.ts";
import {
	CssWorkerMessageType,
	type MatchSelectorsMessage,
	type ResolvedUrlMessage,
	type SelectorMatchesMessage,
} from "../stylesheets/cssWorkerMessages.ts";
import type { CssRule } from "./cssRules.ts";
import { logChannelFailure } from "./logChannelFailure.ts";
import type { LoadedUrl, PublicationFiles } from "./PublicationFiles.ts";

// The page waits 20 seconds for the whole document. What is late is left out, so that the rest arrives.
const timeForResources = 15_000;

/** What the plugins may ask for while they rewrite one document. Null stands for what could not be had in time. */
export class DocumentResources {
	readonly #publication: PublicationFiles;
	readonly #channel: PostMessageChannel;
	readonly #channelId: number;
	readonly #stopped: Promise<null>;
	#stop: () => void = () => {};
	#stopTimer = () => {};
	#isWanted = true;
	#canShareObjectUrls = false;

	constructor(publication: PublicationFiles, channel: PostMessageChannel, channelId: number) {
		this.#publication = publication;
		this.#channel = channel;
		this.#channelId = channelId;
		this.#stopped = new Promise((resolve) => {
			this.#stop = () => {
				this.#isWanted = false;
				this.#stopTimer();
				resolve(null);
			};
		});
	}

	/** `canShareObjectUrls`: the document can load object URLs that this worker made. */
	startTimer(canShareObjectUrls: boolean): void {
		this.#canShareObjectUrls = canShareObjectUrls;
		this.#stopTimer = waitPatiently(timeForResources, this.#stop);
	}

	/** Whatever still waits gets null. */
	stop(): void {
		this.#stop();
	}

	resolveUrl(href: string, baseUrl: string): Promise<ResolvedUrlMessage | null> {
		return this.#inTime(this.#publication.resolveUrl(href, baseUrl));
	}

	/** The caller may change the rules. */
	fetchStylesheet(url: string): Promise<CssRule[] | null> {
		return this.#inTime(this.#publication.fetchStylesheet(url));
	}

	/** Under its own URL when the web view knows it, else under one made for this document. */
	fetchImage(resource: ResolvedUrlMessage, inline: boolean): Promise<LoadedUrl | null> {
		const accept = ["image/*"];
		if (inline) {
			return this.#inTime(this.#publication.fetchDataUrl(resource.url, accept));
		}
		return resource.supportedByBrowser
			? Promise.resolve({ url: resource.url, metadata: { url: resource.url } })
			: this.#fetchBrowserUrl(resource.url, accept);
	}

	fetchFontUrl(url: string, inline: boolean): Promise<string | null> {
		if (inline) {
			return this.#inTime(this.#publication.fetchFontDataUrl(url));
		}
		return this.#canShareObjectUrls
			? this.#inTime(this.#publication.fetchFontUrl(url))
			: this.#fetchCheckedFontUrl(url);
	}

	/** How many elements of the document each selector finds. `channelId` is the asking plugin's own. */
	async countMatches(channelId: number, selectors: string[]): Promise<number[] | null> {
		const message: MatchSelectorsMessage = {
			type: CssWorkerMessageType.MATCH_SELECTORS,
			channelId,
			selectors,
		};
		try {
			const answer = await this.#inTime(
				this.#channel.sendRequest(message) as Promise<SelectorMatchesMessage>,
			);
			return answer?.counts ?? null;
		} catch (error) {
			logChannelFailure(error);
			return null;
		}
	}

	async #fetchCheckedFontUrl(url: string): Promise<string | null> {
		const isValid = await this.#inTime(this.#publication.checkFont(url));
		return isValid && ((await this.#fetchBrowserUrl(url, ["font/*"]))?.url ?? null);
	}

	#fetchBrowserUrl(url: string, accept: string[]): Promise<LoadedUrl | null> {
		return this.#inTime(
			this.#publication.fetchBrowserUrl(this.#channelId, url, accept, () => this.#isWanted),
		);
	}

	#inTime<Result>(result: Promise<Result>): Promise<Result | null> {
		return Promise.race([result, this.#stopped]);
	}
}
