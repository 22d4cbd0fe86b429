import { rootOf } from "../../../../core/dom/documentMembers.ts";
import { logFailureAsWarning } from "../../../../core/logging/logFailure.ts";
import type { HostChannel } from "../HostChannel.ts";
import { overrideMethod, overrideProperty } from "../platform/memberOverride.ts";
import { fetchImageUrl, isDirectUrl } from "./bookResources.ts";

const property = "background-image";
const settingProperties = /^background(?:-image)?$/i;

/** As the platform writes a value that begins with one, whatever the script wrote. */
const firstUrl = /^url\("((?:[^"\\]|\\.)*)"\)/;

/** Lets scripts set pictures of the book behind their elements. */
export function installBackgroundImages(host: HostChannel): void {
	const root = rootOf(document);
	// Browsers keep the members in different places; this prototype comes before all of them.
	const prototype: CSSStyleDeclaration = root && Object.getPrototypeOf((root as HTMLElement).style);
	overrideMethod(prototype, "setProperty", (style, args, platform) => {
		platform(...args);
		if (settingProperties.test(args[0])) {
			showBackground(style, host);
		}
	});
	overrideProperty(prototype, "cssText", {
		set: (style, value, platform) => {
			platform.set(style, value);
			showBackground(style, host);
		},
	});
	for (const [member, name] of Object.entries({ background: "background", backgroundImage: property })) {
		Object.defineProperty(prototype, member, {
			configurable: true,
			get(this: CSSStyleDeclaration) {
				return this.getPropertyValue(name);
			},
			set(this: CSSStyleDeclaration, value: unknown) {
				this.setProperty(name, value === null ? "" : String(value));
			},
		});
	}
}

/** Gives a style that names a file of the book by itself its picture. */
export function showBackground(style: CSSStyleDeclaration, host: HostChannel): void {
	showImage(style, host).catch(logFailureAsWarning);
}

async function showImage(style: CSSStyleDeclaration, host: HostChannel): Promise<void> {
	const value = style.getPropertyValue(property);
	const source = firstUrl.exec(value)?.[1]?.replace(/\\(.)/g, "$1");
	if (source && !isDirectUrl(source)) {
		const url = await fetchImageUrl(host, source);
		// A script may have changed it meanwhile.
		if (style.getPropertyValue(property) === value) {
			const priority = style.getPropertyPriority(property);
			style.setProperty(property, value.replace(firstUrl, `url("${url}")`), priority);
		}
	}
}
