import { createObjectUrl } from "../../../../core/platform/objectUrls.ts";
import {
	createTextRecord,
	type SerializedDomNode,
	scriptSourceAttribute,
} from "../../preparation/serializedDomNodes.ts";
import { createElement } from "../domRecords.ts";
import type { HostChannel } from "../HostChannel.ts";
import { appendToHead } from "../stylesheets.ts";
import { fetchText } from "./bookResources.ts";

/** Texts of modules by their addresses in the book. */
type ModuleTexts = Map<string, string>;

/** Also finds what only looks like an import, in a comment or a text. It counts when the book has such a file. */
const importPattern = /(\b(?:from|import)\s*\(?\s*)(["'])(\.{0,2}\/[^"'\n]+)\2/g;

/**
 * Gives the modules among the scripts object URLs, and answers them. From there no relative address leads to the book's
 * files, so these get object URLs too.
 */
export async function serveModules(
	scripts: readonly SerializedDomNode[],
	documentAddress: string,
	host: HostChannel,
): Promise<ReadonlyMap<SerializedDomNode, string>> {
	const served = new Map<SerializedDomNode, string>();
	const modules = scripts.filter(isModule);
	if (modules.length === 0) {
		return served;
	}
	const files: ModuleTexts = new Map();
	const starts = modules.map((module) => {
		const text = module.childNodes[0]?.data ?? "";
		const src = readAttribute(module, scriptSourceAttribute);
		const address = resolve(src ?? documentAddress, documentAddress);
		if (src !== null) {
			files.set(address, text);
		}
		return { module, address, text };
	});
	await loadImports(starts, files, host);
	const urls = new ModuleUrls(files);
	for (const { module, address, text } of starts) {
		served.set(module, files.has(address) ? urls.get(address) : urls.create(address, text));
	}
	urls.closeCircles();
	return served;
}

/** Object URLs of modules in which the files that they import are named by theirs. */
class ModuleUrls {
	readonly #files: ModuleTexts;
	/** Null while what the module imports gets its URL. */
	readonly #urls = new Map<string, string | null>();
	#hasCircles = false;

	constructor(files: ModuleTexts) {
		this.#files = files;
	}

	/** The address itself for a module that imports itself by way of others. */
	get(address: string): string {
		const known = this.#urls.get(address);
		if (known === null) {
			this.#hasCircles = true;
			return address;
		}
		if (known !== undefined) {
			return known;
		}
		this.#urls.set(address, null);
		const url = this.create(address, this.#files.get(address) ?? "");
		this.#urls.set(address, url);
		return url;
	}

	create(address: string, text: string): string {
		const served = text.replace(importPattern, (found, start: string, quote: string, name: string) => {
			const target = resolve(name, address);
			return this.#files.has(target) ? `${start}${quote}${this.get(target)}${quote}` : found;
		});
		const located = served.replace(/\bimport\.meta\.url\b/g, () => JSON.stringify(address));
		return createObjectUrl(new Blob([located], { type: "text/javascript" }));
	}

	/** Leads from the addresses that remain to the URLs. WebKit has no import maps in XHTML, so nothing else needs one. */
	closeCircles(): void {
		if (this.#hasCircles) {
			const text = JSON.stringify({ imports: Object.fromEntries(this.#urls) });
			appendToHead(
				createElement({
					attributes: [{ name: "type", value: "importmap" }],
					childNodes: [createTextRecord(text)],
					nodeName: "script",
					nodeType: 1,
				}),
			);
		}
	}
}

/** Adds the files that the modules import, what these import, and so on. */
async function loadImports(
	starts: readonly { address: string; text: string }[],
	files: ModuleTexts,
	host: HostChannel,
): Promise<void> {
	const asked = new Set(files.keys());
	for (let latest = starts; latest.length > 0; ) {
		const imported = latest.flatMap(({ address, text }) =>
			Array.from(text.matchAll(importPattern), ([, , , name = ""]) => resolve(name, address)),
		);
		const loaded = await Promise.all(
			[...new Set(imported)]
				.filter((address) => !asked.has(address))
				.map(async (address) => {
					asked.add(address);
					// The reader page tells of files that are missing.
					const text = await fetchText(host, address, "text/javascript").catch(() => null);
					return text === null ? null : { address, text };
				}),
		);
		latest = loaded.filter((file) => file !== null);
		for (const { address, text } of latest) {
			files.set(address, text);
		}
	}
}

/** Those of the web have no text: the browser loads them, if they may. */
function isModule(script: SerializedDomNode): boolean {
	return readAttribute(script, "type") === "module" && script.childNodes.length > 0;
}

function readAttribute({ attributes }: SerializedDomNode, name: string): string | null {
	return attributes?.find((attribute) => attribute.name === name)?.value ?? null;
}

/** What can't be resolved is the address of no file. */
function resolve(reference: string, base: string): string {
	try {
		return new URL(reference, base).href;
	} catch {
		return "";
	}
}
