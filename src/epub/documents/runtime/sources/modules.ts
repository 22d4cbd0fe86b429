import { createObjectUrl } from "../../../../core/platform/objectUrls.ts";
import {
	createTextRecord,
	isModuleRecord,
	type SerializedDomNode,
} from "../../preparation/scripts/serializedDomNodes.ts";
import { createElement } from "../domRecords.ts";
import { appendToHead } from "../stylesheets.ts";

/**
 * Gives the modules among the scripts object URLs, and answers them. Each script also holds the texts that its module needs
 * first; texts name each other by their numbers.
 */
export function serveModules(scripts: readonly SerializedDomNode[]): ReadonlyMap<SerializedDomNode, string> {
	const served = new Map<SerializedDomNode, string>();
	const urls: Record<string, string> = {};
	let count = 0;
	let hasCircles = false;
	for (const script of scripts.filter(isModuleRecord)) {
		for (const { data = "" } of script.childNodes) {
			const text = data.replace(/\blumestra-module:\d+/g, (name) => {
				hasCircles ||= !urls[name];
				return urls[name] ?? name;
			});
			const url = createObjectUrl(new Blob([text], { type: "text/javascript" }));
			urls[`lumestra-module:${count++}`] = url;
			served.set(script, url);
		}
	}
	if (hasCircles) {
		// Leads from the names that remain to the URLs. WebKit has no import maps in XHTML, so nothing else needs one.
		const importMap = createTextRecord(JSON.stringify({ imports: urls }));
		const attributes = [{ name: "type", value: "importmap" }];
		appendToHead(createElement({ attributes, childNodes: [importMap], nodeName: "script", nodeType: 1 }));
	}
	return served;
}
