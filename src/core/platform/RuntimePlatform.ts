import { getOrCreate } from "../collections/getOrCreate.ts";
import { BrowserDetector } from "./BrowserDetector.ts";
import { canCreateObjectUrls } from "./objectUrls.ts";

let blobUrlSupported: boolean | null = null;
let probe: HTMLElement | null = null;
const supportedDeclarations = new Map<string, boolean>();

/** Features of the web view, each tested once. */
export class RuntimePlatform {
	static isBlobUrlSupported(): boolean {
		// Frames of iOS 9 load object URLs unreliably.
		blobUrlSupported ??= canCreateObjectUrls() && (BrowserDetector.getIosMajorVersion() ?? 10) > 9;
		return blobUrlSupported;
	}

	/** True when the web view keeps the value exactly as it is written. */
	static isCssDeclarationSupported(property: string, value: string): boolean {
		if (typeof document === "undefined") {
			return false;
		}
		return getOrCreate(supportedDeclarations, `${property}:${value}`, () => {
			probe ??= document.createElement("div");
			probe.style.setProperty(property, value);
			const isSupported = probe.style.getPropertyValue(property) === value;
			probe.style.removeProperty(property);
			return isSupported;
		});
	}
}
