import {
	findAllInDocument,
	getAttribute,
	localNameOf,
	textContentOf,
} from "../../../core/dom/documentMembers.ts";
import type { IResourceProvider } from "../../../core/io/resource.ts";
import { logFailureAsWarning } from "../../../core/logging/logFailure.ts";
import type { URL } from "../../../core/url/URL.ts";
import { URLUtils } from "../../../core/url/URLUtils.ts";
import { BackgroundWork } from "../../../engine/support/BackgroundWork.ts";
import { ContentDocumentTransformer } from "../../documents/preparation/ContentDocumentTransformer.ts";
import { ElementPairCounter } from "../../documents/preparation/ElementPairCounter.ts";
import {
	findStylesheetInstructions,
	isStylesheetLink,
} from "../../documents/preparation/StylesheetCollector.ts";
import { SelectorBudget } from "../../documents/stylesheets/SelectorBudget.ts";
import {
	type DisplayRule,
	hiddenAttributeRule,
	isDisplayed,
	isMediaShown,
	readDisplayRules,
} from "./displayRules.ts";

/** Knows what the styles of a publication's documents take off their pages, without laying them out. */
export class DisplayStyles {
	readonly #provider: IResourceProvider;
	/** By the URLs of stylesheets. */
	readonly #rules = new Map<string, Promise<DisplayRule[]>>();

	constructor(provider: IResourceProvider) {
		this.#provider = provider;
	}

	/** Without the elements inside them. */
	async findUndisplayed(document: Document, documentUrl: URL): Promise<Element[]> {
		const work = new BackgroundWork();
		const bookRules = await this.#fetchDocumentRules(document, documentUrl);
		const rules = [hiddenAttributeRule, ...(await dropCostlyRules(bookRules, document))]
			.reverse()
			.sort((rule, other) => other.weight - rule.weight);
		const candidates = new Set(findAllInDocument(document, "[style*=display]"));
		for (const rule of rules) {
			for (const element of rule.isDisplayed ? [] : findAllInDocument(document, rule.selector)) {
				candidates.add(element);
			}
			await work.rest();
		}
		const undisplayed: Element[] = [];
		for (const element of candidates) {
			if (!isDisplayed(element, rules)) {
				undisplayed.push(element);
			}
			await work.rest();
		}
		return undisplayed;
	}

	/** In the order of the document. */
	async #fetchDocumentRules(document: Document, documentUrl: URL): Promise<DisplayRule[]> {
		const rules: Promise<DisplayRule[]>[] = [];
		for (const { href, media } of findStylesheetInstructions(document)) {
			if (href && isMediaShown(media)) {
				rules.push(this.#fetchRules(href, documentUrl));
			}
		}
		for (const element of findAllInDocument(document, "style, link")) {
			const href = getAttribute(element, "href");
			if (!isMediaShown(getAttribute(element, "media"))) {
				continue;
			}
			if (localNameOf(element) === "style") {
				rules.push(this.#readRules(textContentOf(element) ?? "", documentUrl));
			} else if (href && isStylesheetLink(element)) {
				rules.push(this.#fetchRules(href, documentUrl));
			}
		}
		return (await Promise.all(rules)).flat();
	}

	#fetchRules(href: string, baseUrl: URL): Promise<DisplayRule[]> {
		const key = URLUtils.resolveOrNull(href, baseUrl)?.href ?? "";
		let rules = this.#rules.get(key);
		if (!rules) {
			rules = this.#loadRules(href, baseUrl, new Set());
			this.#rules.set(key, rules);
		}
		return rules;
	}

	/**
	 * None of a stylesheet that can't be read: the page is shown without it, too. Each is imported once: some import each
	 * other.
	 */
	async #loadRules(href: string, baseUrl: URL, loaded: Set<string>): Promise<DisplayRule[]> {
		try {
			const url = URLUtils.resolve(href, baseUrl);
			if (loaded.has(url.href) || !this.#provider.acceptsUrl(url)) {
				return [];
			}
			loaded.add(url.href);
			const css = await (await this.#provider.fetch(url)).asText();
			return await this.#readRules(css, url, loaded);
		} catch (error) {
			logFailureAsWarning(error);
			return [];
		}
	}

	#readRules(css: string, url: URL, loaded = new Set<string>()): Promise<DisplayRule[]> {
		return readDisplayRules(css, (href) => this.#loadRules(href, url, loaded));
	}
}

/** Chapters are shown without them, too. */
async function dropCostlyRules(rules: readonly DisplayRule[], document: Document): Promise<DisplayRule[]> {
	const pairs = new ElementPairCounter();
	if (rules.length > 0) {
		const transformer = new ContentDocumentTransformer();
		transformer.addProcessors([pairs]);
		await transformer.transform(document);
	}
	const budget = new SelectorBudget(pairs.getPairs());
	return rules.filter(({ selector }) => budget.admits(selector));
}
