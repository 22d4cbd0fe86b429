import { URL } from "../url/URL.ts";
import type { ISelector, ISelectorData } from "./ISelector.ts";

export interface LocatorJson {
	sourceUrl: string;
	selectors: string[];
}

/** A position or range in a publication: a resource's URL without fragment, and selectors inside it. */
export class Locator {
	readonly #sourceUrl: string;
	readonly #selectors: readonly ISelector[];

	constructor(sourceUrl: string, selectors: readonly ISelector[]) {
		this.#sourceUrl = sourceUrl;
		this.#selectors = selectors;
	}

	getSelectors(): readonly ISelector[] {
		return this.#selectors;
	}

	getSourceUrl(): string {
		return this.#sourceUrl;
	}

	toJSON(): LocatorJson {
		return {
			sourceUrl: this.#sourceUrl,
			selectors: this.#selectors.map((selector) => selector.toString()),
		};
	}

	/** Only the first selector has a place in this form. */
	toString(sourceUrl: string = this.#sourceUrl): string {
		const [selector] = this.#selectors;
		return selector ? `${sourceUrl}#${selector.toString()}` : sourceUrl;
	}

	/** Fails when the source URL is not absolute. For embedders. */
	toUrl(sourceUrl?: string): URL {
		return new URL(this.toString(sourceUrl));
	}

	/** For embedders. */
	toWebAnnotationResource(): { id: string } {
		return { id: this.toString() };
	}

	/** For embedders. */
	toWebAnnotationSpecificResource(): { source: string; selector: ISelectorData[] } {
		return { source: this.#sourceUrl, selector: this.#selectors.map((selector) => selector.toJSON()) };
	}

	/** For embedders. */
	toLegacyAnnotationTarget(): { id: string; selector?: ISelectorData } {
		const [selector] = this.#selectors;
		return selector ? { id: this.#sourceUrl, selector: selector.toJSON() } : { id: this.#sourceUrl };
	}
}
