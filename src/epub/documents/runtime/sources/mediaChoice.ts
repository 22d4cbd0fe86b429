import { childNodesOf, getAttribute, isElement, localNameOf } from "../../../../core/dom/documentMembers.ts";
import { Logger } from "../../../../core/logging/Logger.ts";
import { readMediaSources } from "../../behaviours/mediaSources.ts";

interface MediaSource {
	readonly src: string;
	readonly type: string | null;
}

/** The source that the element most likely plays, of those that the book names; null when it names none. */
export function chooseMediaSource(element: HTMLMediaElement): string | null {
	const sources = listSources(element);
	const answers = sources.map(({ type }) => (type ? element.canPlayType(type) : "maybe"));
	const best = ["probably", "maybe"]
		.map((answer) => answers.indexOf(answer as CanPlayTypeResult))
		.find((index) => index >= 0);
	// The browser may be wrong when it can play nothing.
	return sources[best ?? 0]?.src ?? null;
}

function listSources(element: HTMLMediaElement): readonly MediaSource[] {
	const src = getAttribute(element, "src");
	if (src) {
		return [{ src, type: null }];
	}
	try {
		const prepared = readMediaSources((name) => getAttribute(element, name));
		if (prepared) {
			return prepared;
		}
	} catch (error) {
		Logger.logError(error);
	}
	// Scripts make elements of their own.
	return [...childNodesOf(element)].flatMap((child) => {
		const source = isElement(child) && localNameOf(child) === "source" ? getAttribute(child, "src") : null;
		return source ? [{ src: source, type: getAttribute(child as Element, "type") }] : [];
	});
}
