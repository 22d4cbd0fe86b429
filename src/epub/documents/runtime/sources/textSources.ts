/*
 * Takes over when a book's script names a file through `src` on a script or `href` on a link.
 * `overrideSource` catches the name, the text is fetched over the host channel, and that text goes
 * into the document in place of the address. A `load` or `error` event on the element then tells
 * the script how it ended.
 */
import { createText, getAttribute, insertNode } from "../../../../core/dom/documentMembers.ts";
import { logFailure } from "../../../../core/logging/logFailure.ts";
import { scriptSourceAttribute } from "../../preparation/scripts/serializedDomNodes.ts";
import type { HostChannel } from "../HostChannel.ts";
import { insertStylesheet } from "../stylesheets.ts";
import { fetchText, isDirectUrl } from "./bookResources.ts";
import { overrideSource } from "./overrideSource.ts";

type Apply<Target> = (element: Target, text: string) => void;

/** Lets scripts load scripts and stylesheets of the book, as if the platform did. */
export function installScriptAndStyleSources(host: HostChannel): void {
	overrideTextSource(HTMLScriptElement.prototype, "src", host, "text/javascript", (script, text) => {
		// A script element without `src` runs once it is connected and has text, so this insertion
		// can be what starts it.
		insertNode(script, createText(document, text), null);
	});
	overrideTextSource(HTMLLinkElement.prototype, "href", host, "text/css", ({ rel, media }, text) => {
		if (/\bstylesheet\b/i.test(rel)) {
			insertStylesheet(text, media);
		}
	});
}

function overrideTextSource<Target extends Element, Name extends keyof Target & string>(
	prototype: Target,
	name: Name,
	host: HostChannel,
	mediaType: string,
	apply: Apply<Target>,
): void {
	const sources = new WeakMap<Element, string>();
	overrideSource(prototype, name, {
		// Libraries look for their own script to find the files beside it. Those of the book hold their text.
		get: (element) => sources.get(element) ?? getAttribute(element, scriptSourceAttribute),
		set: (element, source) => {
			// Forgetting the old name also makes a fetch that is still under way stale.
			if (!source || isDirectUrl(source)) {
				sources.delete(element);
				return false;
			}
			sources.set(element, source);
			// If a script names `a.js` and then `b.js`, a late answer for `a.js` finds `b.js` in
			// the map and is dropped, without an event.
			const isCurrent = () => sources.get(element) === source;
			fetchText(host, source, mediaType)
				.then((text) => {
					if (isCurrent()) {
						apply(element as Target, text);
						element.dispatchEvent(new Event("load"));
					}
				})
				.catch((error: unknown) => {
					if (isCurrent()) {
						element.dispatchEvent(new Event("error"));
					}
					logFailure(error);
				});
			return true;
		},
	});
}
