import { rootOf } from "../../../../core/dom/documentMembers.ts";
import { logFailureAsWarning } from "../../../../core/logging/logFailure.ts";
import type { HostChannel } from "../HostChannel.ts";
import { fetchImageUrl, isDirectUrl } from "./bookResources.ts";

const property = "background-image";

/** As the platform writes a value that begins with one, whatever the script wrote. */
const firstUrl = /^url\("((?:[^"\\]|\\.)*)"\)/;

/** Lets scripts set pictures of the book behind their elements. */
export function installBackgroundImages(host: HostChannel): void {
	const root = rootOf(document);
	// Browsers keep the member in different places; this prototype comes before all of them.
	const prototype = root && Object.getPrototypeOf((root as HTMLElement).style);
	Object.defineProperty(prototype, "backgroundImage", {
		configurable: true,
		get(this: CSSStyleDeclaration) {
			return this.getPropertyValue(property);
		},
		set(this: CSSStyleDeclaration, value: unknown) {
			this.setProperty(property, value === null ? "" : String(value));
			showImage(this, host).catch(logFailureAsWarning);
		},
	});
}

async function showImage(style: CSSStyleDeclaration, host: HostChannel): Promise<void> {
	const value = style.getPropertyValue(property);
	const source = firstUrl.exec(value)?.[1]?.replace(/\\(.)/g, "$1");
	if (source && !isDirectUrl(source)) {
		const url = await fetchImageUrl(host, source);
		// A script may have changed it meanwhile.
		if (style.getPropertyValue(property) === value) {
			style.setProperty(property, value.replace(firstUrl, `url("${url}")`));
		}
	}
}
