import { getAttribute } from "../../../core/dom/documentMembers.ts";
import { Logger } from "../../../core/logging/Logger.ts";
import type { SerializedDomNode } from "../preparation/serializedDomNodes.ts";
import { isDirectUrl } from "./bookResources.ts";
import { createElement } from "./domRecords.ts";
import { appendToHead } from "./stylesheets.ts";
import { waitForLoad } from "./waitForLoad.ts";

/** Runs the scripts of the book one after the other, in the order of the document. */
export async function runScripts(records: readonly SerializedDomNode[]): Promise<void> {
	for (const record of records) {
		try {
			await runScript(createElement(record));
		} catch (error) {
			Logger.logWarning(error);
		}
	}
}

async function runScript(script: Element): Promise<void> {
	const isLoaded = isDirectUrl(getAttribute(script, "src") ?? "");
	// Modules run later than other scripts, even those that stand in the document.
	const isLate = isLoaded || getAttribute(script, "type") === "module";
	const loading = isLate ? waitForLoad(script) : null;
	appendToHead(script);
	await loading;
}
