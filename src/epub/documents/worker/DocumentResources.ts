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
import type { PublicationFiles } from "./PublicationFiles.ts";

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

	/** A URL that the document can load: its own when the web view knows it, else one made for this document. */
	fetchImageUrl(resource: ResolvedUrlMessage, inline: boolean): Promise<string | null> {
		const accept = ["image/*"];
		if (inline) {
			return this.#inTime(this.#publication.fetchDataUrl(resource.url, accept));
		}
		return resource.supportedByBrowser
			? Promise.resolve(resource.url)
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

	/** Whether each selector finds an element in the document. `channelId` is the asking plugin's own. */
	async matchSelectors(channelId: number, selectors: string[]): Promise<boolean[] | null> {
		const message: MatchSelectorsMessage = {
			type: CssWorkerMessageType.MATCH_SELECTORS,
			channelId,
			selectors,
		};
		try {
			const answer = await this.#inTime(
				this.#channel.sendRequest(message) as Promise<SelectorMatchesMessage>,
			);
			return answer?.selectorsEnabled ?? null;
		} catch (error) {
			logChannelFailure(error);
			return null;
		}
	}

	async #fetchCheckedFontUrl(url: string): Promise<string | null> {
		const isValid = await this.#inTime(this.#publication.checkFont(url));
		return isValid && this.#fetchBrowserUrl(url, ["font/*"]);
	}

	#fetchBrowserUrl(url: string, accept: string[]): Promise<string | null> {
		return this.#inTime(
			this.#publication.fetchBrowserUrl(this.#channelId, url, accept, () => this.#isWanted),
		);
	}

	#inTime<Result>(result: Promise<Result>): Promise<Result | null> {
		return Promise.race([result, this.#stopped]);
	}
}
