import { getOrCreate } from "../../../core/collections/getOrCreate.ts";
import {
	childNodesOf,
	findAllInDocument,
	getAttribute,
	isElement,
	localNameOf,
	textContentOf,
} from "../../../core/dom/documentMembers.ts";
import type { IResourceProvider } from "../../../core/io/resource.ts";
import { logFailureAsWarning } from "../../../core/logging/logFailure.ts";
import type { URL } from "../../../core/url/URL.ts";
import { URLUtils } from "../../../core/url/URLUtils.ts";
import { BackgroundWork } from "../../../engine/support/BackgroundWork.ts";
import { holdsLineNumbers } from "../../documents/layout/beforeCut/columnsInRow.ts";
import {
	findStylesheetInstructions,
	isStylesheetLink,
} from "../../documents/preparation/StylesheetCollector.ts";
import {
	type DisplayRule,
	type HidingProperty,
	hiddenAttributeRule,
	isMediaShown,
	isShownBy,
	readDisplayRules,
} from "./displayRules.ts";

export interface HiddenElements {
	/** Without the elements inside them, which can't be displayed either. */
	readonly undisplayed: ReadonlySet<Element>;
	/** Each for itself: an element inside them may be visible again. */
	readonly invisible: ReadonlySet<Element>;
}

/** Knows what the styles of a publication's documents take off their pages, without laying them out. */
export class DisplayStyles {
	readonly #provider: IResourceProvider;
	/** By the URLs of stylesheets. */
	readonly #rules = new Map<string, Promise<DisplayRule[]>>();

	constructor(provider: IResourceProvider) {
		this.#provider = provider;
	}

	async findHiddenElements(document: Document, documentUrl: URL): Promise<HiddenElements> {
		const work = new BackgroundWork();
		const rules = [hiddenAttributeRule, ...(await this.#fetchDocumentRules(document, documentUrl))]
			.reverse()
			.sort((rule, other) => other.weight - rule.weight);
		const styled = findAllInDocument(document, "[style*=display], [style*=visibility]");
		const findHiddenBy = async (property: HidingProperty): Promise<Set<Element>> => {
			const found = new Set(styled);
			for (const rule of rules) {
				if (rule.property === property && !rule.isShown) {
					for (const element of findAllInDocument(document, rule.selector)) {
						found.add(element);
					}
					await work.rest();
				}
			}
			for (const element of found) {
				if (isShownBy(property, element, rules) !== false) {
					found.delete(element);
				}
				await work.rest();
			}
			return found;
		};
		const undisplayed = await findHiddenBy("display");
		// High listings are shown without their line numbers, and nobody wants to hear those.
		for (const cell of findAllInDocument(document, "td").filter(holdsLineNumbers)) {
			undisplayed.add(cell);
		}
		const invisible = await findHiddenBy("visibility");
		// Those that are added have their turn, too.
		for (const element of invisible) {
			for (const child of childNodesOf(element)) {
				if (isElement(child) && !isShownBy("visibility", child, rules)) {
					invisible.add(child);
				}
			}
			await work.rest();
		}
		return { invisible, undisplayed };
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
		return getOrCreate(this.#rules, key, () => this.#loadRules(href, baseUrl, new Set()));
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
