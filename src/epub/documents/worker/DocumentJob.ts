/*
 * Gathers a document's stylesheets and style attributes, lets the plugins change them in turn, and
 * gives them back as CSS text or as URLs. The collecting methods must have run before the
 * processing, which takes what they stored and empties it. Ending the job stops waiting requests
 * and frees the object URLs.
 */
import { LumestraError, LumestraErrorType } from "../../../core/errors/LumestraError.ts";
import { createObjectUrl, revokeObjectUrl } from "../../../core/platform/objectUrls.ts";
import { Base64 } from "../../../core/util/Base64.ts";
import type {
	AddStylesheetMessage,
	ProcessedStylesheets,
	ProcessStylesheetsMessage,
} from "../stylesheets/cssWorkerMessages.ts";
import type { CssRule } from "./cssRules.ts";
import type { DocumentResources } from "./DocumentResources.ts";
import { DocumentStyles, type Stylesheet } from "./DocumentStyles.ts";
import { parseDeclarationList, parseStylesheet } from "./parseCss.ts";
import { runPlugin } from "./runPlugin.ts";
import { writeDeclarations, writeRules } from "./writeCss.ts";

/** The styles of one document: collected while the page prepares it, then rewritten in one go. */
export class DocumentJob {
	readonly #resources: DocumentResources;
	readonly #areObjectUrlsSupported: boolean;
	readonly #stylesheets: { url: string; rules: CssRule[] | Promise<CssRule[] | null> }[] = [];
	readonly #objectUrls: string[] = [];
	#documentUrl = "";
	#declarationLists: readonly string[] = [];
	#ended = false;

	constructor(resources: DocumentResources, areObjectUrlsSupported: boolean) {
		this.#resources = resources;
		this.#areObjectUrlsSupported = areObjectUrlsSupported;
	}

	begin(documentUrl: string): void {
		this.#documentUrl = documentUrl;
	}

	/** A linked stylesheet is fetched while the page still prepares the document. */
	addStylesheet({ css, index, url }: AddStylesheetMessage): void {
		// Not awaited, so a slow fetch holds up no other message. The index fixes the place in the
		// cascade whatever the order of arrival, but no index may be left out: Promise.all would
		// turn the gap into undefined.
		const rules = css === null ? this.#resources.fetchStylesheet(url) : parseStylesheet(css);
		this.#stylesheets[index] = { url, rules };
	}

	setDeclarationLists(declarationLists: readonly string[]): void {
		this.#declarationLists = declarationLists;
	}

	async process({
		compiledStylesheetsAsUrls,
		passes,
	}: ProcessStylesheetsMessage): Promise<ProcessedStylesheets> {
		// Started before the stylesheets are awaited, so that fetching them uses up the same time
		// as the plugins' requests.
		this.#resources.startTimer(compiledStylesheetsAsUrls && this.#areObjectUrlsSupported);
		const styles = await this.#readStyles();
		const pluginResults: unknown[] = [];
		// One after the other, because all plugins change the same styles and each builds on the
		// work of those before it.
		for (const entry of passes.flatMap(({ pluginEntries }) => pluginEntries)) {
			pluginResults.push(await runPlugin(entry, styles, this.#resources));
			if (this.#ended) {
				throw new LumestraError("lumestra.cssworker", LumestraErrorType.ABORTED);
			}
		}
		this.#resources.stop();
		const compile = ({ rules }: Stylesheet) => {
			const css = writeRules(rules);
			return compiledStylesheetsAsUrls ? this.#createUrl(css) : css;
		};
		// Attributes and stylesheets keep the order in which they were handed in, so the results
		// can be matched by index.
		return {
			pluginResults,
			declarationLists: styles.attributes.map(({ declarations }) => writeDeclarations(declarations)),
			extraCssBefore: compile(styles.before),
			extraCssAfter: compile(styles.after),
			stylesheets: styles.stylesheets.map(compile),
		};
	}

	/** The document's frame may load its stylesheets again at any time before. */
	end(): void {
		// A process that is still running gets null for what it waits for, and throws ABORTED once
		// the plugin at hand returns.
		this.#ended = true;
		this.#resources.stop();
		this.#objectUrls.forEach(revokeObjectUrl);
		this.#objectUrls.length = 0;
	}

	async #readStyles(): Promise<DocumentStyles> {
		// A stylesheet that couldn't be had becomes an empty one, which keeps the others at their
		// index.
		const stylesheets = await Promise.all(
			this.#stylesheets.map(async ({ url, rules }) => ({ baseUrl: url, rules: (await rules) ?? [] })),
		);
		const attributes = this.#declarationLists.map((text) => ({ declarations: parseDeclarationList(text) }));
		// The job lives as long as the document is open, and runs once.
		this.#stylesheets.length = 0;
		this.#declarationLists = [];
		return new DocumentStyles(this.#documentUrl, stylesheets, attributes);
	}

	#createUrl(css: string): string {
		if (!this.#areObjectUrlsSupported) {
			// Holds the whole CSS itself, so there is nothing to revoke in the end.
			return `data:text/css;charset=utf-8;base64,${Base64.encode(new TextEncoder().encode(css))}`;
		}
		const url = createObjectUrl(new Blob([css], { type: "text/css" }));
		this.#objectUrls.push(url);
		return url;
	}
}
