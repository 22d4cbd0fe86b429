import { logFailureAsWarning } from "../../../../core/logging/logFailure.ts";
import type { HostChannel } from "../HostChannel.ts";
import { fetchImageUrl, isDirectUrl } from "./bookResources.ts";

const property = "background-image";

/** As the platform writes a value that begins with one, whatever the script wrote. Data can be too long to look through. */
const firstUrl = /^url\("(?!data:)((?:[^"\\]|\\.)*)"\)/;

/** What was asked for and didn't come yet. Animations change other properties of a style many times a second. */
const awaited = new WeakMap<Node | CSSRule, string>();

/** Gives an element or a rule whose style names a file of the book by itself its picture. */
export function showBackground(owner: Node | CSSRule, host: HostChannel): void {
	const { style } = owner as HTMLElement;
	// Some elements and rules have no style, and a field of that name takes the place of its form's.
	const value = style?.getPropertyValue?.(property) ?? "";
	const source = firstUrl.exec(value)?.[1]?.replace(/\\(.)/g, "$1");
	if (source && !isDirectUrl(source) && awaited.get(owner) !== value) {
		awaited.set(owner, value);
		const show = (url: string) => {
			awaited.delete(owner);
			// A script may have changed it meanwhile.
			if (style.getPropertyValue(property) === value) {
				const priority = style.getPropertyPriority(property);
				style.setProperty(property, value.replace(firstUrl, `url("${url}")`), priority);
			}
		};
		fetchImageUrl(host, source).then(show).catch(logFailureAsWarning);
	}
}
