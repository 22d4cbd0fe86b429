import { getOrCreate } from "../../../../core/collections/getOrCreate.ts";
import type { URL } from "../../../../core/url/URL.ts";
import { URLUtils } from "../../../../core/url/URLUtils.ts";
import {
	createTextRecord,
	isModuleRecord,
	readRecordAttribute,
	type SerializedDomNode,
	scriptSourceAttribute,
} from "./serializedDomNodes.ts";

interface Module {
	readonly url: URL;
	readonly text: string;
	/** By the names that its text gives them. */
	readonly imports: Map<string, Module>;
	/** Its place among all texts. */
	number: number;
}

/** Null for what the book doesn't have. */
type FetchModule = (url: URL) => Promise<string | null>;

/** Also finds what only looks like an import, in a comment or a text. It counts when the book has such a file. */
const importPattern = /(\b(?:from|import)\s*(?:\(\s*)?)(["'])(\.{0,2}\/[^"'\n]+)\2/g;

/**
 * Writes what modules import into their scripts, each text before the first that needs it. From a sandboxed frame no address
 * leads to the book's files, so they name each other by their numbers.
 */
export async function linkModules(
	scripts: readonly SerializedDomNode[],
	documentUrl: URL,
	fetchModule: FetchModule,
): Promise<SerializedDomNode[]> {
	const files = new Map<string, Promise<Module | null>>();
	const starts = new Map<SerializedDomNode, Module>();
	for (const script of scripts.filter(isModuleRecord)) {
		const src = readRecordAttribute(script, scriptSourceAttribute);
		const url = URLUtils.resolve(src ?? documentUrl, documentUrl);
		const module = createModule(url, script.childNodes[0]?.data ?? "");
		const shared = src === null ? null : await getOrCreate(files, url.href, async () => module);
		starts.set(script, shared ?? module);
	}
	const loading = Array.from(new Set(starts.values()), (start) => loadImports(start, files, fetchModule));
	await Promise.all(loading);
	const ordered = orderModules(starts);
	return scripts.map((script) => {
		const modules = ordered.get(script);
		return modules
			? { ...script, childNodes: modules.map((module) => createTextRecord(writeModule(module))) }
			: script;
	});
}

function createModule(url: URL, text: string): Module {
	return { url, text, imports: new Map(), number: -1 };
}

/** With what these import, and so on. */
async function loadImports(
	{ imports, text, url: base }: Module,
	files: Map<string, Promise<Module | null>>,
	fetchModule: FetchModule,
): Promise<void> {
	const names = new Set(Array.from(text.matchAll(importPattern), ([, , , name = ""]) => name));
	const loading = Array.from(names, async (name) => {
		const url = URLUtils.resolveOrNull(name, base);
		if (!url) {
			return;
		}
		const isNew = !files.has(url.href);
		const module = await getOrCreate(files, url.href, async () => {
			const content = await fetchModule(url);
			return content === null ? null : createModule(url, content);
		});
		if (module) {
			imports.set(name, module);
		}
		// Whoever asked first for a module loads what it needs, or circles would wait for themselves.
		if (module && isNew) {
			await loadImports(module, files, fetchModule);
		}
	});
	await Promise.all(loading);
}

/** What each script adds to those before it. Its last module is the one to run. */
function orderModules(starts: ReadonlyMap<SerializedDomNode, Module>): Map<SerializedDomNode, Module[]> {
	const reached = new Set<Module>();
	let count = 0;
	const collect = (module: Module): Module[] => {
		if (reached.has(module)) {
			return [];
		}
		reached.add(module);
		const imported = Array.from(module.imports.values(), collect).flat();
		module.number = count++;
		return [...imported, module];
	};
	return new Map(
		Array.from(starts, ([script, start]) => {
			const modules = collect(start);
			if (modules.length === 0) {
				// Another one needed it already.
				modules.push({ ...createModule(start.url, `import "${nameOf(start)}"`), number: count++ });
			}
			return [script, modules];
		}),
	);
}

function writeModule({ imports, text, url }: Module): string {
	return text
		.replace(importPattern, (found, start: string, quote: string, name: string) => {
			const module = imports.get(name);
			return module ? start + quote + nameOf(module) + quote : found;
		})
		.replace(/\bimport\.meta\.url\b/g, () => JSON.stringify(url.href));
}

function nameOf({ number }: Module): string {
	return `lumestra-module:${number}`;
}
