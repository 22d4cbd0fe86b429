import { getAttribute } from "../../../core/dom/documentMembers.ts";
import { Logger } from "../../../core/logging/Logger.ts";
import { waitAtMost } from "../../../core/tasks/waitAtMost.ts";
import { type SerializedDomNode, scriptSourceAttribute } from "../preparation/scripts/serializedDomNodes.ts";
import { createElement } from "./domRecords.ts";
import { isDirectUrl } from "./sources/bookResources.ts";
import { serveModules } from "./sources/modules.ts";
import { appendToHead } from "./stylesheets.ts";
import { waitForLoad } from "./waitForLoad.ts";

/** A module may wait for something that never comes. */
const moduleTimeoutMs = 5000;

/** Runs the scripts of the book one after the other, in the order of the document. */
export async function runScripts(records: readonly SerializedDomNode[]): Promise<void> {
	const moduleUrls = serveModules(records);
	for (const record of records) {
		const moduleUrl = moduleUrls.get(record);
		try {
			await (moduleUrl === undefined ? runScript(createElement(record)) : runModule(record, moduleUrl));
		} catch (error) {
			Logger.logWarning(error);
		}
	}
}

async function runScript(script: Element): Promise<void> {
	const isLoaded = isDirectUrl(getAttribute(script, "src") ?? "");
	const loading = isLoaded ? waitForLoad(script) : null;
	appendToHead(script);
	if (!loading && getAttribute(script, scriptSourceAttribute) !== null) {
		// Its text stands in the element, for which browsers tell nothing.
		script.dispatchEvent(new Event("load"));
	}
	await loading;
}

/** Its element stays empty: one with a text never tells that it ran, and in XHTML WebKit runs none at all. */
async function runModule(record: SerializedDomNode, url: string): Promise<void> {
	appendToHead(createElement({ ...record, childNodes: [] }));
	await waitAtMost(moduleTimeoutMs, import(url));
}
